import { isLine } from '../composing/accompaniment';
import { singEvents } from '../composing/song-plan';
import type { SongEvent } from '../song/song-events';
import { activeEffect, usualVolume, type NodeRecord } from '../song/song-records';
import { playBuffer } from '../sound/note-voice';
import { sixteenth, swungTime } from './bar-grid';
import { playOf, type SoundingBand } from './band';
import { playBassNote } from './bass-voices';
import { lineStep, openLine } from './line-step';
import { openChannel } from './node-channel';
import { expressionGain, volumeOf } from './node-level';
import { toneOf } from './node-tone';
import { inRange } from './sounding-pitches';

/** Plays a step of a node that has a part in the song: what the plan, the drums or the bass line have for it. */
export function singStep(band: SoundingBand, node: NodeRecord, time: number): boolean {
  const song = band.song.get();
  if (node.mute) return false;
  if (isLine(song, node)) return lineStep(band, node, time);
  const { plan } = band.score;
  const entry = band.harmony.chords.findLast(({ time: start }) => start <= time + 1e-4);
  if (!plan || !entry) return false;
  if (node.sing === 'bass' && song.layers && band.section.name === 'brk') return false;
  const step = Math.round((time - entry.time) / sixteenth(band));
  if (!(node.pat & (1 << step))) return false;
  const bar = entry.bar % plan.bars.length;
  const events = singEvents(plan, song.nodes, node, bar, entry).filter(
    ({ start }) => start === step,
  );
  if (events.length === 0) return false;
  if (node.sing === 'bass') playBass(band, node, time, events);
  else playEvents(band, node, time, events);
  return true;
}

/** The note that a player's instrument plays for one of the plan. */
export const playedNote = ({ oct = 0 }: NodeRecord, { midi }: SongEvent): number =>
  inRange(midi + 12 * oct);

function playBass(
  band: SoundingBand,
  node: NodeRecord,
  time: number,
  events: readonly SongEvent[],
): void {
  const destination = openLine(band, node, 'bass', time);
  const volume = volumeOf(band, node, time) / usualVolume;
  for (const event of events) {
    const note = {
      midi: playedNote(node, event),
      level: 0.62 * event.level * volume,
      isDownbeat: event.start === 0,
      length: event.len * sixteenth(band),
    };
    playBassNote(band, note, swungTime(band, time), destination);
  }
}

function playEvents(
  band: SoundingBand,
  node: NodeRecord,
  time: number,
  events: readonly SongEvent[],
): void {
  const { sound, draws, song } = band;
  const isVoice = node.sing === 'lead' || node.sing === 'lead2';
  const isBelow = node.sing === 'lead2' && node.duet === 'counter';
  const level = isBelow ? 0.42 : isVoice ? 0.56 : 0.8;
  const volume = level * volumeOf(band, node, time) * expressionGain(band, node, time);
  const fx = activeEffect(song.get(), node.fx);
  const destination = openChannel(band, node, { width: 0.92, time, fx });
  for (const event of events) {
    const midi = playedNote(node, event);
    const { buffer, rate } = toneOf(band, node, midi);
    const seconds = event.len * sixteenth(band);
    const start = swungTime(band, time) + (draws.random() - 0.5) * 0.007 + (event.delay ?? 0);
    playBuffer(sound, buffer, start, rate, event.level * volume, destination, {
      // Notes of a melody reach into the next one.
      duration: isVoice ? seconds * 1.25 + 0.06 : seconds,
      vib: isVoice && seconds > 0.5 && vibratoInstruments.has(node.inst),
    });
    playOf(band, node.id).lastMidi = midi;
  }
}

const vibratoInstruments: ReadonlySet<string> = new Set([
  'brass',
  'slead',
  'vchop',
  'flute',
  'ocarina',
  'strings',
  'violin',
  'sqlead',
  'vibsyn',
  'sawsyn',
  'accordion',
  'pad',
  'saw',
  'sax',
  'trumpet',
  'clarinet',
]);
