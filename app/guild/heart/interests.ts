const interests: readonly string[] = [
  '우주와 별',
  '공룡',
  '바다 생물',
  '새',
  '곤충',
  '고양이',
  '식물 키우기',
  '날씨와 구름',
  '화산과 지진',
  '빵 굽기',
  '커피',
  '차',
  '디저트',
  '세계 음식',
  '향신료',
  '옛날 게임',
  '보드게임',
  '체스',
  '수학 퍼즐',
  '로봇',
  '오래된 기계',
  '신화와 전설',
  '역사 속 미스터리',
  '고대 문명',
  '지도와 지명',
  '단어의 어원',
  '외국어',
  '재즈',
  '영화 음악',
  '클래식',
  '미술관',
  '사진',
  '건축',
  '도시 산책',
  '기차 여행',
  '캠핑',
  '심리학',
  '꿈',
  '시',
  '만화',
  '애니메이션',
  '향수',
  '문구류',
];

/** Three things that a servant is taken with, by its seed: the same on every device. */
export function pickInterests(seed: number): readonly string[] {
  const left = [...interests];
  let state = seed >>> 0 || 1;
  return Array.from({ length: 3 }, () => {
    // A generator of its own: another one would change what servants have liked so far.
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return left.splice(Math.floor((state / 2 ** 32) * left.length), 1).join('');
  });
}

/** The topic that the fewest texts touch. */
export function leastUsedInterest(
  topics: readonly string[],
  texts: readonly string[],
): string | null {
  const stemsOf = (text: string) =>
    (text.match(/[\p{L}\p{N}]{2,}/gu) ?? []).map((word) => word.slice(0, 2));
  const used = texts.map((text) => new Set(stemsOf(text)));
  const usesOf = (topic: string) =>
    used.filter((stems) => stemsOf(topic).some((stem) => stems.has(stem))).length;
  const [least] = topics.toSorted((a, b) => usesOf(a) - usesOf(b));
  return least ?? null;
}

export const interestLine = (topic: string): string => `요즘 꽂혀 있는 것: ${topic}`;
