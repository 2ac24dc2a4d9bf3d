import type { DiagramConfig } from '../../engine/config';
import type { DocumentTexts } from '../../kit/reading/document-texts';
import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { unquoteString } from '../../kit/reading/token-texts';
import { packetTokens } from './lexer';
import { cutIntoRows, placeFields, type PacketField, type PacketModel } from './model';
import { readSettings } from './settings';

const kindOf = kindsOf(packetTokens);

export function parsePacket(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
): PacketModel {
  const cursor = new TokenCursor(
    tokenizeByTable(text, packetTokens, 'packet'),
    packetTokens,
    'packet',
  );
  const texts: DocumentTexts = {};
  const fields: PacketField[] = [];
  skipLineBreaks(cursor);
  if (!cursor.accept(kindOf('packet-beta'))) cursor.expect(kindOf('packet'));
  skipLineBreaks(cursor);
  while (cursor.kind >= 0) {
    if (!readDocumentText(cursor, texts)) fields.push(readField(cursor));
    endStatement(cursor);
  }
  const { bitsPerRow } = readSettings(config);
  const rows = cutIntoRows(placeFields(fields), bitsPerRow);
  return { type: 'packet', ...texts, title: texts.title || title, bitsPerRow, rows };
}

/** "0-15: label", "16: label" or "+8: label". */
function readField(cursor: TokenCursor): PacketField {
  const takeNumber = () => Number(cursor.expect(kindOf('INT')));
  let range: Omit<PacketField, 'label'>;
  if (cursor.accept(kindOf('+'))) {
    range = { bits: takeNumber() };
  } else {
    if (cursor.kind !== kindOf('INT')) cursor.fail('a field, a title, or a line break');
    const start = takeNumber();
    range = cursor.accept(kindOf('-')) ? { start, end: takeNumber() } : { start };
  }
  cursor.expect(kindOf(':'));
  return { ...range, label: unquoteString(cursor.expect(kindOf('STRING'))) };
}
