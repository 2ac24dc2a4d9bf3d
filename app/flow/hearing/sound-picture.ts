import type { Samples } from '../instruments/signal-kit';
import { decibels, hearingRate, mixed, type HeardSound } from './sound-measures';
import { powerSpectrum, type PowerSpectrum } from './spectrum';

export interface PictureRow {
  readonly title: string;
  readonly sound: HeardSound;
  /** Lines across the picture, in seconds: bars, or where notes are due. */
  readonly lines: readonly number[];
}

const width = 1600;
const margin = 44;
const spectrumHeight = 240;
const curveHeight = 50;
const headHeight = 18;
const rowHeight = headHeight + spectrumHeight + curveHeight;

const lowest = 40;
const highest = 16_000;
const named = [100, 1000, 10_000];

/** From the bottom, 0, to the top, 1. */
const heightOf = (hz: number): number => Math.log(hz / lowest) / Math.log(highest / lowest);
const hzAt = (height: number): number => lowest * (highest / lowest) ** height;

/**
 * Draws sounds below one another: what sounds at each pitch, darker for louder, and under it how loud it is.
 * Attacks show as upright edges.
 */
export function drawSound(rows: readonly PictureRow[]): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, rowHeight * rows.length);
  const g = canvas.getContext('2d');
  if (!g) throw new Error('There is no canvas to draw on.');
  g.fillStyle = 'white';
  g.fillRect(0, 0, canvas.width, canvas.height);
  g.font = '12px sans-serif';
  for (const [place, row] of rows.entries()) drawRow(g, row, place * rowHeight);
  return canvas.convertToBlob();
}

function drawRow(g: OffscreenCanvasRenderingContext2D, row: PictureRow, top: number): void {
  const { title, sound, lines } = row;
  const mono = mixed(sound);
  const seconds = mono.length / hearingRate;
  const across = width - margin;
  const base = top + headHeight + spectrumHeight;
  g.putImageData(spectrogram(mono, across), margin, top + headHeight);

  g.fillStyle = 'black';
  g.fillText(title, margin, top + 13);
  for (const hz of named) {
    g.fillText(hz < 1000 ? `${hz}` : `${hz / 1000}k`, 8, base - heightOf(hz) * spectrumHeight + 4);
  }
  g.fillStyle = 'rgb(0 90 200 / 45%)';
  for (const line of lines) {
    g.fillRect(margin + (line / seconds) * across, top + headHeight, 1, rowHeight - headHeight);
  }
  drawLoudness(g, mono, across, base);
}

/** What lies below needs long stretches to be told apart, what lies above short ones to stay sharp in time. */
const stretches = [
  { upTo: 300, size: 8192 },
  { upTo: 1200, size: 4096 },
  { upTo: highest, size: 1024 },
];

function spectrogram(samples: Samples, across: number): ImageData {
  const image = new ImageData(across, spectrumHeight);
  const spectra = stretches.map(({ upTo, size }) => ({ upTo, size, powers: powerSpectrum(size) }));
  for (let x = 0; x < across; x += 1) {
    const at = Math.round(((x + 0.5) / across) * samples.length);
    const heard = spectra.map((part) => ({ ...part, spectrum: around(part, samples, at) }));
    for (let y = 0; y < spectrumHeight; y += 1) {
      const hz = hzAt(1 - (y + 0.5) / spectrumHeight);
      const part = heard.find(({ upTo }) => hz <= upTo) ?? heard.at(-1);
      if (!part) continue;
      const power = part.spectrum[Math.round((hz / hearingRate) * part.size)] ?? 0;
      const darkness = Math.min(1, Math.max(0, (decibels(power) + 95) / 75));
      image.data.set([...inkOf(darkness), 255], 4 * (y * across + x));
    }
  }
  return image;
}

const around = (
  { size, powers }: { readonly size: number; readonly powers: PowerSpectrum },
  samples: Samples,
  at: number,
): Float64Array => powers(samples, at - size / 2);

/** White, then warm, then black. */
const inkOf = (darkness: number): [number, number, number] => [
  255 * Math.min(1, 2.4 * (1 - darkness)),
  255 * (1 - darkness) ** 0.8,
  255 * (1 - darkness) ** 2,
];

/** The mean of 50 ms around each moment, from -60 dB to 0. */
function drawLoudness(
  g: OffscreenCanvasRenderingContext2D,
  samples: Samples,
  across: number,
  top: number,
): void {
  const half = Math.round(0.025 * hearingRate);
  g.fillStyle = 'rgb(60 60 60)';
  for (let x = 0; x < across; x += 1) {
    const at = Math.round((x / across) * samples.length);
    const part = samples.subarray(Math.max(0, at - half), at + half);
    const power = part.reduce((sum, value) => sum + value * value, 0) / part.length;
    const height = Math.max(0, (decibels(power) + 60) / 60) * (curveHeight - 4);
    g.fillRect(margin + x, top + curveHeight - height, 1, height);
  }
}
