import { clamp } from '~/base/numbers';
import { vowels, type Vowel } from '~/guild/voice/speech-record';

import { mixBodies, restingBody, type ArmPose, type BodyPose } from './mood-poses';

/** The share of the way that is left behind in `dt` seconds when it is gone at this rate. */
export const eased = (rate: number, dt: number): number => 1 - Math.exp(-rate * dt);

const between = (least: number, most: number): number => least + Math.random() * (most - least);

/** Moves a speaking figure as people move who speak: it shifts where it pauses, and nods where it gets louder. */
export class TalkMotion {
  #pose = restingBody;
  #goal = restingBody;
  /** The voice's loudness as it is now, and of late. */
  #fast = 0;
  #slow = 0;
  #quiet = 0;
  #nextShift = 0;
  #nodAt = -Infinity;
  #nodSize = 0;

  step(energy: number, t: number, dt: number, speaking: boolean): BodyPose {
    this.#fast += (energy - this.#fast) * eased(12, dt);
    this.#slow += (energy - this.#slow) * eased(2, dt);
    if (!speaking) this.#goal = restingBody;
    else if (this.#fast < 0.08) this.#quiet += dt;
    else {
      if (this.#quiet > 0.25 || t >= this.#nextShift) this.#shift(t);
      this.#quiet = 0;
      const isLouder = this.#fast - this.#slow > 0.15;
      if (isLouder && t - this.#nodAt > 0.7 && Math.random() < 0.6) {
        this.#nodAt = t;
        this.#nodSize = between(0.02, 0.045);
      }
    }
    this.#pose = mixBodies(this.#pose, this.#goal, eased(3, dt));
    const progress = (t - this.#nodAt) / 0.45;
    const nod = progress < 1 ? this.#nodSize * Math.sin(Math.PI * progress) ** 2 : 0;
    const { yaw, pitch, roll, lean } = this.#pose;
    return {
      yaw,
      pitch: pitch + nod + 0.03 * this.#slow,
      roll,
      lean: lean + 0.012 * this.#slow,
    };
  }

  #shift(t: number): void {
    this.#goal = {
      yaw: between(-0.04, 0.04),
      pitch: between(-0.02, 0.02),
      roll: between(-0.05, 0.05),
      lean: 0,
    };
    this.#nextShift = t + between(1.2, 3);
  }
}

/** What the arms add while a figure speaks. `presence` comes and goes with the speech. */
export function talkArms(energy: number, t: number, presence: number): ArmPose {
  const size = presence * (0.12 + 0.45 * energy);
  const arm = (elbow: number) => ({ shoulder: 0.35 * elbow, elbow });
  return {
    left: arm(size * (0.5 + 0.5 * Math.sin(0.9 * t))),
    right: arm(size * (0.5 + 0.5 * Math.sin(0.9 * t + 2.2))),
  };
}

/** The vowel of a mouth that nobody tells what is said. It changes seven times a second at most. */
export function fakeVowel(t: number): Vowel {
  const mixed = Math.imul(Math.floor(7 * t), 2_654_435_761) >>> 0;
  return vowels[((mixed ^ (mixed >>> 15)) >>> 0) % vowels.length] ?? 'aa';
}

/** Where a figure looks that nobody looks at. */
interface Glance {
  readonly next: number;
  readonly until: number;
  readonly x: number;
  readonly y: number;
}

export const firstGlance = (): Glance => ({ next: between(10, 30), until: 0, x: 0, y: 0 });

/** The glance at `t`. `idle` tells for how many seconds nothing has drawn its eyes. */
export function nextGlance(glance: Glance, t: number, idle: number): Glance {
  if (t < glance.until) return glance;
  if (idle < 4 || t < glance.next) return { ...glance, x: 0, y: 0 };
  const until = t + between(1, 2);
  const side = Math.random() < 0.5 ? -1 : 1;
  return {
    next: until + between(10, 30),
    until,
    x: side * between(0.2, 0.45),
    y: between(-0.12, 0.18),
  };
}

/** Grades of one expression, the weakest first: "happy", "happy.2", "happy.3". */
export type VariantGroups = ReadonlyMap<string, readonly string[]>;

export function groupVariants(names: readonly string[]): VariantGroups {
  const groups = new Map<string, { readonly name: string; readonly grade: number }[]>();
  for (const name of names) {
    const [, base = name, grade = '1'] = /^(.+)\.(\d+)$/.exec(name) ?? [];
    const group = groups.get(base) ?? [];
    group.push({ name, grade: Number(grade) });
    groups.set(base, group);
  }
  return new Map(
    Array.from(groups, ([base, group]) => [
      base,
      group.toSorted((one, other) => one.grade - other.grade).map(({ name }) => name),
    ]),
  );
}

/**
 * Draws one grade of each expression, near the one that its strength asks for and, where there is a choice,
 * another one than last time.
 */
export const pickVariants = (
  groups: VariantGroups,
  before: ReadonlyMap<string, string>,
  intensity: (base: string) => number,
): ReadonlyMap<string, string> =>
  new Map(
    Array.from(groups, ([base, group]) => {
      const strength = clamp(intensity(base), 0, 1);
      const middle = Math.round(strength ** 1.5 * (group.length - 1));
      const near = group.slice(Math.max(0, middle - 1), middle + 2);
      const others = near.filter((name) => name !== before.get(base));
      const choice = others.length > 0 ? others : near;
      return [base, choice[Math.floor(Math.random() * choice.length)] ?? base];
    }),
  );
