import { weightedChoice, type RandomSource } from '../harmony/weighted-choice';
import type { DrumPattern } from '../song/song-records';
import type { BossaDrumParts } from '../tables/music-moods';
import type { Weights } from '../tables/weights';
import { stepMask } from './step-masks';

interface DrumPart {
  readonly weight: number;
  readonly lanes: (random: RandomSource) => Partial<DrumPattern>;
}

type DrumParts = Readonly<Record<string, DrumPart>>;

const eighths = 0x55_55;
const nothing = () => ({});

const timekeepers: DrumParts = {
  shake: {
    weight: 3,
    lanes: (random) => ({
      shake: random() < 0.25 ? 0xff_ff : eighths,
      acc8: [1, 0.58, 0.66, 0.92],
    }),
  },
  hat: { weight: 2.4, lanes: () => ({ hat: eighths, acc8: [1, 0.55, 0.7, 0.9] }) },
  ride: { weight: 1.2, lanes: () => ({ ride: eighths, acc8: [1, 0.6, 0.72, 0.86] }) },
  brush: {
    weight: 1.2,
    lanes: () => ({ brush: eighths, sweep: stepMask(0, 8), acc8: [1, 0.6, 0.66, 0.9] }),
  },
  none: { weight: 0.5, lanes: nothing },
};

const rims: DrumParts = {
  c32: { weight: 3, lanes: () => ({ rim: [stepMask(0, 6, 12), stepMask(4, 10)] }) },
  c23: { weight: 1.2, lanes: () => ({ rim: [stepMask(4, 10), stepMask(0, 6, 12)] }) },
  half: { weight: 1, lanes: () => ({ rim: [stepMask(4, 10)] }) },
  batida: { weight: 1, lanes: () => ({ rim: [stepMask(0, 4, 10, 14), stepMask(2, 8, 12)] }) },
  none: { weight: 0.4, lanes: nothing },
};

const kicks: DrumParts = {
  surdo: { weight: 3, lanes: () => ({ kick: stepMask(0, 6, 8, 14), soft: 0.42 }) },
  two: { weight: 1.5, lanes: () => ({ kick: stepMask(0, 8), soft: 0.45 }) },
  drop: {
    weight: 1,
    lanes: (random) => ({ kick: random() < 0.5 ? stepMask(0, 14) : 1, soft: 0.4 }),
  },
  none: { weight: 0.6, lanes: nothing },
};

const feet: DrumParts = {
  two4: { weight: 2, lanes: () => ({ chick: stepMask(4, 12) }) },
  four: { weight: 0.5, lanes: () => ({ chick: stepMask(0, 4, 8, 12) }) },
  none: { weight: 2, lanes: nothing },
};

/** What the last bar of a phrase does with the rim, and which kicks it adds. */
const turns: Readonly<
  Record<string, { readonly weight: number; readonly rim?: number; readonly kick?: number }>
> = {
  none: { weight: 1.4 },
  rest: { weight: 1, rim: 0 },
  push: { weight: 1, rim: stepMask(4, 10, 14), kick: stepMask(14) },
  pickup: { weight: 0.8, rim: stepMask(2, 6, 10, 14) },
};

/** A bossa's drums, put together from a part for each limb. `wishes` changes how likely the parts are. */
export function bossaDrums(wishes: BossaDrumParts, random: RandomSource): DrumPattern {
  const drawName = (
    parts: Readonly<Record<string, { readonly weight: number }>>,
    weights?: Weights,
  ) => {
    const likely = Object.entries(parts)
      .map(([name, { weight }]) => ({ name, weight: weights?.[name] ?? weight }))
      .filter(({ weight }) => weight > 0);
    return likely.length > 0 ? weightedChoice(likely, ({ weight }) => weight, random).name : 'none';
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
    ...timekeepers[tk]?.lanes(random),
    ...rims[rim]?.lanes(random),
    ...kicks[kick]?.lanes(random),
    ...feet[foot]?.lanes(random),
  };
  const goesOn = (tk === 'shake' || tk === 'brush') && random() < (wishes.thin ?? 0.35);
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
      ...timekeepers[other]?.lanes(random),
    },
    parts: [tk, rim, kick, foot, turn, other],
  };
}
