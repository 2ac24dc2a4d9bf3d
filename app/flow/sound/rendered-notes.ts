import { renderNote } from '../instruments/render-note';
import type { Samples } from '../instruments/signal-kit';
import { nameSample } from './played-sounds';
import type { RenderingCrew } from './rendering-crew';

export interface NoteWish {
  readonly inst: string;
  readonly midi: number;
  readonly reversed: boolean;
  readonly duty: number;
}

/** The notes that were played lately, those unused for longest first. */
export interface NoteShelf {
  readonly kept: Map<string, AudioBuffer>;
  bytes: number;
  readonly most: number;
}

export const makeNoteShelf = (isTouch: boolean): NoteShelf => ({
  kept: new Map(),
  bytes: 0,
  most: (isTouch ? 40 : 96) * 2 ** 20,
});

interface Player {
  readonly context: BaseAudioContext;
  readonly notes: NoteShelf;
}

/** The sound of a note. What `renderAhead` didn't bring in time is rendered on the spot. */
export function noteBuffer(
  { context, notes }: Player,
  inst: string,
  midi: number,
  reversed: boolean,
  duty = 0.25,
): AudioBuffer {
  const wish = { inst, midi, reversed, duty };
  const known = find(notes, keyOf(wish));
  if (known) return known;
  const forward = notes.kept.get(keyOf({ ...wish, reversed: false }));
  const samples =
    forward?.getChannelData(0).slice() ?? renderNote(inst, midi, context.sampleRate, duty);
  return keep(notes, wish, samples, context.sampleRate);
}

/**
 * Renders notes beside the page, those that are needed first at the head of the list. Resolves when all are
 * there. A newer call replaces what has not begun.
 */
export function renderAhead(
  { context, notes, crew }: Player & { readonly crew: RenderingCrew },
  wishes: readonly NoteWish[],
): Promise<void> {
  // What is needed first must not go for what is needed later.
  let room = notes.most;
  const missing = new Map<string, NoteWish>();
  for (const wish of wishes) {
    const key = keyOf(wish);
    const known = find(notes, key);
    if (known) room -= bytesOf(known);
    else missing.set(key, wish);
  }
  const wanted = [...missing.values()];
  const sampleRate = context.sampleRate;
  const tasks = wanted.map(({ inst, midi, duty }) => ({ inst, midi, duty, sampleRate }));
  return crew.order('notes', tasks, (samples, place) => {
    const wish = wanted[place];
    if (wish) room -= bytesOf(keep(notes, wish, samples, sampleRate));
    return room > 0;
  });
}

/** Only the square has a duty. */
const keyOf = ({ inst, midi, reversed, duty }: NoteWish): string =>
  [inst, inst === 'square' ? duty : '', midi, reversed ? 1 : 0].join(':');

const bytesOf = ({ length }: AudioBuffer): number => length * Float32Array.BYTES_PER_ELEMENT;

function find({ kept }: NoteShelf, key: string): AudioBuffer | undefined {
  const known = kept.get(key);
  if (!known) return undefined;
  kept.delete(key);
  kept.set(key, known);
  return known;
}

function keep(notes: NoteShelf, wish: NoteWish, samples: Samples, sampleRate: number): AudioBuffer {
  const key = keyOf(wish);
  const known = find(notes, key);
  if (known) return known;
  const buffer = bufferOf(wish.reversed ? samples.reverse() : samples, sampleRate);
  nameSample(buffer, ['n', wish.inst, wish.midi, wish.reversed ? 1 : 0, wish.duty]);
  notes.kept.set(key, buffer);
  notes.bytes += bytesOf(buffer);
  for (const [oldest, unused] of notes.kept) {
    if (notes.bytes <= notes.most) break;
    notes.kept.delete(oldest);
    notes.bytes -= bytesOf(unused);
  }
  return buffer;
}

/** Samples that are no numbers become silence: filters that heard one would never sound again. */
export function bufferOf(samples: Samples, sampleRate: number): AudioBuffer {
  const buffer = new AudioBuffer({ length: samples.length, sampleRate });
  buffer.copyToChannel(samples.every(Number.isFinite) ? samples : samples.map(orSilence), 0);
  return buffer;
}

const orSilence = (value: number): number => (Number.isFinite(value) ? value : 0);
