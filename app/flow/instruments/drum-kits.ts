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
export function drumKitNote(kit: DrumKit, midi: number, sampleRate: number): Samples {
  if (kit === 'drum') return boardDrum(midi, sampleRate);
  const named = kitNotes.get(midi) ?? 'tom';
  if (kit === 'k808') return drumMachine(named, midi, sampleRate);
  const sound = named === 'cowbell' ? 'tom' : named;
  return kit === 'k80'
    ? eighties(sound, midi, sampleRate)
    : electronic(sound, midi, sampleRate, kit === 'khard');
}

function electronic(
  sound: Exclude<KitSound, 'cowbell'>,
  midi: number,
  sampleRate: number,
  isHard: boolean,
): Samples {
  const noise = lcgNoise(isHard ? 7331 : 7330);
  const phase = turning(sampleRate);
  switch (sound) {
    case 'hat':
    case 'open':
      return hat(sampleRate, sound === 'open', {
        seconds: [0.07, 0.42],
        decays: [75, 8],
        metal: (frames, isOpen) =>
          metallicNoise(sampleRate, frames, 1.7, 7000, isOpen ? 1802 : 1801),
      });
    case 'kick': {
      const body = isHard
        ? (time: number) =>
            Math.tanh(4.5 * Math.sin(phase(48 + 205 * fall(time, 11)))) * fall(time, 4.2)
        : (time: number) =>
            Math.tanh(2.2 * Math.sin(phase(50 + 230 * fall(time, 42)))) * fall(time, 9);
      const click = (time: number) =>
        0.5 * noise() * fall(time, 400) + 0.25 * sine(time, 3200) * fall(time, 260);
      const kick = render(isHard ? 0.62 : 0.42, sampleRate, (time) => body(time) + click(time));
      return normalizeShort(
        isHard ? biquadOnce(kick, sampleRate, 'pk', 1400, 1.2, 4) : kick,
        sampleRate,
      );
    }
    case 'snare': {
      const snare = render(
        0.42,
        sampleRate,
        (time) =>
          0.5 * sine(time, 195) * fall(time, 24) +
          0.25 * sine(time, 340) * fall(time, 30) +
          0.8 * noise() * fall(time, 11),
      );
      const thin = biquadOnce(snare, sampleRate, 'hp', 160, 0.7);
      return normalizeShort(biquadOnce(thin, sampleRate, 'pk', 5200, 1, 5), sampleRate);
    }
    case 'rim':
      return rim(0.08, sampleRate, 1800, 520, 80);
    case 'tom': {
      const hz = tomPitch(midi, [47, 52, 57]);
      const tom = (time: number) =>
        Math.tanh(1.5 * Math.sin(phase(hz * (1 + 0.4 * fall(time, 18))))) * fall(time, 7);
      return normalizeShort(render(0.4, sampleRate, tom), sampleRate);
    }
  }
}

function eighties(sound: Exclude<KitSound, 'cowbell'>, midi: number, sampleRate: number): Samples {
  const noise = lcgNoise(midi * 13 + 80);
  const phase = turning(sampleRate);
  switch (sound) {
    case 'hat':
    case 'open':
      return hat(sampleRate, sound === 'open', {
        seconds: [0.06, 0.45],
        decays: [55, 6],
        metal: (frames, isOpen) =>
          metallicNoise(sampleRate, frames, 1.45, 6800, isOpen ? 8002 : 8001),
      });
    case 'kick': {
      const kick = (time: number) =>
        Math.tanh(1.6 * Math.sin(phase(52 + 95 * fall(time, 35)))) * fall(time, 9) +
        0.35 * noise() * fall(time, 300);
      return normalizeShort(render(0.38, sampleRate, kick), sampleRate);
    }
    case 'snare': {
      const gate = (time: number) => Math.min(1, Math.max(0, (0.22 - time) / 0.02));
      const snare = render(
        0.3,
        sampleRate,
        (time) =>
          0.6 * sine(time, 190) * fall(time, 28) +
          noise() * (0.9 * fall(time, 30) + 0.32 * gate(time)),
      );
      const thin = biquadOnce(snare, sampleRate, 'hp', 150, 0.7);
      return normalizeShort(biquadOnce(thin, sampleRate, 'pk', 3200, 0.8, 4), sampleRate);
    }
    case 'rim':
      return rim(0.06, sampleRate, 1650, 470, 95);
    case 'tom': {
      const hz = tomPitch(midi, [43, 48, 53]);
      const tom = (time: number) =>
        Math.sin(phase(hz * (1 + 0.55 * fall(time, 9)))) * fall(time, 5) +
        0.1 * noise() * fall(time, 60);
      return normalizeShort(render(0.6, sampleRate, tom), sampleRate);
    }
  }
}

function drumMachine(sound: KitSound, midi: number, sampleRate: number): Samples {
  const noise = lcgNoise(4808);
  const phase = turning(sampleRate);
  switch (sound) {
    case 'hat':
    case 'open':
      return hat(sampleRate, sound === 'open', {
        seconds: [0.09, 0.5],
        decays: [60, 7.5],
        metal: (frames, isOpen) =>
          metallicNoiseOnePole(sampleRate, frames, 1.55, 6500, isOpen ? 809 : 808),
        level: normalizeLong,
      });
    case 'kick': {
      const kick = (time: number) =>
        Math.tanh(1.4 * Math.sin(phase(50 + 70 * fall(time, 28)))) * fall(time, 3.2) +
        0.12 * noise() * fall(time, 300);
      return normalizeLong(render(0.9, sampleRate, kick), sampleRate);
    }
    case 'snare': {
      const rattle = differences(noise);
      const snare = (time: number) =>
        0.55 * sine(time, 180) * fall(time, 20) +
        0.35 * sine(time, 330) * fall(time, 26) +
        0.55 * rattle() * fall(time, 15);
      return normalizeLong(render(0.28, sampleRate, snare), sampleRate);
    }
    case 'rim':
      return rim(0.07, sampleRate, 1700, 480, 90, normalizeLong);
    case 'cowbell': {
      const square = (time: number, hz: number) => ((time * hz) % 1 < 0.5 ? 1 : -1);
      const bell = render(
        0.4,
        sampleRate,
        (time) =>
          (square(time, 540) + square(time, 800)) *
          0.5 *
          (0.65 * fall(time, 32) + 0.35 * fall(time, 7)),
      );
      peakEq(bell, sampleRate, 2600, 6, 1.2);
      peakEq(bell, sampleRate, 300, -8, 0.7);
      return normalizeLong(bell, sampleRate);
    }
    case 'tom': {
      const hz = tomPitch(midi, [45, 50, 55]);
      const tom = (time: number) =>
        Math.sin(phase(hz * (1 + 0.25 * fall(time, 20)))) * fall(time, 8);
      return normalizeLong(render(0.45, sampleRate, tom), sampleRate);
    }
  }
}

/** The drums of the board: the higher the node, the smaller the drum. */
function boardDrum(midi: number, sampleRate: number): Samples {
  const noise = lcgNoise(4242);
  const phase = turning(sampleRate);
  const drums = [
    () =>
      render(0.5, sampleRate, (time) => {
        const at = phase(48 + 112 * fall(time, 32));
        const click = 0.7 * noise() + 0.6 * sine(time, 1900);
        return (
          0.8 * Math.tanh(5 * Math.sin(at)) * fall(time, 9) +
          0.6 * Math.sin(2 * at) * fall(time, 22) +
          0.6 * sine(time, 210) * fall(time, 28) +
          0.3 * click * fall(time, 170)
        );
      }),
    () => {
      const hz = noteHz(midi);
      return render(
        0.45,
        sampleRate,
        (time) =>
          Math.sin(phase(hz * (1 + 0.6 * fall(time, 30)))) * fall(time, 7) +
          0.08 * noise() * fall(time, 40),
      );
    },
    () => {
      const rattle = differences(noise);
      return render(
        0.3,
        sampleRate,
        (time) => 0.6 * rattle() * fall(time, 18) + 0.5 * Math.sin(phase(190)) * fall(time, 25),
      );
    },
    () => {
      const hiss = differences(differences(noise));
      return render(0.12, sampleRate, (time) => hiss() * fall(time, 45));
    },
  ] as const;
  return normalizeLong(drums[drumBand(midi)](), sampleRate);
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

function hat(sampleRate: number, isOpen: boolean, sound: HatSound): Samples {
  const { seconds, decays, metal, level = normalizeShort } = sound;
  const kind = isOpen ? 1 : 0;
  const body = metal(Math.floor(seconds[kind] * sampleRate), isOpen);
  return level(
    body.map((value, frame) => value * fall(frame / sampleRate, decays[kind])),
    sampleRate,
  );
}

const rim = (
  seconds: number,
  sampleRate: number,
  high: number,
  low: number,
  decay: number,
  level = normalizeShort,
): Samples =>
  level(
    render(
      seconds,
      sampleRate,
      (time) => (sine(time, high) + 0.6 * sine(time, low)) * fall(time, decay),
    ),
    sampleRate,
  );
