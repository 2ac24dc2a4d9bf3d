import type { Samples } from '../instruments/signal-kit';
import type { HeardBar, HeardSong, StartedNote } from './offline-song';
import { decibels, hearingRate, mean, mixed } from './sound-measures';
import { powerSpectrum } from './spectrum';

const basses: ReadonlySet<string> = new Set(['bstring', 'slap', 'finger', 'sawb']);
const comping: ReadonlySet<string> = new Set(['piano', 'guitar', 'ep', 'dx', 'nylon']);
const kits: ReadonlySet<string> = new Set(['kedm', 'khard', 'k80', 'k808', 'drum']);

/** The players that begin the beats of a bar together. Of a strummed chord the first string counts. */
const players: readonly ((note: StartedNote) => boolean)[] = [
  ({ inst }) => basses.has(inst),
  ({ inst }) => comping.has(inst),
  ({ inst, midi }) => kits.has(inst) && midi === 40,
];

/** Whoever begins this near a beat means it. */
const reach = 0.04;

/** How far apart, in ms, the players begin the beat in which they are farthest apart. */
export function beatSpread({
  notes,
  bars,
  song,
}: Pick<HeardSong, 'notes' | 'bars' | 'song'>): number | undefined {
  const beat = 60 / song.bpm;
  const spreads = bars.flatMap(({ from, to }) =>
    Array.from({ length: Math.round((to - from) / beat) }, (_, place) => {
      const near = notes.filter(({ time }) => Math.abs(time - from - place * beat) < reach);
      const begins = players.flatMap((isPlayer) => near.find(isPlayer)?.time ?? []);
      return begins.length > 1 ? 1000 * (Math.max(...begins) - Math.min(...begins)) : 0;
    }),
  );
  return spreads.some((spread) => spread > 0) ? Math.max(...spreads) : undefined;
}

const size = 8192;
const powers = powerSpectrum(size);
const [lowest, highest] = [300, 4000].map((hz) => Math.round((hz / hearingRate) * size));

const barsOfPhrase = 4;
const silence = 1e-8;

/**
 * By how much, in dB, the melody is stronger than all others together, where the ear is keenest, in the phrase in
 * which it leads least. Phrases without it don't count.
 */
export function melodyLead(melody: HeardSong, others: HeardSong): number | undefined {
  const sung = mixed(melody.sound);
  const played = mixed(others.sound);
  const leads: number[] = [];
  for (let first = 0; first < melody.bars.length; first += barsOfPhrase) {
    const phrase = melody.bars.slice(first, first + barsOfPhrase);
    const power = bandPower(sung, phrase);
    if (power > silence) leads.push(decibels(power) - decibels(bandPower(played, phrase)));
  }
  return leads.length > 0 ? Math.min(...leads) : undefined;
}

function bandPower(samples: Samples, phrase: readonly HeardBar[]): number {
  const from = (phrase[0]?.from ?? 0) * hearingRate;
  const to = (phrase.at(-1)?.to ?? 0) * hearingRate;
  const windows: number[] = [];
  for (let at = Math.round(from); at + size <= to; at += size) {
    const band = powers(samples, at).subarray(lowest, highest);
    windows.push(band.reduce((sum, power) => sum + power, 0));
  }
  return mean(windows);
}
