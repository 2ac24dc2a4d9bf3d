import { memberAt } from '../harmony/weighted-choice';
import type { SongDraws } from '../song/song-draws';
import type { DrumPattern, SongState, StepPattern } from '../song/song-records';
import type { DrumStyle } from '../tables/drum-names';
import { bossaDrums } from './bossa-drums';
import { everyStep, spreadSteps, stepMask, stepsOf } from './step-masks';
import { missedSyncopation, syncopation } from './syncopation';

/** A hand that adds steps by chance. */
interface Hand extends SongDraws {
  /** All of the steps, or none. */
  readonly maybe: (chance: number, ...steps: readonly number[]) => number;
  /** Each of the steps by itself. */
  readonly each: (chance: number, steps: number) => number;
}

const all = everyStep(16);
const quarters = stepMask(0, 4, 8, 12);
const eighths = 0x55_55;
const odd = all ^ eighths;
const offbeats = eighths ^ quarters;
const backbeat = stepMask(4, 12);

type Recipe = (hand: Hand) => Partial<DrumPattern>;

const sparse: Recipe = ({ random, maybe }) => ({
  kick: 1 | maybe(0.5, 10),
  snare: maybe(0.3, 12),
  hat: stepMask(Math.floor(random() * 16), Math.floor(random() * 16), Math.floor(random() * 16)),
});

const recipes: Readonly<Record<Exclude<DrumStyle, 'bossa' | 'motif'>, Recipe>> = {
  sparse,
  swing: ({ maybe }) => ({
    kick: quarters,
    ride: stepMask(0, 4, 6, 8, 12, 14) | maybe(0.25, 2),
    chick: backbeat,
    jazz: 'ride',
  }),
  brush: () => ({
    kick: stepMask(0, 8),
    ride: stepMask(0, 4, 6, 8, 12, 14),
    chick: backbeat,
    sweep: stepMask(0, 8),
    jazz: 'brush',
  }),
  four: ({ maybe }) => ({
    kick: quarters,
    snare: maybe(0.6, 4, 12),
    hat: offbeats | maybe(0.4, 15),
  }),
  kaiwai: ({ maybe }) => ({
    kick: quarters,
    clap: backbeat,
    hat: offbeats,
    bell: stepMask(12) | maybe(0.7, 8),
  }),
  house: ({ random, maybe, each }) => ({
    kick: quarters,
    snare: maybe(0.35, 4, 12),
    clap: backbeat,
    hat: offbeats | each(0.45, odd),
    ghost: maybe(0.4, 15),
    bell:
      random() < 0.55 ? (random() < 0.5 ? stepMask(3, 11) : stepMask(6, 14)) | maybe(0.3, 9) : 0,
  }),
  hardcore: ({ maybe, each }) => ({
    kick: quarters,
    snare: backbeat,
    clap: backbeat,
    hat: offbeats | each(0.85, odd),
    ghost: maybe(0.4, 15),
  }),
  skip: ({ pick, maybe, each }) => ({
    kick:
      stepMask(0, 3, 6) |
      pick([stepMask(8, 11, 14), stepMask(8, 10), stepMask(8, 11), stepMask(10, 14)]),
    snare: backbeat,
    clap: backbeat,
    hat: offbeats | each(0.4, odd),
    ghost: maybe(0.4, 15),
  }),
  sixteen: ({ pick, maybe, each }) => ({
    kick: pick([
      stepMask(0, 10),
      stepMask(0, 6, 10),
      stepMask(0, 7, 8),
      stepMask(0, 3, 8, 10),
      stepMask(0, 8, 11),
    ]),
    snare: backbeat,
    hat: all,
    acc16: true,
    open: maybe(0.6, 14),
    ghost: each(0.5, stepMask(7, 9, 15)),
  }),
  disco: ({ maybe }) => ({
    kick: quarters,
    snare: backbeat,
    clap: maybe(0.6, 4, 12),
    hat: all,
    acc16: true,
    open: offbeats,
    ghost: maybe(0.4, 15),
  }),
  back: ({ random, maybe }) => ({
    kick: stepMask(0, 8) | (random() < 0.5 ? stepMask(random() < 0.5 ? 10 : 6) : 0) | maybe(0.3, 3),
    snare: backbeat,
    hat: eighths,
    ghost: maybe(0.4, 7),
  }),
  broken: ({ random, each }) => ({
    kick: 1 | spreadSteps(16, 3 + Math.floor(random() * 3), Math.floor(random() * 4)),
    snare: stepMask(8),
    hat: each(0.7, all),
    ghost: stepMask(random() < 0.5 ? 14 : 11),
  }),
  bounce: ({ maybe }) => ({
    kick: 1 | maybe(0.6, 6) | maybe(0.5, 10) | maybe(0.3, 3),
    snare: stepMask(8),
    clap: stepMask(8) | maybe(0.3, 15),
    hat: offbeats | maybe(0.5, 7, 15),
    ghost: maybe(0.4, 13),
  }),
  boombap: ({ random, maybe }) => ({
    kick: stepMask(0, 10) | maybe(0.5, 7) | maybe(0.35, 3) | maybe(0.3, 13),
    snare: backbeat,
    hat: eighths | maybe(0.3, 15),
    ghost: random() < 0.6 ? stepMask(random() < 0.5 ? 7 : 9) | maybe(0.4, 15) : 0,
    clap: maybe(0.35, 4, 12),
  }),
  breaks: ({ random, maybe, each }) => ({
    kick: stepMask(0, 10) | maybe(0.6, 2) | maybe(0.4, 11),
    snare: backbeat | (random() < 0.4 ? stepMask(random() < 0.5 ? 14 : 7) : 0),
    hat: eighths | each(0.6, odd),
    ghost: each(0.6, stepMask(7, 9, 15)),
  }),
  drive: ({ maybe }) => ({
    kick: quarters | maybe(0.3, 14),
    snare: backbeat,
    hat: all,
    ghost: maybe(0.4, 15),
    clap: maybe(0.5, 4, 12),
  }),
  trap: ({ maybe, each }) => ({
    kick: stepMask(0, ...stepsOf(each(0.4, stepMask(6, 7, 10, 11, 14)), 16).slice(0, 2)),
    snare: stepMask(8),
    hat: quarters | each(0.82, all),
    ghost: maybe(0.5, 15),
    clap: maybe(0.5, 8),
  }),
};

/** One bar of drums in a style. */
export function makeDrums(song: SongState, style: DrumStyle, draws: SongDraws): DrumPattern {
  const { random } = draws;
  if (style === 'bossa') return bossaDrums(song.char?.dparts ?? {}, random);
  const hand: Hand = {
    ...draws,
    maybe: (chance, ...steps) => (random() < chance ? stepMask(...steps) : 0),
    each: (chance, steps) => stepMask(...stepsOf(steps, 16).filter(() => random() < chance)),
  };
  const lanes =
    style !== 'motif'
      ? recipes[style](hand)
      : song.motifs.length > 0
        ? motifLanes(song.motifs)
        : sparse(hand);
  return { kick: 0, snare: 0, hat: 0, ghost: 0, clap: 0, ...lanes };
}

/** Kick and hat play the song's own rhythms. */
function motifLanes(motifs: readonly StepPattern[]): Partial<DrumPattern> {
  const kick = 1 | (repeated(memberAt(motifs, 0)) & eighths);
  const second = motifs[1];
  return { kick, snare: backbeat, hat: (second ? repeated(second) : offbeats) & ~kick };
}

const repeated = ({ len, pat }: StepPattern): number =>
  stepMask(...stepsOf(all, 16).filter((step) => pat & (1 << (step % len))));

/** The best of eight: the one whose kick and snare lean against the beat as the song's style likes it. */
export function drumsFor(song: SongState, style: DrumStyle, draws: SongDraws): DrumPattern {
  const { char } = song;
  if (!char) return makeDrums(song, style, draws);
  const candidates = Array.from({ length: 8 }, () => {
    const pattern = makeDrums(song, style, draws);
    const { kick, snare, clap } = pattern;
    const score = syncopation(kick) + 0.7 * syncopation(snare | clap);
    return { pattern, cost: missedSyncopation(score, char.style) + draws.random() * 0.3 };
  });
  return candidates.reduce((best, other) => (other.cost < best.cost ? other : best)).pattern;
}
