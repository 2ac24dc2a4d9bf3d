export const drumStyleNames = {
  four: '네 박',
  back: '백비트',
  broken: '브로큰',
  sparse: '듬성듬성',
  motif: '모티프',
  house: '하우스',
  kaiwai: '경계곡',
  boombap: '붐뱁',
  breaks: '브레이크',
  drive: '드라이브',
  trap: '트랩',
  bounce: '바운스',
  swing: '스윙',
  brush: '브러시',
  hardcore: '하드코어',
  skip: '꼬인 킥',
  sixteen: '16비트',
  disco: '디스코',
  bossa: '보사노바',
} as const;

export type DrumStyle = keyof typeof drumStyleNames;

export const drumKitNames = {
  drum: '기본',
  k808: 'TR-808',
  k80: '80년대',
  kedm: 'EDM',
  khard: '하드코어',
} as const;

export type DrumKit = keyof typeof drumKitNames;

export const drumBandNames = ['큰북', '통', '작은북', '하이햇'] as const;

/** Which drum a node of the instrument "drum" strikes at a note. */
export const drumBand = (midi: number): 0 | 1 | 2 | 3 =>
  midi < 50 ? 0 : midi < 62 ? 1 : midi < 72 ? 2 : 3;
