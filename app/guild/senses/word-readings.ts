/** How English words of titles and programs are said in Korean. */
const readings = new Map(
  Object.entries({
    drift: '드리프트',
    dream: '드림',
    haze: '헤이즈',
    hearth: '하스',
    coast: '코스트',
    midnight: '미드나잇',
    rain: '레인',
    tape: '테이프',
    jazz: '재즈',
    swing: '스윙',
    club: '클럽',
    city: '시티',
    bossa: '보사노바',
    nova: '노바',
    ipanema: '이파네마',
    saudade: '사우다지',
    manouche: '마누슈',
    kaiwai: '카이와이',
    band: '밴드',
    brush: '브러시',
    ballad: '발라드',
    lento: '렌토',
    andante: '안단테',
    allegro: '알레그로',
    presto: '프레스토',
    unity: '유니티',
    blender: '블렌더',
    krita: '크리타',
    figma: '피그마',
    spotify: '스포티파이',
    steam: '스팀',
    claude: '클로드',
    chatgpt: '챗지피티',
    cursor: '커서',
  }),
);

/** A text followed by the readings of its English words, so that a message may use either. */
export function withReadings(text: string): string {
  const words = text.toLowerCase().match(/[a-z]+/g) ?? [];
  return [text, ...words.flatMap((word) => readings.get(word) ?? [])].join(' ');
}
