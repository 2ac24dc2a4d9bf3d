import { weightedChoice, type RandomSource } from '../harmony/weighted-choice';
import type { DrumPattern } from '../song/song-records';
import type { BossaDrumParts } from '../tables/music-moods';
import type { Weights } from '../tables/weights';
import { stepMask } from './step-masks';

interface DrumPart {
  readonly w: number;
  readonly lanes: (R: RandomSource) => Partial<DrumPattern>;
}

type DrumParts = Readonly<Record<string, DrumPart>>;

const eighths = 0x55_55;
const nothing = () => ({});

const timekeepers: DrumParts = {
  shake: {
    w: 3,
    lanes: (R) => ({ shake: R() < 0.25 ? 0xff_ff : eighths, acc8: [1, 0.58, 0.66, 0.92] }),
  },
  hat: { w: 2.4, lanes: () => ({ hat: eighths, acc8: [1, 0.55, 0.7, 0.9] }) },
  ride: { w: 1.2, lanes: () => ({ ride: eighths, acc8: [1, 0.6, 0.72, 0.86] }) },
  brush: {
    w: 1.2,
    lanes: () => ({ brush: eighths, sweep: stepMask(0, 8), acc8: [1, 0.6, 0.66, 0.9] }),
  },
  none: { w: 0.5, lanes: nothing },
};

const rims: DrumParts = {
  c32: { w: 3, lanes: () => ({ rim: [stepMask(0, 6, 12), stepMask(4, 10)] }) },
  c23: { w: 1.2, lanes: () => ({ rim: [stepMask(4, 10), stepMask(0, 6, 12)] }) },
  half: { w: 1, lanes: () => ({ rim: [stepMask(4, 10)] }) },
  batida: { w: 1, lanes: () => ({ rim: [stepMask(0, 4, 10, 14), stepMask(2, 8, 12)] }) },
  none: { w: 0.4, lanes: nothing },
};

const kicks: DrumParts = {
  surdo: { w: 3, lanes: () => ({ kick: stepMask(0, 6, 8, 14), soft: 0.42 }) },
  two: { w: 1.5, lanes: () => ({ kick: stepMask(0, 8), soft: 0.45 }) },
  drop: { w: 1, lanes: (R) => ({ kick: R() < 0.5 ? stepMask(0, 14) : 1, soft: 0.4 }) },
  none: { w: 0.6, lanes: nothing },
};

const feet: DrumParts = {
  two4: { w: 2, lanes: () => ({ chick: stepMask(4, 12) }) },
  four: { w: 0.5, lanes: () => ({ chick: stepMask(0, 4, 8, 12) }) },
  none: { w: 2, lanes: nothing },
};

/** What the last bar of a phrase does with the rim, and which kicks it adds. */
const turns: Readonly<
  Record<string, { readonly w: number; readonly rim?: number; readonly kick?: number }>
> = {
  none: { w: 1.4 },
  rest: { w: 1, rim: 0 },
  push: { w: 1, rim: stepMask(4, 10, 14), kick: stepMask(14) },
  pickup: { w: 0.8, rim: stepMask(2, 6, 10, 14) },
};

/** A bossa's drums, put together from a part for each limb. `wishes` changes how likely the parts are. */
export function bossaDrums(wishes: BossaDrumParts, R: RandomSource): DrumPattern {
  const drawName = (parts: Readonly<Record<string, { readonly w: number }>>, weights?: Weights) => {
    const likely = Object.entries(parts)
      .map(([name, { w }]) => ({ name, w: weights?.[name] ?? w }))
      .filter(({ w }) => w > 0);
    return likely.length > 0 ? weightedChoice(likely, ({ w }) => w, R).name : 'none';
  };
  const tk = drawName(timekeepers, wishes.tk);
  const rim = drawName(rims, wishes.rim);
  const kick = drawName(kicks, wishes.kick);
  const foot = drawName(feet, wishes.foot);
  const turn = drawName(turns, wishes.turn);

  const pattern = {
    kick: 0,
    snare: 0,
    hat: 0,
    ghost: 0,
    clap: 0,
    fill: false,
    ...timekeepers[tk]?.lanes(R),
    ...rims[rim]?.lanes(R),
    ...kicks[kick]?.lanes(R),
    ...feet[foot]?.lanes(R),
  };
  const goesOn = (tk === 'shake' || tk === 'brush') && R() < (wishes.thin ?? 0.35);
  const { rim: turnRim, kick: moreKicks } = turns[turn] ?? {};
  const other = drawName(timekeepers, { ...wishes.tk, [tk]: 0, none: 0 });
  return {
    ...pattern,
    ...(goesOn && { thin: [tk] }),
    ...(turnRim !== undefined && {
      turn: { rim: [turnRim], ...(moreKicks && { kick: pattern.kick | moreKicks }) },
    }),
    alt: {
      shake: 0,
      hat: 0,
      ride: 0,
      brush: 0,
      sweep: 0,
      acc8: null,
      ...timekeepers[other]?.lanes(R),
    },
    parts: [tk, rim, kick, foot, turn, other],
  };
}
