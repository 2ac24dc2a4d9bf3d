import { drumBand, type DrumKit } from '../tables/drum-names';
import { fall, sine, turning } from './note-curves';
import {
  biquadOnce,
  lcgNoise,
  metallicNoise,
  metallicNoiseOnePole,
  normalizeLong,
  normalizeShort,
  noteHz,
  peakEq,
  render,
  type Samples,
} from './signal-kit';

type KitSound = 'kick' | 'snare' | 'rim' | 'hat' | 'open' | 'cowbell' | 'tom';

/** The notes by which drum lines name a kit's sounds. All others are toms. */
const kitNotes = new Map<number, KitSound>([
  [40, 'kick'],
  [68, 'snare'],
  [66, 'rim'],
  [80, 'hat'],
  [82, 'open'],
  [63, 'cowbell'],
]);

/** The pitch of the toms 52, 56 and 58, and of any other. */
type Toms = readonly [low: number, middle: number, high: number];

const tomPitch = (midi: number, [low, middle, high]: Toms): number =>
  noteHz(midi === 52 ? low : midi === 58 ? high : middle);

/** One sound of a drum kit, the same for the same note. */
export function drumKitNote(kit: DrumKit, midi: number, sr: number): Samples {
  if (kit === 'drum') return boardDrum(midi, sr);
  const named = kitNotes.get(midi) ?? 'tom';
  if (kit === 'k808') return drumMachine(named, midi, sr);
  const sound = named === 'cowbell' ? 'tom' : named;
  return kit === 'k80' ? eighties(sound, midi, sr) : electronic(sound, midi, sr, kit === 'khard');
}

function electronic(
  sound: Exclude<KitSound, 'cowbell'>,
  midi: number,
  sr: number,
  isHard: boolean,
): Samples {
  const noise = lcgNoise(isHard ? 7331 : 7330);
  const phase = turning(sr);
  switch (sound) {
    case 'hat':
    case 'open':
      return hat(sr, sound === 'open', {
        seconds: [0.07, 0.42],
        decays: [75, 8],
        metal: (frames, isOpen) => metallicNoise(sr, frames, 1.7, 7000, isOpen ? 1802 : 1801),
      });
    case 'kick': {
      const body = isHard
        ? (t: number) => Math.tanh(4.5 * Math.sin(phase(48 + 205 * fall(t, 11)))) * fall(t, 4.2)
        : (t: number) => Math.tanh(2.2 * Math.sin(phase(50 + 230 * fall(t, 42)))) * fall(t, 9);
      const click = (t: number) =>
        0.5 * noise() * fall(t, 400) + 0.25 * sine(t, 3200) * fall(t, 260);
      const kick = render(isHard ? 0.62 : 0.42, sr, (t) => body(t) + click(t));
      return normalizeShort(isHard ? biquadOnce(kick, sr, 'pk', 1400, 1.2, 4) : kick, sr);
    }
    case 'snare': {
      const snare = render(
        0.42,
        sr,
        (t) =>
          0.5 * sine(t, 195) * fall(t, 24) +
          0.25 * sine(t, 340) * fall(t, 30) +
          0.8 * noise() * fall(t, 11),
      );
      const thin = biquadOnce(snare, sr, 'hp', 160, 0.7);
      return normalizeShort(biquadOnce(thin, sr, 'pk', 5200, 1, 5), sr);
    }
    case 'rim':
      return rim(0.08, sr, 1800, 520, 80);
    case 'tom': {
      const hz = tomPitch(midi, [47, 52, 57]);
      const tom = (t: number) =>
        Math.tanh(1.5 * Math.sin(phase(hz * (1 + 0.4 * fall(t, 18))))) * fall(t, 7);
      return normalizeShort(render(0.4, sr, tom), sr);
    }
  }
}

function eighties(sound: Exclude<KitSound, 'cowbell'>, midi: number, sr: number): Samples {
  const noise = lcgNoise(midi * 13 + 80);
  const phase = turning(sr);
  switch (sound) {
    case 'hat':
    case 'open':
      return hat(sr, sound === 'open', {
        seconds: [0.06, 0.45],
        decays: [55, 6],
        metal: (frames, isOpen) => metallicNoise(sr, frames, 1.45, 6800, isOpen ? 8002 : 8001),
      });
    case 'kick': {
      const kick = (t: number) =>
        Math.tanh(1.6 * Math.sin(phase(52 + 95 * fall(t, 35)))) * fall(t, 9) +
        0.35 * noise() * fall(t, 300);
      return normalizeShort(render(0.38, sr, kick), sr);
    }
    case 'snare': {
      const gate = (t: number) => Math.min(1, Math.max(0, (0.22 - t) / 0.02));
      const snare = render(
        0.3,
        sr,
        (t) => 0.6 * sine(t, 190) * fall(t, 28) + noise() * (0.9 * fall(t, 30) + 0.32 * gate(t)),
      );
      const thin = biquadOnce(snare, sr, 'hp', 150, 0.7);
      return normalizeShort(biquadOnce(thin, sr, 'pk', 3200, 0.8, 4), sr);
    }
    case 'rim':
      return rim(0.06, sr, 1650, 470, 95);
    case 'tom': {
      const hz = tomPitch(midi, [43, 48, 53]);
      const tom = (t: number) =>
        Math.sin(phase(hz * (1 + 0.55 * fall(t, 9)))) * fall(t, 5) + 0.1 * noise() * fall(t, 60);
      return normalizeShort(render(0.6, sr, tom), sr);
    }
  }
}

function drumMachine(sound: KitSound, midi: number, sr: number): Samples {
  const noise = lcgNoise(4808);
  const phase = turning(sr);
  switch (sound) {
    case 'hat':
    case 'open':
      return hat(sr, sound === 'open', {
        seconds: [0.09, 0.5],
        decays: [60, 7.5],
        metal: (frames, isOpen) => metallicNoiseOnePole(sr, frames, 1.55, 6500, isOpen ? 809 : 808),
        level: normalizeLong,
      });
    case 'kick': {
      const kick = (t: number) =>
        Math.tanh(1.4 * Math.sin(phase(50 + 70 * fall(t, 28)))) * fall(t, 3.2) +
        0.12 * noise() * fall(t, 300);
      return normalizeLong(render(0.9, sr, kick), sr);
    }
    case 'snare': {
      const rattle = differences(noise);
      const snare = (t: number) =>
        0.55 * sine(t, 180) * fall(t, 20) +
        0.35 * sine(t, 330) * fall(t, 26) +
        0.55 * rattle() * fall(t, 15);
      return normalizeLong(render(0.28, sr, snare), sr);
    }
    case 'rim':
      return rim(0.07, sr, 1700, 480, 90, normalizeLong);
    case 'cowbell': {
      const square = (t: number, hz: number) => ((t * hz) % 1 < 0.5 ? 1 : -1);
      const bell = render(
        0.4,
        sr,
        (t) => (square(t, 540) + square(t, 800)) * 0.5 * (0.65 * fall(t, 32) + 0.35 * fall(t, 7)),
      );
      peakEq(bell, sr, 2600, 6, 1.2);
      peakEq(bell, sr, 300, -8, 0.7);
      return normalizeLong(bell, sr);
    }
    case 'tom': {
      const hz = tomPitch(midi, [45, 50, 55]);
      const tom = (t: number) => Math.sin(phase(hz * (1 + 0.25 * fall(t, 20)))) * fall(t, 8);
      return normalizeLong(render(0.45, sr, tom), sr);
    }
  }
}

/** The drums of the board: the higher the node, the smaller the drum. */
function boardDrum(midi: number, sr: number): Samples {
  const noise = lcgNoise(4242);
  const phase = turning(sr);
  const drums = [
    () =>
      render(0.5, sr, (t) => {
        const at = phase(48 + 112 * fall(t, 32));
        const click = 0.7 * noise() + 0.6 * sine(t, 1900);
        return (
          0.8 * Math.tanh(5 * Math.sin(at)) * fall(t, 9) +
          0.6 * Math.sin(2 * at) * fall(t, 22) +
          0.6 * sine(t, 210) * fall(t, 28) +
          0.3 * click * fall(t, 170)
        );
      }),
    () => {
      const hz = noteHz(midi);
      return render(
        0.45,
        sr,
        (t) =>
          Math.sin(phase(hz * (1 + 0.6 * fall(t, 30)))) * fall(t, 7) + 0.08 * noise() * fall(t, 40),
      );
    },
    () => {
      const rattle = differences(noise);
      return render(
        0.3,
        sr,
        (t) => 0.6 * rattle() * fall(t, 18) + 0.5 * Math.sin(phase(190)) * fall(t, 25),
      );
    },
    () => {
      const hiss = differences(differences(noise));
      return render(0.12, sr, (t) => hiss() * fall(t, 45));
    },
  ] as const;
  return normalizeLong(drums[drumBand(midi)](), sr);
}

/** Each draw less the one before it: noise without its low part. */
function differences(noise: () => number): () => number {
  let before = 0;
  return () => {
    const now = noise();
    const difference = now - before;
    before = now;
    return difference;
  };
}

interface HatSound {
  /** Closed and open. */
  readonly seconds: readonly [number, number];
  readonly decays: readonly [number, number];
  readonly metal: (frames: number, isOpen: boolean) => Samples;
  readonly level?: typeof normalizeShort;
}

function hat(sr: number, isOpen: boolean, sound: HatSound): Samples {
  const { seconds, decays, metal, level = normalizeShort } = sound;
  const kind = isOpen ? 1 : 0;
  const body = metal(Math.floor(seconds[kind] * sr), isOpen);
  return level(
    body.map((value, frame) => value * fall(frame / sr, decays[kind])),
    sr,
  );
}

const rim = (
  seconds: number,
  sr: number,
  high: number,
  low: number,
  decay: number,
  level = normalizeShort,
): Samples =>
  level(
    render(seconds, sr, (t) => (sine(t, high) + 0.6 * sine(t, low)) * fall(t, decay)),
    sr,
  );
