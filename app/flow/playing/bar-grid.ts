import { clamp } from '~/base/numbers';

import { modulo } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import { labStore } from '../song/device-choices';
import { styleById, type Lilt } from '../tables/music-styles';
import { songMeters, type SongMeter } from '../tables/song-meters';
import type { Band } from './band';

/** Bars of a phrase. */
export const barsOfPhrase = 4;

export const meterOf = (band: Band): SongMeter => songMeters[band.song.get().meter];

/** The tempo that sounds now, with what a ritardando takes off. */
export const bpmNow = (band: Band): number => band.song.get().bpm * band.tempoFactor;

/** Sixteenths of a bar. */
export const barSteps = (band: Band): number => meterOf(band).quarters * 4;

export const sixteenth = (band: Band): number => 15 / bpmNow(band);

export const stepLength = (band: Band, div: number): number => 240 / bpmNow(band) / div;

export const barLength = (band: Band): number => (60 / bpmNow(band)) * meterOf(band).quarters;

/** The first point at or after the time on a grid of such steps. */
export const onGrid = (band: Band, time: number, step: number): number =>
  band.gridStart + Math.ceil((time - band.gridStart) / step - 1e-6) * step;

/** The bar at a time, and how much of it is over. What lies within 2 ms of a bar line is on it. */
export function barAt(
  band: Band,
  time: number,
): { readonly bar: number; readonly fraction: number } {
  const length = barLength(band);
  const bars = (time - band.gridStart) / length;
  const nearest = Math.round(bars);
  if (Math.abs(bars - nearest) * length < 0.002) return { bar: nearest, fraction: 0 };
  return { bar: Math.floor(bars), fraction: bars - Math.floor(bars) };
}

/** The place in the phrase, from 0 to 1, and whether this is its last bar. */
export function phraseAt(band: Band, time: number) {
  const { bar, fraction } = barAt(band, time);
  const place = modulo(bar, barsOfPhrase);
  return { share: (place + fraction) / barsOfPhrase, isLast: place === barsOfPhrase - 1, fraction };
}

export const isPhraseStart = (band: Band, time: number): boolean =>
  phraseAt(band, time).share === 0;

/** The sixteenth of the bar at a time on the grid. */
export const stepInBar = (band: Band, time: number): number =>
  modulo(Math.round((time - band.gridStart) / sixteenth(band)), barSteps(band));

/**
 * Moves what is still to come, and the grid with it. The bars that began by `from` stay: `move` must leave that
 * moment where it is.
 */
export function moveClocks(
  band: Band,
  move: (time: number) => number,
  from = Number.NEGATIVE_INFINITY,
): void {
  const moveLater = (time: number) => (time > from ? move(time) : time);
  band.gridStart = move(band.gridStart);
  for (const clock of [band.breath, band.harmony, band.micro, band.skip, ...band.nodes.values()]) {
    clock.next = move(clock.next);
  }
  band.answers = band.answers.map((answer) => ({ ...answer, time: move(answer.time) }));
  band.harmony.chords = band.harmony.chords.map((entry) => ({
    ...entry,
    time: moveLater(entry.time),
    middle: moveLater(entry.middle),
  }));
}

/** After a change of tempo: everything later than `from` comes sooner or later by as much. */
export function remapTempo(band: Band, bpmBefore: number, from: number): void {
  const ratio = bpmBefore / bpmNow(band);
  if (ratio !== 1) moveClocks(band, (time) => from + (time - from) * ratio, from);
}

const markedTempo = { rit: 0.82, accel: 1.14, '': 1 } as const;

/** Slows or pushes the last bar of a phrase, from its bar line on. */
export function shapeTempo(band: Band, barLine: number): void {
  const { tempoMark } = band.song.get();
  const isShaped = labStore.get().expr && phraseAt(band, barLine).isLast;
  const factor = isShaped ? markedTempo[tempoMark] : 1;
  if (factor === band.tempoFactor) return;
  const before = bpmNow(band);
  band.tempoFactor = factor;
  remapTempo(band, before, barLine);
}

/** How strongly the meter stresses a moment. */
export function accent(band: Band, time: number): number {
  const { quarters, beats, strong } = meterOf(band);
  const places = quarters * 8;
  const place = barAt(band, time).fraction * places;
  const nearest = Math.round(place);
  if (Math.abs(place - nearest) > 0.05) return 0.7;
  const at = nearest % places;
  if (at === 0) return 1.2;
  if (strong.includes(at)) return 1.08;
  if (beats.includes(at)) return 1;
  if (at % 4 === 0) return 0.84;
  return at % 2 === 0 ? 0.72 : 0.62;
}

/** When a note on the grid really sounds: the style's lilt, the song's swing, and a hand that isn't a machine. */
export function swungTime(band: Band, gridTime: number): number {
  const { char, swing, swingGrid, bpm } = band.song.get();
  const unit = sixteenth(band);
  const lilt = char ? styleById(char.style)?.lilt : undefined;
  const time = lilt ? gridTime + liltAt(band, gridTime, lilt) : gridTime;
  if (swing <= 0) return time;
  const pair = swingGrid === 8 ? 4 : 2;
  const half = pair / 2;
  const amount =
    swingGrid === 8
      ? clamp((290 - bpm) / 150, 0.4, 1.1) * swing
      : clamp((210 - bpm) / 120, 0.3, 1.15) * swing;
  const middle = half * (1 + amount / 3);
  const place = placeIn((time - band.gridStart) / unit, pair);
  const swung =
    place <= half ? (place * middle) / half : middle + ((place - half) * (pair - middle)) / half;
  return time + (swung - place) * unit + (band.world.random() - 0.5) * 0.006;
}

function liltAt(band: Band, time: number, { grid, at }: Lilt): number {
  const unit = sixteenth(band) * (grid === 8 ? 2 : 1);
  const place = placeIn((time - band.gridStart) / unit, 4);
  const index = Math.min(3, Math.floor(place + 1e-6));
  const from = memberAt(at, index);
  return (from + ((at[index + 1] ?? 0) - from) * (place - index)) * unit;
}

/** The place in a group of units. Sums of steps that fall just short of a group's start are on it. */
const placeIn = (units: number, size: number): number =>
  Math.max(0, modulo(units + 1e-6, size) - 1e-6);
