import { DravikError } from '../../engine/dravik-error';
import { mapOffsetBack, parseContext, sourcePosition, type Edit } from '../../engine/positions';

// Trees as programs print them: "├── name" below the name of their folder, "│" leading on to later ones.
const boxSigns = /[─━│┃└┗├┣]/;
const branch = /^([\s│┃]*)[└┗├┣][─━\s]*/;
/** Some programs print files without a branch, only behind the lines of the folders around them. */
const indentOfFile = /^\s*[│┃][\s│┃]*(?=[^\s─━│┃└┗├┣])/;
const onlySigns = /^[\s─━│┃]*$/;
const statement = /^\s*(?:%%|title[ \t]|accTitle\s*:|accDescr\s*[:{])/;
const openBlock = /^\s*accDescr\s*\{[^}]*$/;

const spacesPerLevel = 4;
const defaultUnit = 4;

interface Line {
  readonly text: string;
  /** Where it begins in the source. */
  readonly start: number;
}

/**
 * Runs the step with the text whose branches of box-drawing signs are blanks. Errors that it meets still tell the place
 * in the user's own lines.
 */
export function withPlainIndents<Result>(text: string, step: (plain: string) => Result): Result {
  const lines = boxSigns.test(text) ? treeLines(text) : [];
  if (!lines.some((line) => boxSigns.test(line.text))) return step(text);

  const unit = indentUnit(lines);
  const hasBareFiles = lines.some((line) => indentOfFile.test(line.text));
  const edits = lines.flatMap((line) => editsOf(line, unit, hasBareFiles, text));
  let plain = '';
  let at = 0;
  for (const [start, end, length] of edits) {
    plain += text.slice(at, start) + ' '.repeat(length);
    at = end;
  }
  plain += text.slice(at);
  const outer = parseContext.value;
  const find = (offset: number) => {
    const place = mapOffsetBack([edits], offset);
    return outer?.find(place) ?? ([text, place] as const);
  };
  return parseContext.run({ parsed: plain, find }, () => step(plain));
}

/** The lines below the header that say something of the tree. */
function treeLines(text: string): readonly Line[] {
  const lines: Line[] = [];
  let start = 0;
  let isBelowHeader = false;
  let isInBlock = false;
  for (const line of text.split('\n')) {
    if (isInBlock) isInBlock = !line.includes('}');
    else if (!isBelowHeader) isBelowHeader = line.trim() === 'treeView-beta';
    else if (statement.test(line)) isInBlock = openBlock.test(line);
    else if (line.trim()) lines.push({ text: line, start });
    start += line.length + 1;
  }
  return lines;
}

/** How many columns a level is wide: where the first branch stands that isn't at the margin. */
function indentUnit(lines: readonly Line[]): number {
  for (const { text } of lines) {
    const column = columnsOf(branch.exec(text)?.[1] ?? '');
    if (column > 0) return column;
  }
  return defaultUnit;
}

const columnsOf = (blanks: string) => blanks.replaceAll('\t', ' '.repeat(4)).length;

function editsOf(
  { text, start }: Line,
  unit: number,
  hasBareFiles: boolean,
  source: string,
): readonly Edit[] {
  const [signs, before = ''] = branch.exec(text) ?? [];
  if (signs !== undefined) {
    if (signs.length === text.length) {
      fail(
        source,
        start,
        'Empty node — expected a filename or directory name after the box-drawing prefix',
      );
    }
    const level = Math.round(columnsOf(before) / unit) + 1;
    return [[start, start + signs.length, level * spacesPerLevel]];
  }
  if (onlySigns.test(text)) return [[start, start + text.length, 0]];
  const [indent = ''] = indentOfFile.exec(text) ?? (hasBareFiles ? /^\s+/.exec(text) : null) ?? [];
  if (indent) {
    const level = Math.round(columnsOf(indent) / unit);
    return [[start, start + indent.length, level * spacesPerLevel]];
  }
  if (/^\s/.test(text) && !boxSigns.test(text)) {
    fail(
      source,
      start,
      'Unexpected indentation without box-drawing characters. In box-drawing format, use ├── or └── prefixes for indented nodes.',
    );
  }
  return [];
}

function fail(source: string, offset: number, message: string): never {
  const position = sourcePosition(source, offset);
  throw new DravikError(`Line ${position.line}: ${message}`, 'syntax', {
    type: 'treeView',
    ...position,
  });
}
