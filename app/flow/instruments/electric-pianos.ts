import { fall } from './note-curves';
import { normalizeLong, noteHz, render, tau, type Samples } from './signal-kit';

/** High notes die away faster. */
const hurry = (hz: number): number => Math.sqrt(Math.max(1, hz / 440));

export const electricPianos = {
  /** A struck tine before a pickup, with a slow tremolo. */
  ep(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const omega = (tau * hz) / sr;
    const piano = render(2.4, sr, (t, frame) => {
      const angle = omega * frame;
      const body = Math.sin(angle + (1.6 * fall(t, 2.5) + 0.25) * Math.sin(angle));
      const tine = Math.sin(angle + 1.2 * fall(t, 30) * Math.sin(14 * angle));
      const tremolo = 1 + 0.12 * Math.sin(tau * 4.6 * t);
      return (body * fall(t, 1.3 * hurry(hz)) + 0.35 * tine * fall(t, 9)) * tremolo;
    });
    return normalizeLong(piano, sr);
  },

  /** The glassy one: a round body and a short bright tine, which are not quite in tune. */
  dx(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const [low, high] = [(tau * hz * 0.9994) / sr, (tau * hz * 1.0006) / sr];
    // A tine above what the rate can hold would come down again as a false note.
    const ratio = Math.max(1, Math.min(14, Math.floor((0.4 * sr) / hz) - 2));
    const piano = render(2.6, sr, (t, frame) => {
      const body = Math.sin(low * frame + (1.1 * fall(t, 3) + 0.15) * Math.sin(low * frame));
      const tine = Math.sin(high * frame + 0.9 * fall(t, 14) * Math.sin(ratio * high * frame));
      return body * fall(t, 1.5 * hurry(hz)) + 0.5 * tine * fall(t, 5 * hurry(hz));
    });
    return normalizeLong(piano, sr);
  },
};
