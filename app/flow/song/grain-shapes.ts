import { fnv1a, mulberry32 } from '~/base/seeded-draws';

import { memberAt, type RandomSource } from '../harmony/weighted-choice';

/**
 * Grains are always made at this rate. How many draws one takes follows from its number of samples, so at
 * another rate a song number would give other grains.
 */
export const grainRate = 48_000;

export const bankSize = 96;

export interface GrainShape {
  /** The number of its name in `grainKindNames`. */
  readonly kind: number;
  /** Samples at `grainRate`, as are `hold` and `segment`. */
  readonly frames: number;
  readonly base: number;
  readonly decay: number;
  readonly end: number;
  readonly buzz: number;
  readonly hold: number;
  readonly levels: number;
  readonly smoothing: number;
  readonly thump: number;
  readonly segment: number;
  readonly stutters: number;
  readonly ratio: number;
  readonly index: number;
  readonly crackle: number;
}

/** The shortest grain of each kind, and how much longer it may be, in seconds. */
const lengths = [
  [0.02, 0.05],
  [0.04, 0.3],
  [0.06, 0.4],
  [0.03, 0.3],
  [0.08, 0.3],
  [0.08, 0.4],
  [0.2, 0.3],
  [0.12, 0.4],
  [0.3, 0.6],
  [0.1, 0.4],
  [0.05, 0.2],
  [0.3, 0.5],
] as const;

const ratios = [1.41, 2.76, 3.5, 5.4, 7.1];

/**
 * Draws a grain but for its samples, which take further draws from the same source. The members stand in the
 * order of their draws.
 */
export function grainShape(draw: RandomSource): GrainShape {
  const kind = Math.floor(lengths.length * draw());
  const seconds = lengths.map(([shortest, more]) => shortest + more * draw());
  const base = 80 * 2 ** (6.5 * draw());
  return {
    kind,
    frames: Math.floor(memberAt(seconds, kind) * grainRate),
    base,
    decay: 3 + 14 * draw(),
    end: base * 2 ** ((2 * draw() - 1) * 4),
    buzz: 20 + 220 * draw(),
    hold: 2 + Math.floor(40 * draw()),
    levels: 2 + Math.floor(10 * draw()),
    smoothing: 0.02 + 0.9 * draw(),
    thump: 120 + 120 * draw(),
    segment: Math.floor(grainRate * (0.004 + 0.03 * draw())),
    stutters: 3 + Math.floor(12 * draw()),
    ratio: memberAt(ratios, Math.floor(ratios.length * draw())),
    index: 1 + 6 * draw(),
    crackle: 0.002 + 0.03 * draw(),
  };
}

export interface BankGrain {
  readonly kind: number;
  /** The seed of the draws with which `grainShape` begins for it: each grain can be made alone. */
  readonly start: number;
}

/** The breath is left out of the bank. */
const breath = 11;

let lastBank: { readonly seed: string; readonly grains: readonly BankGrain[] } | undefined;

/** What the bank of a song number holds, found without making a sample. The last one asked for is kept. */
export function bankGrains(seed: string): readonly BankGrain[] {
  if (lastBank?.seed !== seed) lastBank = { seed, grains: findGrains(seed) };
  return lastBank.grains;
}

/** The kinds of a bank, for choosing a node's grain. */
export const grainKinds = (seed: string): readonly number[] =>
  bankGrains(seed).map(({ kind }) => kind);

function findGrains(seed: string): BankGrain[] {
  const main = countedDraws(fnv1a(seed));
  return Array.from({ length: bankSize }, (_, index) => {
    const grain = nextGrain(main);
    if (grain.kind !== breath) return grain;
    const others = countedDraws(fnv1a(`${seed}:${index}`));
    let other = nextGrain(others);
    while (other.kind === breath) other = nextGrain(others);
    return other;
  });
}

interface CountedDraws {
  readonly draw: RandomSource;
  /** Leaves out as many draws. */
  readonly skip: (count: number) => void;
  /** The seed of a source that goes on from here. */
  readonly place: () => number;
}

/** What `mulberry32` adds to its state with each draw, and all that it keeps. */
const stride = 0x6d2b_79f5;

function countedDraws(seed: number): CountedDraws {
  let source = mulberry32(seed);
  let count = 0;
  const place = () => (seed + Math.imul(count, stride)) | 0;
  return {
    place,
    draw() {
      count += 1;
      return source();
    },
    skip(more) {
      count += more;
      source = mulberry32(place());
    },
  };
}

function nextGrain(draws: CountedDraws): BankGrain {
  const start = draws.place();
  const shape = grainShape(draws.draw);
  const { kind, frames } = shape;
  // Click, noise and breath draw once for each sample; crackle as its gate and its kicks fall.
  if (kind === 0 || kind === 3 || kind === breath) draws.skip(frames);
  if (kind === 9) for (const _ of crackleDraws(shape, draws.draw)) continue;
  return { kind, start };
}

/** The impulses and the fizz of a crackle, sample by sample; 0 for none. */
export function* crackleDraws(
  { frames, crackle }: GrainShape,
  draw: RandomSource,
): Generator<{ readonly isOpen: boolean; readonly kick: number; readonly fizz: number }> {
  let isOpen = true;
  for (let frame = 0; frame < frames; frame += 1) {
    if (draw() < crackle) isOpen = draw() >= 0.5;
    const kick = draw() < 0.02 ? 2 * draw() - 1 : 0;
    const fizz = isOpen ? 2 * draw() - 1 : 0;
    yield { isOpen, kick, fizz };
  }
}
