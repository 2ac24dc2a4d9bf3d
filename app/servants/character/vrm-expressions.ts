import type { VRMExpressionManager } from '@pixiv/three-vrm';

import { vowels, type Vowel } from '~/guild/voice/speech-record';

import type { CharacterFrame } from './figure';
import { moodExpressions } from './mood-poses';
import { eased, groupVariants, pickVariants, type VariantGroups } from './talk-motion';

const blinkTime = 0.16;
const known = new Set(Object.values(moodExpressions).flatMap((weights) => Object.keys(weights)));

/** Moves the face of a 3D model: its mood, its mouth and its lids. */
export class VrmExpressions {
  readonly #face: VRMExpressionManager;
  readonly #groups: VariantGroups;
  #picked: ReadonlyMap<string, string> = new Map();
  /** The mood and the line for which they were picked. */
  #pickedFor = '';
  readonly #weights = new Map<string, number>();
  /** The vowels for which the model has no shape. Its open mouth stands for them. */
  readonly #shapeless: readonly Vowel[];
  #blinkAt = 2 + 3 * Math.random();

  constructor(face: VRMExpressionManager) {
    this.#face = face;
    this.#shapeless = vowels.filter((vowel) => !face.getExpression(vowel)?.binds.length);
    const groups = groupVariants(face.expressions.map(({ expressionName }) => expressionName));
    this.#groups = new Map([...groups].filter(([base]) => known.has(base)));
  }

  step(dt: number, frame: CharacterFrame): void {
    this.#blink(frame.t);
    this.#showMood(dt, frame);
    this.#openMouth(frame);
  }

  #openMouth({ mouth, vowels: weights }: CharacterFrame): void {
    const shapeless = this.#shapeless.reduce((sum, vowel) => sum + weights[vowel], 0);
    for (const vowel of vowels) {
      const weight = weights[vowel] + (vowel === 'aa' ? shapeless : 0);
      this.#face.setValue(vowel, 0.9 * mouth * weight);
    }
  }

  #blink(t: number): void {
    if (t < this.#blinkAt) return;
    const progress = (t - this.#blinkAt) / blinkTime;
    this.#face.setValue('blink', progress < 1 ? Math.sin(Math.PI * progress) : 0);
    if (progress < 1) return;
    // Now and then people blink twice.
    this.#blinkAt = t + (Math.random() < 0.15 ? 0.12 : 1.5 + 4.5 * Math.random());
  }

  #showMood(dt: number, { mood, moodWeight, strength, lineAt }: CharacterFrame): void {
    const weights = moodExpressions[mood];
    if (this.#pickedFor !== `${mood} ${lineAt}`) {
      this.#pickedFor = `${mood} ${lineAt}`;
      const [first] = Object.keys(weights);
      this.#picked = pickVariants(this.#groups, this.#picked, (base) =>
        base === first ? strength : 0.4 * strength,
      );
    }
    const targets = new Map(
      Object.entries(weights).map(([base, weight]) => [
        this.#picked.get(base) ?? base,
        weight * moodWeight,
      ]),
    );
    for (const name of targets.keys()) if (!this.#weights.has(name)) this.#weights.set(name, 0);
    for (const [name, weight] of this.#weights) {
      const next = weight + ((targets.get(name) ?? 0) - weight) * eased(6, dt);
      this.#weights.set(name, next);
      this.#face.setValue(name, next < 0.002 ? 0 : next);
    }
  }
}
