import { isLine } from '../composing/accompaniment';
import { barChord } from '../composing/bar-chords';
import { singEvents, type Lap } from '../composing/song-plan';
import { barSteps } from '../composing/step-masks';
import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import type { SongPlan } from '../song/song-events';
import type { DrumPattern, NodeRecord, SongState } from '../song/song-records';
import { renderAhead, type NoteWish } from '../sound/rendered-notes';
import { isPitched } from '../tables/instrument-names';
import { meterOf } from './bar-grid';
import { isSounding, type Band, type SoundingBand } from './band';
import { composeAhead, followPlan, planOf } from './band-plan';
import { bassRoot } from './bass-line';
import { bassSamples } from './bass-voices';
import { nextBar } from './chord-track';
import { drumKit } from './drum-line';
import { playedNote } from './song-roles';
import { heightNote, inRange, inScale, snap, stepIn, type PitchTest } from './sounding-pitches';

/** A note that will be played, and when at the earliest, in whole notes from the last bar line. */
interface ComingNote extends Partial<NoteWish> {
  readonly inst: string;
  readonly midi: number;
  readonly at: number;
}

/** Composes for the song that begins, and has its first bar rendered. Resolves when the notes are there. */
export function prepareBar(band: SoundingBand): Promise<void> {
  followPlan(band);
  const bar = meterOf(band).quarters / 4;
  return render(
    band,
    comingNotes(band, nextBar(band)).filter(({ at }) => at < bar),
  );
}

/** Has made what the whole progression needs, the next bars first, while this bar plays. */
export async function prepareSong(band: SoundingBand): Promise<void> {
  const then = nextBar(band);
  await composeAhead(band, then.song.get());
  await render(band, comingNotes(band, then));
}

/** After an edit: the song has other notes now, and they are to be there before they are due. */
export function renderNotes(band: Band): void {
  if (isSounding(band) && band.view.get().playing) void prepareSong(band);
}

async function render(band: Band, notes: readonly ComingNote[]): Promise<void> {
  // It may have been closed while its plan was composed.
  if (!isSounding(band)) return;
  await renderAhead(
    band.sound,
    notes
      .toSorted((a, b) => a.at - b.at)
      .map(({ inst, midi, reversed = false, duty = 0.25 }) => ({ inst, midi, reversed, duty })),
  );
}

function comingNotes(band: Band, then: Band): ComingNote[] {
  const song = band.song.get();
  const bar = meterOf(band).quarters / 4;
  const chords = song.chord ? comingChords(band, then) : [{ chord: null, at: 0 }];
  const nodes = song.nodes.filter(({ mute }) => !mute);
  const hasLine = nodes.some((node) => node.sing === 'bass' && isLine(song, node));
  const bass = hasLine ? bassSamples[song.bassInst] : undefined;
  const hasDrums = nodes.some(({ sing }) => sing === 'drums');
  return [
    ...(hasDrums && song.drumPat ? drumNotes(song.drumPat, drumKit(band)) : []),
    ...chords.flatMap(({ chord, at }) => {
      const isAllowed: PitchTest = chord
        ? (midi) => chord.pitches.includes(modulo(midi, 12))
        : inScale(band);
      const notes = nodes.flatMap((node) => nodeNotes(node, isAllowed));
      if (bass && chord) notes.push(...bassNotes(bass.inst, chord));
      return notes.map((note) => ({ ...note, at: note.at + at * bar }));
    }),
    ...plannedNotes(band, then).map((note) => ({ ...note, at: note.at * bar })),
  ];
}

/** The chord that was entered last, and what follows it until it comes again; `at` counts bars. */
function comingChords({ harmony }: Band, then: Band): { chord: ChordRecord; at: number }[] {
  const song = then.song.get();
  const now = harmony.chords.at(-1)?.chord;
  const later = song.prog.map((_, i) => barChord(song, (then.harmony.bar + i) % song.prog.length));
  return [...(now ? [now] : []), ...later].flatMap((chord, at) => [
    { chord, at },
    ...(chord.mid ? [{ chord: chord.mid, at: at + 0.5 }] : []),
  ]);
}

/** What the players have in the bar that was entered last and in those that follow; `at` counts bars. */
function plannedNotes(band: Band, then: Band): ComingNote[] {
  const now = band.harmony.chords.at(-1);
  const song = then.song.get();
  const { bar, lap, playsTheme } = then.harmony;
  const plan = planOf(band, song);
  const later = song.prog.map((_, i) => ({ bar: (bar + i) % song.prog.length, lap, playsTheme }));
  return [
    ...(now ? barNotes(band.song.get(), band.score.plan, now, 0) : []),
    ...later.flatMap((bar, i) => barNotes(song, plan, bar, i + 1)),
  ];
}

function barNotes(
  song: SongState,
  plan: SongPlan | null,
  bar: Lap & { readonly bar: number },
  at: number,
): ComingNote[] {
  if (!plan) return [];
  const steps = barSteps(song);
  return song.nodes
    .filter((node) => node.sing && !node.mute && !isLine(song, node) && isPitched(node))
    .flatMap((node) => {
      const inst = node.sing === 'bass' ? bassSamples[song.bassInst]?.inst : node.inst;
      if (!inst) return [];
      const { duty, rev: reversed } = node;
      return singEvents(plan, song.nodes, node, bar.bar % plan.bars.length, bar).map((event) => ({
        inst,
        midi: playedNote(node, event),
        duty,
        reversed,
        at: at + event.start / steps,
      }));
    });
}

/** How many notes above one another these play. */
const stacked: Readonly<Partial<Record<string, number>>> = { saw: 3, pad: 2 };

function nodeNotes(node: NodeRecord, isAllowed: PitchTest): ComingNote[] {
  if (node.part || node.sing || !isPitched(node)) return [];
  const { inst, duty, rev: reversed, pat, div } = node;
  const lowest = inRange(snap(heightNote(node), isAllowed));
  return Array.from({ length: stacked[inst] ?? 1 }, (_, up) => ({
    inst,
    midi: stepIn(lowest, up, isAllowed),
    reversed,
    duty,
    at: firstStep(pat) / div,
  }));
}

const firstStep = (pattern: number): number => 31 - Math.clz32(pattern & -pattern);

const bassNotes = (inst: string, chord: ChordRecord): ComingNote[] =>
  [0, chord.fifth, 12].map((up) => ({ inst, midi: bassRoot(chord) + up, at: up / 24 }));

/** What each lane strikes: a note of the kit, or an instrument of its own. */
const laneNotes = {
  kick: [40],
  snare: [68],
  ghost: [66],
  hat: [80, 82],
  open: [82],
  bell: [63],
  clap: 'clap',
  ride: 'ride',
  chick: 'chick',
  sweep: 'sweep',
  shake: 'shaker',
  brush: 'brush',
} as const satisfies Partial<Record<keyof DrumPattern, string | readonly number[]>>;

function drumNotes(pattern: DrumPattern, kit: string): ComingNote[] {
  const lanes = Object.entries(laneNotes) as [keyof typeof laneNotes, string | readonly number[]][];
  const struck = lanes.flatMap(([lane, notes]) => {
    const steps = pattern[lane];
    if (!steps) return [];
    const at = firstStep(steps) / 16;
    if (typeof notes === 'string') return [{ inst: notes, midi: 60, at }];
    return notes.map((midi) => ({ inst: kit, midi, at }));
  });
  const fills = [52, 56, 58].map((midi) => ({ inst: kit, midi, at: 1 }));
  return [...struck, ...fills, ...(pattern.rim ? [{ inst: 'rim', midi: 60, at: 0 }] : [])];
}
