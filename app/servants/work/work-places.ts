/** The name of the folder that a path of any system leads to. */
export const cwdFolder = (path: string): string => path.split(/[/\\]/).findLast(Boolean) ?? '';

const sources: ReadonlyMap<string, string> = new Map([
  ['desktop', 'Claude 앱'],
  ['terminal', '터미널'],
  ['cli', 'Vesk가 띄움'],
]);

/** Where a session runs. */
export const sourceLabel = (from: string): string => sources.get(from) ?? from;

/** What is known of it, in one line. */
export const whereLine = (...parts: readonly string[]): string => parts.filter(Boolean).join(' · ');

const mostLetters = 60;

/** A name that may be a whole text which the user has pasted. */
export const brief = (name: string): string =>
  name.length > mostLetters ? `${name.slice(0, mostLetters - 1)}…` : name;
