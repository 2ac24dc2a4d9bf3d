import { noteHz, render, type Samples } from './signal-kit';
import { cycle } from './note-curves';

/** A chip counts its volumes and steps in frames. */
const framesPerSecond = 60;

const lengths = new Map([
  ['noise', 0.22],
  ['tri', 0.42],
]);

/** The voices of an old games console: "square", "tri", and noise for any other name. */
export function chipVoice(inst: string, midi: number, sampleRate: number, duty: number): Samples {
  const seconds = lengths.get(inst) ?? 0.55;
  const frames = seconds * framesPerSecond;
  const hz = noteHz(midi);
  const phase = cycle();
  const noise = shiftRegister(Math.min(sampleRate, 24 * hz) / sampleRate);
  const wave = (passed: number): number => {
    if (inst === 'square') {
      const volume = Math.max(3, 15 - Math.floor((passed * 12) / frames)) / 15;
      return ((phase(hz / sampleRate) < duty ? 1 : -1) - (2 * duty - 1)) * volume * 0.55;
    }
    if (inst === 'tri') {
      const step = Math.floor(phase(hz / sampleRate) * 32);
      return ((step < 16 ? 15 - step : step - 16) / 7.5 - 1) * 0.8;
    }
    const volume = Math.max(0, 15 - Math.floor((passed * 15) / (0.8 * frames))) / 15;
    return noise() * volume * 0.45;
  };
  const length = Math.floor(seconds * sampleRate);
  const [attack, release] = [Math.floor(0.0005 * sampleRate), Math.floor(0.006 * sampleRate)];
  return render(seconds, sampleRate, (_t, sample) => {
    const edges = Math.min(1, sample / attack, (length - sample) / release);
    return wave(Math.floor((sample * framesPerSecond) / sampleRate)) * edges;
  });
}

/** Bits that follow each other as if by chance, so many with each sample. */
function shiftRegister(clocks: number): () => number {
  let register = 1;
  let due = 0;
  return () => {
    for (due += clocks; due >= 1; due -= 1) {
      const bit = (register ^ (register >> 1)) & 1;
      register = (register >> 1) | (bit << 14);
    }
    return register & 1 ? 1 : -1;
  };
}
