import type { DocumentTexts } from '../../kit/reading/document-texts';
import { kindsOf, readDocumentText } from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { eventModelTokens } from './lexer';
import type { EmKind, EmSpecification } from './model';

const kindOf = kindsOf(eventModelTokens);

/** The words for the kinds of frames. */
const entityTypes: ReadonlyMap<string, EmKind> = new Map([
  ['ui', 'ui'],
  ['pcr', 'processor'],
  ['processor', 'processor'],
  ['rmo', 'readmodel'],
  ['readmodel', 'readmodel'],
  ['cmd', 'command'],
  ['command', 'command'],
  ['evt', 'event'],
  ['event', 'event'],
]);

const dataTypes = new Set(['json', 'jsobj', 'figma', 'salt', 'uri', 'md', 'html', 'text']);

/** A frame as it is written. */
export interface FrameStatement {
  readonly id: string;
  /** Where the statement begins. */
  readonly offset: number;
  readonly isReset: boolean;
  readonly kind: EmKind;
  /** The parts of its name, between dots. */
  readonly name: readonly string[];
  readonly sources: readonly string[];
  /** The data block that it shows. */
  readonly reference?: string | undefined;
  readonly data: string;
}

export interface EventModelStatements extends DocumentTexts {
  readonly frames: FrameStatement[];
  /** By name, as they are written; the first of a name counts. */
  readonly data: Map<string, string>;
  readonly notes: { readonly frame: string; readonly text: string }[];
  readonly specifications: EmSpecification[];
}

export function parseEventModel(text: string): EventModelStatements {
  const tokens = tokenizeByTable(text, eventModelTokens, 'eventmodeling');
  const cursor = new TokenCursor(tokens, eventModelTokens, 'eventmodeling');
  const model: EventModelStatements = {
    frames: [],
    data: new Map(),
    notes: [],
    specifications: [],
  };
  cursor.expect(kindOf('eventmodeling'));
  while (cursor.kind >= 0) {
    if (!readDocumentText(cursor, model)) readStatement(cursor, model);
  }
  return model;
}

function readStatement(cursor: TokenCursor, model: EventModelStatements) {
  switch (cursor.name ?? '') {
    case 'entity':
      // It only names what frames use anyway.
      cursor.i++;
      readDottedName(cursor);
      break;
    case 'tf':
    case 'timeframe':
    case 'rf':
    case 'resetframe':
      model.frames.push(readFrame(cursor));
      break;
    case 'data': {
      cursor.i++;
      const name = cursor.expect(kindOf('EM_ID'));
      const block = readBlock(cursor);
      if (!model.data.has(name)) model.data.set(name, block);
      break;
    }
    case 'note': {
      cursor.i++;
      const frame = cursor.expect(kindOf('EM_FID'));
      model.notes.push({ frame, text: readBlock(cursor) });
      break;
    }
    case 'gwt':
      model.specifications.push(readSpecification(cursor));
      break;
    default:
      cursor.fail('a frame, an entity, a data block, a note, or a specification');
  }
}

function readFrame(cursor: TokenCursor): FrameStatement {
  const offset = cursor.tokens.starts[cursor.i] ?? 0;
  const isReset = cursor.take().startsWith('r');
  const id = cursor.expect(kindOf('EM_FID'));
  const kind = readEntityType(cursor);
  const name = readDottedName(cursor);
  const sources: string[] = [];
  while (cursor.accept(kindOf('->>'))) sources.push(cursor.expect(kindOf('EM_FID')));
  let reference: string | undefined;
  if (cursor.accept(kindOf('[['))) {
    reference = cursor.expect(kindOf('EM_ID'));
    cursor.expect(kindOf(']]'));
  }
  let data = '';
  if (cursor.name === '`' || cursor.name === 'EM_DATA_INLINE') {
    skipDataType(cursor);
    data = cursor.expect(kindOf('EM_DATA_INLINE'));
  }
  return { id, offset, isReset, kind, name, sources, reference, data };
}

function readEntityType(cursor: TokenCursor): EmKind {
  const kind = entityTypes.get(cursor.name ?? '') ?? cursor.fail('an entity type');
  cursor.i++;
  return kind;
}

function readDottedName(cursor: TokenCursor): readonly string[] {
  const parts = [cursor.expect(kindOf('EM_ID'))];
  while (cursor.accept(kindOf('.'))) parts.push(cursor.expect(kindOf('EM_ID')));
  return parts;
}

function readBlock(cursor: TokenCursor): string {
  skipDataType(cursor);
  return cursor.expect(kindOf('EM_DATA_BLOCK'));
}

/** "`json`" and the like: data is shown as it is written, whatever it is. */
function skipDataType(cursor: TokenCursor) {
  if (!cursor.accept(kindOf('`'))) return;
  if (!dataTypes.has(cursor.name ?? '')) cursor.fail('a data type');
  cursor.i++;
  cursor.expect(kindOf('`'));
}

function readSpecification(cursor: TokenCursor): EmSpecification {
  cursor.i++;
  const frame = cursor.expect(kindOf('EM_FID'));
  cursor.expect(kindOf('given'));
  const given = readSteps(cursor);
  const when = cursor.accept(kindOf('when')) ? readSteps(cursor) : [];
  cursor.expect(kindOf('then'));
  return { frame, given, when, outcome: readSteps(cursor) };
}

function readSteps(cursor: TokenCursor): readonly string[] {
  const steps: string[] = [];
  do {
    readEntityType(cursor);
    steps.push(cursor.expect(kindOf('EM_ID')));
  } while (entityTypes.has(cursor.name ?? ''));
  return steps;
}
