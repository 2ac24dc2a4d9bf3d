import { foldSpaces } from '../words/memory-stems';

/** A prompt of sections, without the empty ones. */
export const joinSections = (sections: readonly string[]): string =>
  sections.filter((section) => section !== '').join('\n\n');

/** A section below its label, or "" when nothing stands in it. */
export const labelled = (label: string, lines: readonly string[]): string =>
  lines.length > 0 ? [`[${label}]`, ...lines].join('\n') : '';

/** A text of a model's answer on one line, with at most so many characters; "" for anything else. */
export const shortText = (value: unknown, length: number): string =>
  typeof value === 'string' ? foldSpaces(value).slice(0, length) : '';
