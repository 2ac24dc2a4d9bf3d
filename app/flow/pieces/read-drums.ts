import { fieldsOf, isRecord, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';

import type { DrumLanes, DrumPattern } from '../song/song-records';

const mainLanes = ['kick', 'snare', 'hat', 'ghost', 'clap'] as const;
const moreLanes = ['open', 'ride', 'chick', 'sweep', 'bell', 'shake', 'brush'] as const;
const laneNames: ReadonlySet<unknown> = new Set([...mainLanes, ...moreLanes, 'rim', 'acc8']);

/** The drum pattern that a value from outside holds; null when it has no kick. */
export function cleanDrumPattern(value: unknown): DrumPattern | null {
  const fields = fieldsOf(value);
  if (numberOr(fields.kick, null) === null) return null;
  const { acc16, jazz, soft, fill, thin } = fields;
  const softness = numberOr(soft, null);
  const acc8 = fields.acc8 ?? fields.shAcc;
  const turn = someLanes(fields.turn);
  const alt = someLanes(fields.alt);
  return {
    kick: 0,
    snare: 0,
    hat: 0,
    ghost: 0,
    clap: 0,
    ...lanesOf({ ...fields, acc8 }),
    ...(acc16 ? { acc16: true } : undefined),
    ...(jazz === 'ride' || jazz === 'brush' ? { jazz } : undefined),
    ...(softness === null ? undefined : { soft: clamp(softness, 0, 2) }),
    ...(fill === false ? { fill } : undefined),
    ...(Array.isArray(thin) && thin.every((lane) => laneNames.has(lane)) ? { thin } : undefined),
    ...(turn && { turn }),
    ...(alt && { alt }),
  };
}

type Lanes = { -readonly [Lane in keyof DrumLanes]?: DrumLanes[Lane] };

function lanesOf(value: unknown): Lanes {
  const fields = fieldsOf(value);
  const lanes: Lanes = {};
  for (const lane of [...mainLanes, ...moreLanes]) {
    const steps = numberOr(fields[lane], null);
    if (steps !== null) lanes[lane] = Math.trunc(steps);
  }
  const rim = numbersOf(fields.rim);
  if (rim && rim.length >= 1 && rim.length <= 8) lanes.rim = rim.map(Math.trunc);
  const levels = numbersOf(fields.acc8);
  if (levels?.length === 4) lanes.acc8 = levels.map((level) => clamp(level, 0, 1.5));
  return lanes;
}

/** What replaces lanes. Null switches one off. */
function someLanes(value: unknown): Lanes | undefined {
  if (!isRecord(value)) return undefined;
  const { rim, acc8 } = fieldsOf(value);
  const lanes = {
    ...lanesOf(value),
    ...(rim === null && { rim }),
    ...(acc8 === null && { acc8 }),
  };
  return Object.keys(lanes).length > 0 ? lanes : undefined;
}

const numbersOf = (value: unknown): readonly number[] | undefined =>
  Array.isArray(value) && value.every((entry) => numberOr(entry, null) !== null)
    ? value
    : undefined;
