import { clamp } from '~/base/numbers';
import { moodFromFeeling, type Feeling } from '~/guild/heart/feeling';
import type { Mood } from '~/guild/heart/moods';
import { vowels, type ServantSpeech, type VowelWeights } from '~/guild/voice/speech-record';

import type { BeatCapture } from './beat-capture';
import { GrooveClock } from './beat-tracker';
import type { CharacterFrame, Figure } from './figure';
import {
  beatArms,
  beatPose,
  mix,
  mixArms,
  mixBodies,
  moodArmPose,
  moodHeadPose,
  restingArms,
  restingBody,
  sumArms,
  sumBodies,
  type FigureMood,
} from './mood-poses';
import type { Point } from './placement';
import { eased, fakeVowel, firstGlance, nextGlance, talkArms, TalkMotion } from './talk-motion';

/** What a figure lives by. The window changes it, each frame reads it. Times are those of `Date.now`. */
export interface FigureLife {
  speech: ServantSpeech | null;
  /** What it says is being shown. */
  isShown: boolean;
  mood: Mood;
  strength: number;
  moodAt: number;
  /** The voice's mouth, as it was told last. */
  level: number;
  vowels: VowelWeights;
  feeling: Feeling;
  /** Where the pointer is, from -1 to 1 to the right and up, and when it was last near. */
  gaze: Point;
  nearAt: number;
  pokedAt: number;
  capture: BeatCapture | null;
}

interface Pulse {
  readonly level: number;
  readonly bpm: number;
  readonly clarity: number;
}

const closedMouth: VowelWeights = { aa: 1, ih: 0, ou: 0, ee: 0, oh: 0 };

export const newLife = (feeling: Feeling): FigureLife => ({
  speech: null,
  isShown: false,
  mood: 'neutral',
  strength: 0,
  moodAt: 0,
  level: 0,
  vowels: closedMouth,
  feeling,
  gaze: { x: 0, y: 0 },
  nearAt: 0,
  pokedAt: 0,
  capture: null,
});

const pokeTime = 450;
const pulseEvery = 2;

/** Makes one movement of all that moves a figure. */
export class FigureMotion {
  #t = 0;
  #eyes: Point = { x: 0, y: 0 };
  #head: Point = { x: 0, y: 0 };
  #glance = firstGlance();
  #mouth = 0;
  #vowels = closedMouth;
  #headPose = restingBody;
  #armPose = restingArms;
  #energy = 0;
  #presence = 0;
  readonly #talk = new TalkMotion();
  readonly #groove = new GrooveClock();
  #isGrooving = false;
  #amount = 0;
  #pulseAt = -Infinity;
  readonly #tellPulse: (pulse: Pulse) => void;

  /** `tellPulse` hears of a clear beat now and then. */
  constructor(tellPulse: (pulse: Pulse) => void = () => undefined) {
    this.#tellPulse = tellPulse;
  }

  step(life: FigureLife, dt: number, now = Date.now()): CharacterFrame {
    this.#t += dt;
    const t = this.#t;
    const thinking = life.isShown && life.speech?.thinking === true;
    const speaking = life.speech?.speaking === true;
    const isPoked = now - life.pokedAt < pokeTime;
    const bodyMood: FigureMood = thinking ? 'thinking' : life.mood;

    this.#look(life, dt, now, { thinking, speaking });
    const mouth = this.#speak(life, dt, speaking);
    this.#headPose = mixBodies(
      this.#headPose,
      moodHeadPose(isPoked ? 'surprised' : bodyMood, t),
      eased(isPoked ? 9 : 3, dt),
    );
    this.#armPose = mixArms(this.#armPose, moodArmPose(bodyMood, t), eased(2.5, dt));
    this.#energy = mix(this.#energy, speaking ? mouth : 0, eased(2, dt));
    this.#presence = mix(this.#presence, speaking ? 1 : 0, eased(2, dt));
    const { bounce, swing } = this.#hearMusic(life, dt, thinking || isPoked || speaking);

    const face = faceOf(life, now);
    return {
      t,
      mouth,
      vowels: this.#vowels,
      lookX: this.#head.x,
      lookY: this.#head.y,
      eyeX: this.#eyes.x,
      eyeY: this.#eyes.y,
      mood: face.mood,
      moodWeight: face.weight,
      strength: life.mood === 'neutral' ? face.weight : life.strength,
      lineAt: life.speech?.at ?? 0,
      body: sumBodies(
        this.#headPose,
        this.#talk.step(mouth, t, dt, speaking),
        beatPose(bounce, swing, this.#amount),
      ),
      arms: sumArms(
        this.#armPose,
        talkArms(this.#energy, t, this.#presence),
        beatArms(bounce, swing, this.#amount),
      ),
      bounce,
      swing,
      amount: this.#amount,
    };
  }

  #look(
    { gaze, nearAt }: FigureLife,
    dt: number,
    now: number,
    { thinking, speaking }: { readonly thinking: boolean; readonly speaking: boolean },
  ): void {
    const alone = (now - nearAt) / 1_000;
    let target: Point = { x: 0.35, y: 0.45 };
    if (!thinking && alone < 2.5) target = gaze;
    else if (!thinking) {
      this.#glance = nextGlance(this.#glance, this.#t, speaking ? 0 : alone);
      target = this.#glance;
    }
    const towards = (from: Point, to: Point, share: number): Point => ({
      x: mix(from.x, to.x, share),
      y: mix(from.y, to.y, share),
    });
    const wanted = { x: clamp(target.x, -1, 1), y: clamp(target.y, -1, 1) };
    this.#eyes = towards(this.#eyes, wanted, eased(16, dt));
    this.#head = towards(this.#head, this.#eyes, eased(2.5, dt));
  }

  /** How far the mouth is open. */
  #speak({ speech, level, vowels: heard }: FigureLife, dt: number, speaking: boolean): number {
    const t = this.#t;
    const isLevel = speech?.lipsync === 'level';
    const guessed = Math.max(0, 0.5 * Math.sin(11 * t) + 0.3 * Math.sin(17.3 * t)) * 0.9;
    const target = !speaking ? 0 : isLevel ? level : guessed;
    this.#mouth = mix(this.#mouth, target, target > this.#mouth ? 0.6 : 0.3);

    const guess = speaking && !isLevel ? fakeVowel(t) : null;
    const share = eased(20, dt);
    const next = { ...this.#vowels };
    for (const vowel of vowels) {
      const weight = guess === null ? heard[vowel] : vowel === guess ? 1 : 0;
      next[vowel] = mix(next[vowel], weight, share);
    }
    this.#vowels = next;
    return Math.min(1, 1.1 * this.#mouth);
  }

  #hearMusic({ capture }: FigureLife, dt: number, isBusy: boolean) {
    const rhythm = capture?.rhythm;
    this.#isGrooving =
      rhythm !== undefined &&
      rhythm.level > 0.1 &&
      rhythm.confidence > (this.#isGrooving ? 0.25 : 0.4);
    if (rhythm && this.#isGrooving && this.#t - this.#pulseAt >= pulseEvery) {
      this.#pulseAt = this.#t;
      const { level, period, confidence: clarity } = rhythm;
      this.#tellPulse({ level, bpm: Math.round(60 / period), clarity });
    }
    const wanted = rhythm && this.#isGrooving && !isBusy ? 0.6 + 0.4 * rhythm.level : 0;
    this.#amount = mix(this.#amount, wanted, eased(1.5, dt));
    if (!rhythm || this.#amount <= 0.001) return { bounce: 0, swing: 0 };
    return this.#groove.step(rhythm, performance.now() / 1_000, dt);
  }
}

/** The mood of what is said goes before the servant's feeling, and fades a little while it is said. */
function faceOf({ mood, strength, moodAt, feeling }: FigureLife, now: number) {
  if (mood === 'neutral') return moodFromFeeling(feeling, now) ?? { mood, weight: 0 };
  const fading = 0.6 + 0.4 * Math.exp(-(now - moodAt) / 2_500);
  return { mood, weight: (0.55 + 0.45 * strength) * fading };
}

const frameTime = 1_000 / 30;

/** Draws the figure at most 30 times a second, and not while nobody can see the window. */
export function startFrames(
  life: FigureLife,
  currentFigure: () => Figure | null,
  tellPulse: (pulse: Pulse) => void,
): () => void {
  const motion = new FigureMotion(tellPulse);
  let drawnAt = 0;
  let request = 0;
  const draw = (now: number) => {
    request = requestAnimationFrame(draw);
    if (document.hidden || now - drawnAt < frameTime - 1) return;
    const dt = Math.min(0.1, (now - drawnAt) / 1_000);
    drawnAt = now;
    const frame = motion.step(life, dt);
    currentFigure()?.draw(dt, frame);
  };
  request = requestAnimationFrame(draw);
  return () => cancelAnimationFrame(request);
}
