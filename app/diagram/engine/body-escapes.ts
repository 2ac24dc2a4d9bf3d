import { isNewlineCode, isSpaceCode } from './character-tests';
import { entityEscapes, entityPlaceholder } from './entities';
import { removeSpans, type Edit, type EditLayer } from './positions';

/**
 * Protects the escapes of a diagram's text ("#quot;") from its grammar. A semicolon that ends a statement after a
 * colour is taken away first, so that "#333;" is no escape.
 */
export function escapeEntities(text: string, layers?: EditLayer[]): string {
  if (!text.includes('#')) return text;
  const trimmed = ['style', 'classDef'].reduce(
    (body, keyword) => removeSpans(body, colourSemicolons(body, keyword), layers),
    text,
  );
  layers?.push(
    Array.from(trimmed.matchAll(entityEscapes), ({ 0: escape, 1: name = '', index }) => [
      index,
      index + escape.length,
      entityPlaceholder(name).length,
    ]),
  );
  return trimmed.replace(entityEscapes, (_, name: string) => entityPlaceholder(name));
}

/** The last semicolon of each line of the keyword, where it follows a colour that stands right after its colon. */
function colourSemicolons(text: string, keyword: string): EditLayer {
  const spans: Edit[] = [];
  for (let found = text.indexOf(keyword); found >= 0;) {
    const start = found + keyword.length;
    const end = statementEnd(text, start);
    const colour = colourMark(text, start, end);
    const semicolon = colour < 0 ? -1 : text.slice(colour, end).lastIndexOf(';');
    if (semicolon >= 0) spans.push([colour + semicolon, colour + semicolon + 1, 0]);
    found = text.indexOf(keyword, end);
  }
  return spans;
}

function statementEnd(text: string, start: number): number {
  let end = start;
  while (end < text.length && !isNewlineCode(text.charCodeAt(end))) end++;
  return end;
}

/** The first "#" that no blank parts from a colon before it. */
function colourMark(text: string, start: number, end: number): number {
  let afterColon = false;
  for (let at = start; at < end; at++) {
    const char = text.charAt(at);
    if (char === ':') afterColon = true;
    else if (char === '#' && afterColon) return at;
    else if (isSpaceCode(text.charCodeAt(at))) afterColon = false;
  }
  return -1;
}
