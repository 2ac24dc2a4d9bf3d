const blanks = /[\t ]{2,}/g;

const singleBlanks = (text: string): string => text.replace(blanks, ' ');

/** What a `titleToken` says. */
export const titleText = (token: string): string =>
  singleBlanks(token.slice(token.indexOf('title') + 'title'.length).trim());

const afterColon = (token: string) => singleBlanks(token.slice(token.indexOf(':') + 1).trim());

/** What an `accTitleToken` says. */
export const accTitleText = afterColon;

/** What an `accDescrToken` says; a block keeps its lines, without indentation and empty ones. */
export function accDescrText(token: string): string {
  if (!/^\s*accDescr\s*\{/.test(token)) return afterColon(token);
  return token
    .slice(token.indexOf('{') + 1, -1)
    .split(/[\n\r]+/)
    .map((line) => singleBlanks(line.trim()))
    .filter(Boolean)
    .join('\n');
}

const escapes: ReadonlyMap<string, string> = new Map([
  ['b', '\b'],
  ['f', '\f'],
  ['n', '\n'],
  ['r', '\r'],
  ['t', '\t'],
  ['v', '\v'],
  ['0', '\0'],
]);

/** The inside of a `stringToken`. */
export const unquoteString = (token: string): string =>
  token.slice(1, -1).replace(/\\([^])/g, (_, char: string) => escapes.get(char) ?? char);
