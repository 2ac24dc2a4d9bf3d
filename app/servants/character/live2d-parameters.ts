import { fieldsOf, isRecord, numberOr, textOf } from '~/base/fields';
import { clamp } from '~/base/numbers';

import type { CharacterFrame } from './figure';
import { eased } from './talk-motion';

/** What moves a Live2D model: lists whose places belong together. */
interface ModelValues {
  readonly parameters: {
    readonly ids: readonly string[];
    readonly values: Float32Array;
    readonly defaultValues: ArrayLike<number>;
    readonly minimumValues: ArrayLike<number>;
    readonly maximumValues: ArrayLike<number>;
  };
  readonly parts: { readonly ids: readonly string[]; readonly opacities: Float32Array };
}

/** Parameters by mood, as a model's own file may have them. */
type MoodParameters = Readonly<Record<string, Readonly<Record<string, number>>>>;

const usualMoods: MoodParameters = {
  happy: {
    ParamMouthForm: 1,
    ParamEyeLSmile: 1,
    ParamEyeRSmile: 1,
    ParamBrowLY: 0.3,
    ParamBrowRY: 0.3,
  },
  excited: {
    ParamMouthForm: 1,
    ParamEyeLSmile: 0.6,
    ParamEyeRSmile: 0.6,
    ParamBrowLY: 0.6,
    ParamBrowRY: 0.6,
    ParamCheek: 0.5,
  },
  sad: {
    ParamMouthForm: -1,
    ParamBrowLForm: -1,
    ParamBrowRForm: -1,
    ParamBrowLY: -0.3,
    ParamBrowRY: -0.3,
  },
  angry: {
    ParamMouthForm: -0.7,
    ParamBrowLAngle: -1,
    ParamBrowRAngle: -1,
    ParamBrowLY: -0.5,
    ParamBrowRY: -0.5,
  },
  surprised: { ParamBrowLY: 1, ParamBrowRY: 1, ParamMouthForm: 0 },
  shy: { ParamCheek: 1, ParamMouthForm: 0.4 },
  smug: { ParamMouthForm: 0.6, ParamBrowLY: -0.2, ParamBrowRY: -0.2 },
  flustered: { ParamCheek: 0.8, ParamBrowLForm: -0.6, ParamBrowRForm: -0.6 },
};

/** The moods of a model's file, or the usual ones without it. */
export const readMoodFile = (json: unknown): MoodParameters =>
  isRecord(json)
    ? Object.fromEntries(
        Object.entries(json).map(([mood, parameters]) => [
          mood,
          Object.fromEntries(
            Object.entries(fieldsOf(parameters)).flatMap(([id, value]): [string, number][] => {
              const target = numberOr(value, null);
              return target === null ? [] : [[id, target]];
            }),
          ),
        ]),
      )
    : usualMoods;

const sides = ['left', 'right'] as const;
const joints = ['shoulder', 'elbow'] as const;

interface DriverOptions {
  readonly moods: MoodParameters;
  /** Names the parameters that move shoulders and elbows, with "-" before those that run the other way. */
  readonly arms: unknown;
  readonly lipSync: readonly string[];
  readonly blink: readonly string[];
  /** Parts that are not shown. */
  readonly hidden: readonly string[];
}

/** Lays a frame over what the model's own motions do. */
export class ParameterDriver {
  readonly #model: ModelValues;
  readonly #options: DriverOptions;
  /** The parameters that moods change, as they are now. */
  readonly #moods: Map<number, number>;
  readonly #arms: readonly {
    readonly at: number;
    readonly sign: number;
    readonly side: (typeof sides)[number];
    readonly joint: (typeof joints)[number];
  }[];

  constructor(model: ModelValues, options: DriverOptions) {
    this.#model = model;
    this.#options = options;
    const { ids, defaultValues } = model.parameters;
    const named = new Set(Object.values(options.moods).flatMap((mood) => Object.keys(mood)));
    this.#moods = new Map(
      ids.flatMap((id, at): [number, number][] =>
        named.has(id) && !options.lipSync.includes(id) ? [[at, defaultValues[at] ?? 0]] : [],
      ),
    );
    this.#arms = sides.flatMap((side) =>
      joints.flatMap((joint) => {
        const binding = textOf(fieldsOf(fieldsOf(options.arms)[side])[joint]);
        const at = ids.indexOf(binding.replace(/^-/, ''));
        return at < 0 ? [] : [{ at, sign: binding.startsWith('-') ? -1 : 1, side, joint }];
      }),
    );
  }

  /** `focus` is where the model itself makes its eyes look. */
  apply(
    frame: CharacterFrame,
    dt: number,
    focus: { readonly x: number; readonly y: number },
  ): void {
    const { ids, values, defaultValues } = this.#model.parameters;
    const { moods, lipSync, blink, hidden } = this.#options;
    const wanted = Object.hasOwn(moods, frame.mood) ? (moods[frame.mood] ?? {}) : {};
    for (const [at, before] of this.#moods) {
      const usual = defaultValues[at] ?? 0;
      const id = ids[at] ?? '';
      const target = usual + ((wanted[id] ?? usual) - usual) * frame.moodWeight;
      const current = before + (target - before) * eased(6, dt);
      this.#moods.set(at, current);
      // Lids go on blinking, within what the mood leaves of them.
      const isLid = blink.includes(id) && usual !== 0;
      this.#write(at, isLid ? ((values[at] ?? 0) * current) / usual : current);
    }
    for (const id of lipSync) this.#write(ids.indexOf(id), frame.mouth);
    this.#add('ParamEyeBallX', clamp(frame.eyeX, -1, 1) - focus.x);
    this.#add('ParamEyeBallY', clamp(frame.eyeY, -1, 1) - focus.y);
    const inDegrees = 180 / Math.PI;
    const { yaw, pitch, roll, lean } = frame.body;
    this.#add('ParamAngleX', yaw * inDegrees);
    this.#add('ParamAngleY', -pitch * inDegrees);
    this.#add('ParamAngleZ', roll * inDegrees);
    this.#add('ParamBodyAngleX', 0.3 * yaw * inDegrees);
    this.#add('ParamBodyAngleY', -lean * inDegrees);
    this.#add('ParamBodyAngleZ', 0.3 * roll * inDegrees);
    for (const { at, sign, side, joint } of this.#arms) {
      this.#write(at, (values[at] ?? 0) + sign * frame.arms[side][joint]);
    }
    const { parts } = this.#model;
    for (const id of hidden) {
      const part = parts.ids.indexOf(id);
      if (part >= 0) parts.opacities[part] = 0;
    }
  }

  #add(id: string, difference: number): void {
    const at = this.#model.parameters.ids.indexOf(id);
    this.#write(at, (this.#model.parameters.values[at] ?? 0) + difference);
  }

  #write(at: number, value: number): void {
    const { values, minimumValues, maximumValues } = this.#model.parameters;
    if (at < 0) return;
    values[at] = clamp(value, minimumValues[at] ?? value, maximumValues[at] ?? value);
  }
}
