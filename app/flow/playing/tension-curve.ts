import { clamp } from '~/base/numbers';

import { labStore } from '../song/device-choices';
import type { Band } from './band';
import { pinkSource } from './pink-noise';

/**
 * Lets the tension go on by a bar: it rises for two thirds of 16 to 32 bars, then falls faster. A conductor leads it
 * where they want it.
 */
export function tensionBar({ tension, draws, typing, conductor }: Band): void {
  if (tension.bar >= tension.length || !tension.noise) {
    tension.length = draws.pick([16, 24, 24, 32]);
    tension.peak = 0.55 + draws.random() * 0.25;
    tension.bar = 0;
    tension.noise ??= pinkSource(draws.random);
  }
  const { length: len, peak, noise } = tension;
  const x = tension.bar / len;
  tension.bar += 1;
  const { plan } = conductor.get();
  if (plan) {
    const target = plan.tension / 100;
    tension.rising = target > tension.level;
    tension.level = clamp(tension.level + (target - tension.level) * 0.35 + 0.06 * noise(), 0, 1);
    return;
  }
  tension.rising = x < peak;
  const shape = tension.rising ? (x / peak) ** 1.6 : (1 - (x - peak) / (1 - peak)) ** 0.8;
  const typed = labStore.get().adapt ? (typing.level - 0.3) * 0.3 : 0;
  tension.level = clamp(0.08 + 0.78 * shape + 0.16 * noise() + typed, 0, 1);
}
