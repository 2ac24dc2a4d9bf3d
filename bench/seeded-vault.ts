import { mulberry32 } from '~/base/seeded-draws';
import { journalPathOfDay } from '~/grammar/places';

/** The scrolls of a vault by path. The same count gives the same vault every time. */
export function seededVault(count: number): Map<string, string> {
  const random = mulberry32(count);
  const names = Array.from({ length: count }, (_, index) => `${phrase(random, 2)} ${index + 1}`);
  const scrolls = new Map<string, string>();
  for (const [index, name] of names.entries()) {
    const links = [pick(random, names), pick(random, names), pick(random, names)];
    scrolls.set(pathOf(random, index, name), scrollText(random, name, links));
  }
  return scrolls;
}

/** A scroll of exactly this many lines, of the kinds that people write. */
export function scrollOfLines(lines: number): string {
  const random = mulberry32(lines);
  return Array.from({ length: lines }, () => line(random, ['다른 글'])).join('\n');
}

const words = (
  '오늘 내일 아침 저녁 회의 계획 정리 기록 생각 질문 일정 여행 가족 운동 독서 공부 글쓰기 음악 그림 요리 ' +
  '정원 산책 날씨 바다 마음 시작 마무리 준비 초안 검토 발표 자료 예산 목표 습관 집중 휴식 약속 편지 사진 ' +
  '도서관 작업실 연구 실험 결과 문제 해결 방법 과정 이유 조금 천천히 다시 함께 먼저 나중에 새로운 오래된 작은'
).split(' ');

type Random = () => number;

const upTo = (random: Random, limit: number) => Math.floor(random() * limit);
const pick = (random: Random, choices: readonly string[]) =>
  choices[upTo(random, choices.length)] ?? '';
const phrase = (random: Random, length: number) =>
  Array.from({ length }, () => pick(random, words)).join(' ');

/** A tenth are journals; the others lie in projects, areas and a deep folder of resources. */
function pathOf(random: Random, index: number, name: string): string {
  if (index % 10 === 0) {
    return journalPathOfDay(new Date(Date.UTC(2000, 0, 1 + index / 10)).toISOString().slice(0, 10));
  }
  const folder = pick(random, [
    `Project/${pick(random, words)}`,
    `Area/${pick(random, words)}`,
    `Resource/${pick(random, words)}/${pick(random, words)}`,
  ]);
  return `${folder}/${name}.md`;
}

function scrollText(random: Random, name: string, links: readonly string[]): string {
  const size = 2_000 + upTo(random, 18_000); // bytes; a Korean letter has three
  const lines = [
    '---',
    `상태: ${pick(random, ['진행', '보관'])}`,
    `tags: [${pick(random, words)}]`,
    '---',
  ];
  lines.push(`# ${name}`, '');
  for (let bytes = 0; bytes < size;) {
    const next = line(random, links);
    lines.push(next);
    bytes += new TextEncoder().encode(next).length + 1;
  }
  return `${lines.join('\n')}\n`;
}

function line(random: Random, links: readonly string[]): string {
  const text = phrase(random, 4 + upTo(random, 12));
  const date = `%${1 + upTo(random, 12)}-${1 + upTo(random, 28)}`;
  const kinds = [
    text,
    text,
    `${text}. ${phrase(random, 20)}.`,
    `${text} [[${pick(random, links)}]] ${phrase(random, 3)}`,
    `- [${pick(random, [' ', '/', 'x'])}] ${text} ${date} #${pick(random, words)}`,
    `- ${text} ${date} 9:00-10:30`,
    `- ${text}`,
    `## ${phrase(random, 3)}`,
    `**${phrase(random, 2)}** ${text} ==${phrase(random, 2)}==`,
    '',
  ];
  return pick(random, kinds);
}
