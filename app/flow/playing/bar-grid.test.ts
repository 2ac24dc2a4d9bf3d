import { afterEach, expect, test } from 'vitest';

import { labStore } from '../song/device-choices';
import type { SongState } from '../song/song-records';
import {
  accent,
  barAt,
  isPhraseStart,
  onGrid,
  remapTempo,
  shapeTempo,
  swungTime,
} from './bar-grid';
import { playOf, type Band } from './band';
import { testBand } from './test-band';

const usualLab = labStore.get();
afterEach(() => labStore.set(usualLab));

function bandOf(song: Partial<SongState>): Band {
  const { band } = testBand(song);
  band.gridStart = 10;
  return band;
}

test('times fall on bars, beats and phrases', () => {
  const band = bandOf({ bpm: 120 });
  expect(barAt(band, 12.0001)).toEqual({ bar: 1, fraction: 0 });
  expect(barAt(band, 13)).toEqual({ bar: 1, fraction: 0.5 });
  expect([2, 10, 12, 18].map((time) => isPhraseStart(band, time))).toEqual([
    true,
    true,
    false,
    true,
  ]);
  expect(onGrid(band, 10.5 + 1e-8, 0.25)).toBeCloseTo(10.5, 9);
  expect(onGrid(band, 10.51, 0.25)).toBeCloseTo(10.75, 9);
  const stresses = [0, 1, 0.5, 0.25, 0.125, 1 / 16, 1 / 3].map((past) => accent(band, 10 + past));
  expect(stresses).toEqual([1.2, 1.08, 1, 0.84, 0.72, 0.62, 0.7]);
  expect(barAt(bandOf({ bpm: 120, meter: '7/8' }), 11.75)).toEqual({ bar: 1, fraction: 0 });
});

test('swing moves the off-beat, less at a high tempo', () => {
  const offBeat = (bpm: number) => {
    const band = bandOf({ bpm, swing: 1, swingGrid: 8 });
    return swungTime(band, 10 + 30 / bpm) - 10;
  };
  // In sixteenths; no hand is more exact than 3 ms.
  expect(Math.abs(offBeat(80) - 2 * (1 + 1.1 / 3) * (15 / 80))).toBeLessThan(0.003);
  expect(Math.abs(offBeat(290) - 2 * (1 + 0.4 / 3) * (15 / 290))).toBeLessThan(0.003);
});

test('what is to come keeps its place in the bar when the tempo changes', () => {
  const band = bandOf({ bpm: 60 });
  playOf(band, 1).next = 13;
  band.song.set((song) => ({ ...song, bpm: 120 }));
  remapTempo(band, 60, 12);
  expect(playOf(band, 1).next).toBe(12.5);
  expect(barAt(band, 12).fraction).toBe(0.5);
});

test('a ritardando begins and ends on bar lines, however early they are planned', () => {
  const band = bandOf({ bpm: 120, tempoMark: 'rit' });
  labStore.set({ ...usualLab, expr: true });
  playOf(band, 1).next = 16.5;
  shapeTempo(band, 16);
  expect(playOf(band, 1).next).toBeCloseTo(16 + 0.5 / 0.82, 9);
  const end = 16 + 2 / 0.82;
  expect(isPhraseStart(band, end)).toBe(true);
  shapeTempo(band, end);
  expect(barAt(band, end + 2)).toEqual({ bar: 5, fraction: 0 });
});
