import { addDays, addMonths } from './calendar';

interface Duration {
  readonly amount: number;
  readonly unit: string;
}

const elapsed: ReadonlyMap<string, number> = new Map([
  ['ms', 1],
  ['s', 1_000],
  ['m', 60_000],
  ['h', 3_600_000],
]);

/** Reads "3d" or "1.5h"; nothing for any other text. */
export function parseDuration(text: string): Duration | undefined {
  const [, amount, unit] = /^(\d+(?:\.\d+)?)(ms|[smhdwMy])$/.exec(text.trim()) ?? [];
  return unit === undefined ? undefined : { amount: Number(amount), unit };
}

/** Days, weeks, months and years are those of the calendar, shorter units time that passes. */
export function addDuration(time: number, { amount, unit }: Duration): number {
  if (unit === 'M') return addMonths(time, Math.trunc(amount));
  if (unit === 'y') return addMonths(time, 12 * Math.trunc(amount));
  if (unit === 'd') return addDays(time, Math.round(amount));
  if (unit === 'w') return addDays(time, Math.round(7 * amount));
  return time + amount * (elapsed.get(unit) ?? 1);
}
