import type { Waveform } from './packs';

/**
 * One sample of a waveform at a phase in radians. `step` is the part of a period that lies between two
 * samples; the square wave needs it to keep its edges free of false tones.
 */
export function oscillate(phase: number, waveform: Waveform, step: number): number {
  if (waveform === 'sine') return Math.sin(phase);
  const turns = phase / (2 * Math.PI);
  if (waveform === 'triangle') return 2 * Math.abs(2 * (turns - Math.floor(turns + 0.5))) - 1;
  const at = turns - Math.floor(turns);
  return (at < 0.5 ? 1 : -1) + edge(at, step) - edge((at + 0.5) % 1, step);
}

/** Rounds off a jump at the beginning of the period, over the two samples around it. */
function edge(at: number, step: number): number {
  if (step <= 0 || step >= 0.5) return 0;
  if (at < step) return 2 * (at / step) - (at / step) ** 2 - 1;
  if (at > 1 - step) return ((at - 1) / step + 1) ** 2;
  return 0;
}
