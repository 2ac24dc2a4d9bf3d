import { namedCharacters } from './entity-names';

// A reader of a diagram language would take the "#" and ";" of an escape such as "#quot;" for syntax. So the
// escape travels as a placeholder of letters and signs that no grammar knows, until its text is drawn.
const startMark = '\ufb02\u00b0';
const numberMark = '\u00b0';
const endMark = '\u00b6\u00df';

/** Every placeholder in a text: whether a number stands in it, and its name. */
export const entityPlaceholders = new RegExp(`${startMark}(${numberMark}?)(\\w+)${endMark}`, 'g');
const references = /&(?:#(\d+)|#[xX]([0-9a-fA-F]+)|(\w+));/g;

/** The escapes of a diagram's source: "#quot;", "#9829;". */
export const entityEscapes = /#(\w+);/g;

/** What stands for the escape of that name or number until its text is drawn. */
export const entityPlaceholder = (name: string): string =>
  `${startMark}${/^\d+$/.test(name) ? numberMark : ''}${name}${endMark}`;

/** Turns placeholders and HTML character references into characters; unknown ones stay as written. */
export function decodeEntities(text: string): string {
  const html = text.includes(endMark)
    ? text.replace(entityPlaceholders, (_, number: string, name: string) =>
        number ? `&#${name};` : `&${name};`,
      )
    : text;
  if (!html.includes('&')) return html;
  return html.replace(
    references,
    (reference, decimal?: string, hexadecimal?: string, name?: string) => {
      const code = name
        ? namedCharacters().get(name)
        : decimal
          ? Number.parseInt(decimal, 10)
          : Number.parseInt(hexadecimal ?? '', 16);
      return code !== undefined && isCharacter(code) ? String.fromCodePoint(code) : reference;
    },
  );
}

/** Puts the escapes back as the user wrote them, for messages. */
export const restoreEntityEscapes = (text: string): string =>
  text.includes(endMark)
    ? text.replace(entityPlaceholders, (_, _number: string, name: string) => `#${name};`)
    : text;

const isCharacter = (code: number) =>
  code >= 1 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
