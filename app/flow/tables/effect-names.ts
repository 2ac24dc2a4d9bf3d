export const basicEffects = [
  'none',
  'reverb',
  'delay',
  'grain',
  'crush',
  'lpf',
  'hpf',
  'bpf',
] as const;
export const extraEffects = [
  'shimmer',
  'chorus',
  'breath',
  'freeze',
  'revverb',
  'pingpong',
  'float',
  'swell',
  'sag',
  'wobble',
] as const;
export const moreEffects = [...extraEffects, 'stutter', 'ring', 'vowel', 'radio', 'reso'] as const;

export type EffectId = (typeof basicEffects)[number] | (typeof moreEffects)[number];

/** All that a node may have, in the order in which screens show them. */
export const allEffects: readonly EffectId[] = [...basicEffects, ...moreEffects];

export const effectNames: Readonly<Record<EffectId, string>> = {
  none: '없음',
  reverb: '리버브',
  delay: '딜레이',
  grain: '그레인',
  crush: '비트크러셔',
  lpf: '로우패스',
  hpf: '하이패스',
  bpf: '밴드패스',
  shimmer: '쉬머',
  chorus: '코러스',
  breath: '숨 필터',
  freeze: '프리즈',
  revverb: '리버스 리버브',
  pingpong: '핑퐁 딜레이',
  float: '떠다님',
  swell: '부풂',
  sag: '처짐',
  wobble: '출렁',
  stutter: '스터터',
  ring: '링 모듈',
  vowel: '모음 필터',
  radio: '라디오',
  reso: '레조네이터',
};

export const plainLinkTypes = ['sync', 'pos', 'jump'] as const;
/** Offered and followed only with the lab's links. */
export const labLinkTypes = ['harm', 'answer', 'duck'] as const;
export const deviceLinkTypes = ['feed', 'open', 'mod'] as const;

export type LinkType =
  | (typeof plainLinkTypes)[number]
  | (typeof labLinkTypes)[number]
  | (typeof deviceLinkTypes)[number];

/** The types that a link can be given, in the order of the screens. */
export const linkTypes = (withLab: boolean): readonly LinkType[] => [
  ...plainLinkTypes,
  ...(withLab ? labLinkTypes : []),
  'open',
];

export const mixFaders = {
  vol: '음량',
  dens: '음 개수',
  spread: '좌우',
  gate: '음 길이',
  send: '효과량',
} as const;

/** What old tapes and machines add to the mix. */
export const textureNames = {
  tape: '테이프',
  hiss: '잡음',
  bit: '비트크러시',
} as const;

/** By a node's layer. */
export const layerNames = ['앞 — 마른 소리', '가운데 — 방', '뒤 — 홀'] as const;
