interface PlayingMark {
  readonly symbol: string;
  readonly help: string;
}

/** A node's gain, from the softest to the loudest. */
export const dynamicLevels = { pp: 0.2, p: 0.32, mp: 0.46, mf: 0.6, f: 0.78, ff: 0.95 } as const;

export const articulationMarks = {
  stac: { symbol: '.', help: '스타카토 — 짧게 끊어' },
  ten: { symbol: '–', help: '테누토 — 한 칸 길이를 꽉 채워' },
  acc: { symbol: '>', help: '악센트 — 센 박을 세게' },
  marc: { symbol: '^', help: '마르카토 — 악센트보다 세고 짧게' },
} as const satisfies Readonly<Record<string, PlayingMark>>;

export const hairpinMarks = {
  cresc: { symbol: 'cresc.', help: '크레셴도 — 악절 동안 점점 세게' },
  dim: { symbol: 'dim.', help: '디미누엔도 — 악절 동안 점점 여리게' },
} as const satisfies Readonly<Record<string, PlayingMark>>;

export const ornamentMarks = {
  tr: { symbol: 'tr', help: '트릴 — 위 음과 빠르게 번갈아' },
  trem: { symbol: '≡', help: '트레몰로 — 같은 음을 빠르게 떨며' },
  grace: { symbol: '♪', help: '꾸밈음 — 본음 앞에 짧은 이웃 음' },
} as const satisfies Readonly<Record<string, PlayingMark>>;

export const playingMarks = {
  ped: { symbol: 'Ped.', help: '페달 — 화음이 바뀌는 마디 줄까지 울리고 거기서 다 같이 걷는다' },
  vib: { symbol: '〰', help: '비브라토 — 길게 끄는 음이 살짝 떨린다' },
  gliss: { symbol: 'gl.', help: '글리산도 — 앞 음에서 이 음으로 미끄러져 온다' },
} as const satisfies Readonly<Record<string, PlayingMark>>;

export type Dynamic = keyof typeof dynamicLevels;
export type Articulation = keyof typeof articulationMarks;
export type Hairpin = keyof typeof hairpinMarks;
export type Ornament = keyof typeof ornamentMarks;

/** On which passes, or in which bars of a phrase, a step plays; "" for always. */
export const stepConditions = ['1:2', '2:2', '1:4', 'fill', '!fill', 'half'] as const;

export type StepCondition = (typeof stepConditions)[number] | '';
