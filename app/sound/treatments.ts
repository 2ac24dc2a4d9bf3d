import { fnv1a } from '~/base/seeded-draws';

import {
  bodyCues,
  brushCues,
  chimeCues,
  detentCues,
  impactCues,
  paperCues,
  quietCues,
  sparkleCues,
  tactileCues,
  triumphCues,
  woodCues,
} from './cue-groups';
import type { CueNote } from './cue-note';
import type { SoundPackName } from './pack-names';
import type { Materials } from './packs';

/** What a pack does to the notes of a cue before they are heard through its timbre. */
interface Treatment {
  /** What becomes different in one note; the first one stands at position 0. */
  readonly change?: (
    note: CueNote,
    position: number,
    cue: string,
    loop: boolean,
  ) => Partial<CueNote>;
  /** Adds notes of the pack's own to the changed ones. Loops never get any. */
  readonly complete?: (
    changed: readonly CueNote[],
    cue: string,
    notes: readonly CueNote[],
  ) => readonly CueNote[];
}

const gainOf = ({ gain = 1 }: CueNote): number => gain;
const isEven = (position: number): boolean => position % 2 === 0;
const toGrid = (seconds: number, step: number): number => Math.round(seconds / step) * step;

const treatments: Readonly<Partial<Record<SoundPackName, Treatment>>> = {
  soft: {
    change: ({ at, semitone, length }, position) => ({
      at: at * 1.06 + position * 0.006,
      semitone: semitone * 0.94,
      length: length * 1.13,
    }),
  },
  glass: {
    complete(changed, cue) {
      const last = changed.at(-1);
      if (!last || !sparkleCues.has(cue)) return changed;
      const overtone = {
        ...last,
        at: last.at + Math.min(0.08, last.length * 0.28),
        semitone: last.semitone + 12,
        length: last.length * 0.68,
        gain: gainOf(last) * 0.18,
      };
      return [...changed, overtone];
    },
  },
  arcade: {
    change: ({ at, semitone, length }, position) => ({
      at: toGrid(at, 0.04),
      semitone: Math.round(semitone) + (isEven(position) ? 0 : 0.25),
      length: Math.max(0.06, toGrid(length, 0.04)) * 0.82,
    }),
  },
  mechanical: {
    change: (note) => ({ length: note.length * 0.62, gain: gainOf(note) * 0.82 }),
    complete(changed, cue) {
      const click = { at: 0, semitone: -12, length: 0.055, glide: -3, gain: 0.28 };
      return detentCues.has(cue) ? [click, ...changed] : changed;
    },
  },
  organic: {
    change: ({ at, semitone }, position) => ({
      at: at + position * 0.009,
      semitone: semitone + (isEven(position) ? -0.16 : 0.11),
    }),
    complete(changed, cue, [first]) {
      if (!first || !bodyCues.has(cue)) return changed;
      const body = {
        ...first,
        at: first.at + 0.018,
        semitone: first.semitone - 12.08,
        length: first.length * 0.52,
        gain: gainOf(first) * 0.2,
      };
      return changed.toSpliced(1, 0, body);
    },
  },
  dreamy: {
    change: (note) => ({
      at: note.at * 1.08,
      length: note.length * 1.18,
      gain: gainOf(note) * 0.78,
    }),
    complete(changed, cue, notes) {
      if (!sparkleCues.has(cue)) return changed;
      return notes.flatMap((note, position) => {
        const shimmer = {
          ...note,
          at: note.at * 1.08 + 0.07 + position * 0.012,
          semitone: note.semitone + 12.02,
          length: note.length * 0.82,
          gain: gainOf(note) * 0.13,
        };
        return [changed[position] ?? note, shimmer];
      });
    },
  },
  scifi: {
    change: (note, position) => ({
      at: toGrid(note.at, 0.01),
      semitone: note.semitone + (isEven(position) ? -0.04 : 0.16),
      length: note.length * 0.72,
      glide: note.glide === undefined ? (isEven(position) ? 0.45 : -0.25) : note.glide * 0.58,
      gain: gainOf(note) * (position === 0 ? 1 : 0.9),
    }),
  },
  rubber: {
    change: (note, position) => ({
      at: note.at * 0.98 + position * 0.004,
      semitone: note.semitone + (isEven(position) ? -0.18 : 0.08),
      length: note.length * 0.84,
      glide: (note.glide ?? 0) * 0.52,
      gain: gainOf(note) * (position === 0 ? 1 : 0.88),
    }),
  },
  cinematic: {
    change: (note) => ({ length: note.length * 1.16, gain: gainOf(note) * 0.72 }),
    complete(changed, cue, notes) {
      if (notes.length === 0 || !impactCues.has(cue)) return changed;
      const longest = Math.max(...notes.map(({ length }) => length));
      const sub = { at: 0, semitone: -24, length: Math.min(0.38, longest), glide: -2, gain: 0.28 };
      return [...changed, sub];
    },
  },
  studio: {
    change: (note, _position, _cue, loop) => ({
      at: note.at * 0.92,
      length: note.length * 0.82,
      gain: gainOf(note) * (loop ? 0.55 : 0.8),
    }),
    complete(changed, cue) {
      const thump = { at: 0, semitone: -12, length: 0.045, glide: -2, gain: 0.12 };
      if (tactileCues.has(cue)) return [thump, ...changed];
      const last = changed.at(-1);
      if (!last || !triumphCues.has(cue)) return changed;
      const crown = {
        ...last,
        at: last.at + 0.055,
        semitone: last.semitone + 12,
        length: last.length * 0.55,
        gain: gainOf(last) * 0.1,
      };
      return [...changed, crown];
    },
  },
  zen: {
    change(note, position, cue, loop) {
      const own = hashUnit(cue, 0);
      const isQuiet = quietCues.has(cue) && !loop;
      return {
        at: note.at * (0.9 + 0.025 * own) + position * 0.002,
        semitone: note.semitone + (own - 0.5) * 0.22 + (isEven(position) ? -0.035 : 0.025),
        length: note.length * (isQuiet ? 0.46 : 0.68) * (0.96 + 0.05 * own),
        ...(note.glide !== undefined && { glide: note.glide * 0.28 }),
        gain: gainOf(note) * (loop ? 0.32 : isQuiet ? 0.48 : 0.52),
      };
    },
  },
};

/** The notes of a cue as a pack plays them. A loop keeps its number of notes and their starts. */
export function transformNotes(
  pack: SoundPackName,
  cue: string,
  notes: readonly CueNote[],
  loop: boolean,
): CueNote[] {
  const { change, complete } = treatments[pack] ?? {};
  const changed = notes.map((note, position) => {
    const next = { ...note, ...change?.(note, position, cue, loop) };
    return loop ? { ...next, at: note.at } : next;
  });
  return loop || !complete ? changed : [...complete(changed, cue, notes)];
}

/** A number from 0 to 1 that depends on nothing but the text and the salt. */
const hashUnit = (text: string, salt: number): number =>
  fnv1a(text, 2_166_136_261 ^ salt) / 0xffffffff;

/** What a cue sounds of in the zen pack: every cue has its own lasting blend. */
export const zenMaterials = (cue: string): Materials => ({
  paper: paperCues.has(cue) ? 0.72 + 0.28 * hashUnit(cue, 1) : 0,
  brush: brushCues.has(cue) ? 0.68 + 0.32 * hashUnit(cue, 2) : 0,
  wood: woodCues.has(cue) ? 0.7 + 0.3 * hashUnit(cue, 3) : 0,
  chime: chimeCues.has(cue) ? 0.64 + 0.36 * hashUnit(cue, 4) : 0,
});
