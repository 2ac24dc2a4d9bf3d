/** The named members of a value from outside, none of them checked yet. */
export type Fields = Readonly<Partial<Record<string, unknown>>>;

/** Whether the value has named members: no list, not null. */
export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The members of what was saved, sent or answered; none where it is no record. */
export const fieldsOf = (value: unknown): Fields =>
  isRecord(value) ? Object.assign(Object.create(null), value) : {};

/** The members of each entry of a list; no entries where it is no list. */
export const recordsOf = (value: unknown): readonly Fields[] =>
  Array.isArray(value) ? value.map(fieldsOf) : [];

/** The texts of a list, without what else stands in it; none where it is no list. */
export const textsOf = (value: unknown): readonly string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];

/** What a JSON text says; null for a text that is none, and where there is no text. */
export function jsonIn(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** The value, if it is a text; "" for anything else. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** The value, if it is a finite number; otherwise what stands for anything else. */
export const numberOr = <Otherwise>(value: unknown, otherwise: Otherwise): number | Otherwise =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

/** Whether the value is a time in ms that a clock can show: other numbers make its formats fail. */
export const isTime = (value: unknown): value is number =>
  typeof value === 'number' && !Number.isNaN(new Date(value).getTime());
