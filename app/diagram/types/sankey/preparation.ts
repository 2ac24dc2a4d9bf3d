import { matchEdits, removeSpans, type Edit, type EditLayer } from '../../engine/positions';

/** Quoted fields, in which doubled quotes stand for one, and the blanks between them. */
const fieldsAndBlanks = /"[^"]*(?:""[^"]*)*"?|[^\S\n]+/g;

/** Takes away what rows may have around them: indentation, blanks at their ends and empty lines. `layers` note what led to the text. */
export function prepareSankeyText(source: string, layers: EditLayer[]): string {
  const spans: Edit[] = [];
  for (const { 0: match, index } of source.matchAll(fieldsAndBlanks)) {
    const end = index + match.length;
    const before = source.charAt(index - 1);
    const after = source.charAt(end);
    const isAround = !before || !after || after === '\n' || (before === '\n' && after !== ',');
    if (!match.startsWith('"') && isAround) spans.push([index, end, 0]);
  }
  const withoutBlanks = removeSpans(source, spans, layers);
  layers.push(matchEdits(withoutBlanks, /\n+/g, 1));
  const rows = withoutBlanks.replace(/\n+/g, '\n');
  const start = rows.length - rows.trimStart().length;
  return removeSpans(
    rows,
    [
      [0, start, 0],
      [start + rows.trim().length, rows.length, 0],
    ],
    layers,
  );
}
