import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { unquoteString } from '../../kit/reading/token-texts';
import { radarTokens } from './lexer';
import {
  mostTicks,
  newRadarModel,
  orderEntries,
  type RadarEntry,
  type RadarModel,
  type RadarPart,
} from './model';

const kindOf = kindsOf(radarTokens);

export function parseRadar(text: string, title: string | undefined): RadarModel {
  const model = newRadarModel();
  const curves: (RadarPart & { readonly entries: readonly RadarEntry[] })[] = [];
  const cursor = new TokenCursor(tokenizeByTable(text, radarTokens, 'radar'), radarTokens, 'radar');
  skipLineBreaks(cursor);
  if (!cursor.accept(kindOf('radar-beta:'))) {
    cursor.expect(kindOf('radar-beta'));
    cursor.accept(kindOf(':'));
  }
  while (cursor.kind >= 0) {
    if (cursor.accept(kindOf('NEWLINE'))) continue;
    if (readDocumentText(cursor, model)) endStatement(cursor);
    else if (cursor.accept(kindOf('axis'))) {
      readList(cursor, () => model.axes.push(readPart(cursor)));
    } else if (cursor.accept(kindOf('curve'))) {
      readList(cursor, () => curves.push({ ...readPart(cursor), entries: readEntries(cursor) }));
    } else readOptions(cursor, model);
  }
  // Axes may be written behind the curves that name them.
  for (const { entries, ...curve } of curves) {
    model.curves.push({ ...curve, entries: orderEntries(model.axes, entries) });
  }
  model.title ||= title;
  return model;
}

/** Reads one thing, and another behind each comma. */
function readList(cursor: TokenCursor, readItem: () => void): void {
  do readItem();
  while (cursor.accept(kindOf(',')));
}

/** An axis or a curve: its name and perhaps a label. */
function readPart(cursor: TokenCursor): RadarPart {
  const name = cursor.expect(kindOf('ID'));
  if (!cursor.accept(kindOf('['))) return { name, label: name };
  const label = unquoteString(cursor.expect(kindOf('STRING')));
  cursor.expect(kindOf(']'));
  return { name, label };
}

function readEntries(cursor: TokenCursor): readonly RadarEntry[] {
  cursor.expect(kindOf('{'));
  skipLineBreaks(cursor);
  if (cursor.name !== 'NUMBER' && cursor.name !== 'ID') cursor.fail('a number or an axis name');
  const areNamed = cursor.name === 'ID';
  const entries: RadarEntry[] = [];
  readList(cursor, () => {
    skipLineBreaks(cursor);
    const axis = areNamed ? cursor.expect(kindOf('ID')) : undefined;
    if (areNamed) cursor.accept(kindOf(':'));
    const value = Number(cursor.expect(kindOf('NUMBER')));
    entries.push(axis === undefined ? { value } : { axis, value });
  });
  skipLineBreaks(cursor);
  cursor.expect(kindOf('}'));
  return entries;
}

function readOptions(cursor: TokenCursor, model: RadarModel): void {
  let expected = 'an axis, a curve, an option, a title, or a line break';
  readList(cursor, () => {
    const name = cursor.name ?? '';
    switch (name) {
      case 'showLegend':
        cursor.take();
        model.showLegend = cursor.expect(kindOf('BOOLEAN')) === 'true';
        break;
      case 'graticule':
        cursor.take();
        model.graticule = cursor.expect(kindOf('GRATICULE')) === 'circle' ? 'circle' : 'polygon';
        break;
      case 'ticks':
      case 'max':
      case 'min':
        cursor.take();
        model[name] = Number(cursor.expect(kindOf('NUMBER')));
        break;
      default:
        cursor.fail(expected);
    }
    expected = 'an option';
  });
  model.ticks = Math.min(model.ticks, mostTicks);
}
