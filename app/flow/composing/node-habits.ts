import { clamp } from '~/base/numbers';

import type { SongDraws } from '../song/song-draws';
import type { SongCharacter, StepPattern } from '../song/song-records';
import { basicEffects, type EffectId } from '../tables/effect-names';
import type { InstrumentId } from '../tables/instrument-names';
import type { Range } from '../tables/weights';
import { thinned } from './motifs';
import { stepMask, stepsOf } from './step-masks';

type Character = SongCharacter | null;

/** How new nodes of an instrument play. */
interface NodeHabit {
  /** What becomes of the pattern that was drawn for the node. */
  readonly pattern?: (drawn: StepPattern, draws: SongDraws, char: Character) => StepPattern;
  /** The slowest and the fastest division that it takes from the song's character, if it takes any. */
  readonly reach?: Range;
  readonly freeDivs: readonly number[];
  /** What it makes of the character's effect. */
  readonly suits: (fx: EffectId) => EffectId;
  readonly freeFx: (draws: SongDraws) => EffectId;
  readonly vol: Range;
  /** How often it plays backwards. */
  readonly rev?: number;
  /** The character may say otherwise about that. */
  readonly asksRev?: boolean;
}

const any = (fx: EffectId): EffectId => fx;

const soft = (fx: EffectId): EffectId =>
  fx === 'crush' || fx === 'grain' || fx === 'hpf' || fx === 'bpf' ? 'reverb' : fx;

const only =
  (...suited: readonly EffectId[]) =>
  (fx: EffectId): EffectId =>
    suited.includes(fx) ? fx : 'none';

const grainAs =
  (other: EffectId) =>
  (fx: EffectId): EffectId =>
    fx === 'grain' ? other : fx;

const oneOf =
  (...effects: readonly EffectId[]) =>
  ({ pick }: SongDraws): EffectId =>
    pick(effects);

const reverb = (): EffectId => 'reverb';

const sparse =
  (most: number, chance: number) =>
  ({ len, pat }: StepPattern, draws: SongDraws): StepPattern => ({
    len,
    pat: stepMask(...stepsOf(thinned(pat, len, chance, draws), len).slice(0, most)),
  });

const wind: NodeHabit = {
  reach: [4, 8],
  freeDivs: [4, 8, 8],
  suits: soft,
  freeFx: oneOf('reverb', 'reverb', 'delay', 'none'),
  vol: [0.22, 0.36],
};

const harp: NodeHabit = {
  reach: [4, 16],
  freeDivs: [8, 8, 16, 16],
  suits: soft,
  freeFx: oneOf('none', 'reverb', 'reverb', 'delay'),
  vol: [0.36, 0.64],
};

const plucked: NodeHabit = { ...harp, vol: [0.45, 0.8], rev: 0.04, asksRev: true };

const piano: NodeHabit = {
  reach: [2, 16],
  freeDivs: [4, 8, 8, 16],
  suits: soft,
  freeFx: oneOf('none', 'none', 'reverb', 'reverb', 'delay', 'lpf'),
  vol: [0.45, 0.8],
  rev: 0.06,
  asksRev: true,
};

const habits: Readonly<Partial<Record<InstrumentId, NodeHabit>>> = {
  flow: {
    pattern: (_, { pick, random }, char) => {
      const len = pick([8, 16, 16]);
      const share = char ? clamp(char.dens + 0.2, 0.3, 0.9) : 0.55;
      return drawPattern(len, share, random);
    },
    reach: [4, 16],
    freeDivs: [4, 8, 8, 16],
    suits: grainAs('reverb'),
    freeFx: oneOf('reverb', 'reverb', 'delay', 'lpf', 'none'),
    vol: [0.45, 0.75],
    rev: 0.3,
  },
  pad: {
    pattern: (_, { pick, random }) => ({
      len: pick([4, 8]),
      pat: random() < 0.35 ? stepMask(0, 2) : 1,
    }),
    freeDivs: [2, 4],
    suits: (fx) => (fx === 'delay' ? fx : 'reverb'),
    freeFx: reverb,
    vol: [0.28, 0.42],
  },
  bowl: {
    pattern: () => ({ len: 8, pat: 1 }),
    freeDivs: [2, 4],
    suits: reverb,
    freeFx: reverb,
    vol: [0.22, 0.32],
  },
  flute: {
    pattern: sparse(3, 0.5),
    reach: [4, 8],
    freeDivs: [4, 8],
    suits: soft,
    freeFx: reverb,
    vol: [0.26, 0.4],
  },
  strings: {
    pattern: sparse(4, 0.55),
    reach: [2, 8],
    freeDivs: [4, 4, 8],
    suits: soft,
    freeFx: reverb,
    vol: [0.26, 0.4],
  },
  ocarina: { ...wind, vol: [0.3, 0.44] },
  accordion: wind,
  sax: wind,
  trumpet: wind,
  clarinet: wind,
  violin: wind,
  sqlead: wind,
  slead: wind,
  vchop: wind,
  vibsyn: wind,
  sawsyn: wind,
  harp,
  pizz: { ...harp, vol: [0.42, 0.72] },
  ep: { ...piano, freeFx: oneOf('none', 'reverb', 'delay'), vol: [0.42, 0.72], rev: 0.04 },
  piano,
  saw: {
    reach: [4, 16],
    freeDivs: [4, 8, 8],
    suits: soft,
    freeFx: oneOf('reverb', 'delay', 'none'),
    vol: [0.3, 0.45],
  },
  mallet: plucked,
  pluck: plucked,
  box: plucked,
  bell: plucked,
  vibes: plucked,
  guitar: plucked,
  nylon: plucked,
  drum: {
    pattern: ({ len, pat }) => ({ len, pat: pat | 1 }),
    reach: [8, 32],
    freeDivs: [8, 16, 16],
    suits: only('crush', 'delay'),
    freeFx: oneOf('none', 'none', 'crush'),
    vol: [0.45, 0.75],
  },
  noise: {
    reach: [8, 32],
    freeDivs: [8, 16, 16],
    suits: only('hpf', 'delay'),
    freeFx: oneOf('none', 'none', 'hpf'),
    vol: [0.35, 0.65],
  },
  glitch: {
    reach: [2, 32],
    freeDivs: [4, 8, 8, 16, 16, 16, 32],
    suits: any,
    freeFx: ({ pick, random }) =>
      random() < 0.5 ? pick(basicEffects.filter((fx) => fx !== 'none')) : 'none',
    vol: [0.5, 0.9],
    rev: 0.15,
  },
};

const usualHabit: NodeHabit = {
  reach: [4, 32],
  freeDivs: [8, 16, 16, 32],
  suits: grainAs('delay'),
  freeFx: oneOf('none', 'none', 'delay', 'crush'),
  vol: [0.35, 0.65],
};

export const habitOf = (inst: InstrumentId): NodeHabit => habits[inst] ?? usualHabit;

/** Each step by chance; a pattern is never empty. */
export function drawPattern(len: number, share: number, random: SongDraws['random']): StepPattern {
  const steps = Array.from({ length: len }, (_, step) => step).filter(() => random() < share);
  return { len, pat: stepMask(...steps) || 1 };
}
