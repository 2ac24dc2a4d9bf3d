import { fall } from './note-curves';
import { normalizeLong, noteHz, render, tau, type Samples } from './signal-kit';

/** High notes die away faster. */
const hurry = (hz: number): number => Math.sqrt(Math.max(1, hz / 440));

export const electricPianos = {
  /** A struck tine before a pickup, with a slow tremolo. */
  ep(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const omega = (tau * hz) / sampleRate;
    const piano = render(2.4, sampleRate, (time, frame) => {
      const angle = omega * frame;
      const body = Math.sin(angle + (1.6 * fall(time, 2.5) + 0.25) * Math.sin(angle));
      const tine = Math.sin(angle + 1.2 * fall(time, 30) * Math.sin(14 * angle));
      const tremolo = 1 + 0.12 * Math.sin(tau * 4.6 * time);
      return (body * fall(time, 1.3 * hurry(hz)) + 0.35 * tine * fall(time, 9)) * tremolo;
    });
    return normalizeLong(piano, sampleRate);
  },

  /** The glassy one: a round body and a short bright tine, which are not quite in tune. */
  dx(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const [low, high] = [(tau * hz * 0.9994) / sampleRate, (tau * hz * 1.0006) / sampleRate];
    // A tine above what the rate can hold would come down again as a false note.
    const ratio = Math.max(1, Math.min(14, Math.floor((0.4 * sampleRate) / hz) - 2));
    const piano = render(2.6, sampleRate, (time, frame) => {
      const body = Math.sin(low * frame + (1.1 * fall(time, 3) + 0.15) * Math.sin(low * frame));
      const tine = Math.sin(high * frame + 0.9 * fall(time, 14) * Math.sin(ratio * high * frame));
      return body * fall(time, 1.5 * hurry(hz)) + 0.5 * tine * fall(time, 5 * hurry(hz));
    });
    return normalizeLong(piano, sampleRate);
  },
};
