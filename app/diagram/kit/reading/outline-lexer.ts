import { HandLexer } from './hand-lexer';
import {
  closeMode,
  lexByModes,
  lineValue,
  takeMatch,
  type AnyLexer,
  valueUpTo,
  type LexerRules,
} from './lexer-modes';
import { lineEndAt, matchesWordAt, skipSpaces, wordStandsAt } from './lexer-routines';
import { openShapeData, shapeDataRules, type ShapeDataMode } from './shape-data-modes';
import { tokenNumbers, type TokenArrays } from './token-arrays';

const names = [
  '1',
  'INVALID',
  'SPACELINE',
  'NL',
  'EOF',
  'HEADER',
  'SPACELIST',
  'ICON',
  'CLASS',
  'NODE_DSTART',
  'NODE_ID',
  'NODE_DESCR',
  'NODE_DEND',
  'SHAPE_DATA',
] as const;

export const outlineToken = tokenNumbers(names);

/** What messages call the tokens; `header` is the word that the outline begins with. */
export const outlineTokenNames = (header: string): readonly string[] =>
  names.map((name) => (name === 'HEADER' ? header : name));

type Mode = 'line' | 'description' | 'quoted' | 'markdown' | 'class' | 'icon' | ShapeDataMode;

type Rules = LexerRules<HandLexer<Mode>>;

const token = outlineToken;

/** A language that is written as an outline. */
export interface OutlineDialect {
  /** The diagram type, which is also the word that its sources begin with, in lower case. */
  readonly type: string;
  /** "@{ … }" may stand behind nodes. */
  readonly shapeData?: boolean;
}

/** Cuts an outline into tokens. */
export function lexOutline(text: string, { type, shapeData = false }: OutlineDialect): TokenArrays {
  const rules: Readonly<Record<Mode, Rules>> = {
    line: (lexer) =>
      (shapeData && openShapeData(lexer, token.SHAPE_DATA)) ||
      takeSpace(lexer, token) ||
      takeHeader(lexer, type) ||
      openDecoration(lexer) ||
      openDescription(lexer) ||
      takeMatch(lexer, token.NODE_ID, shapeData ? boardId : mapId),
    description: descriptionRules,
    quoted: valueUpTo('"', token.NODE_DESCR),
    markdown: (lexer) =>
      lexer.text.startsWith('`"', lexer.at)
        ? closeMode(lexer, 2)
        : takeMatch(lexer, token.NODE_DESCR, markdownText),
    class: (lexer) =>
      lexer.text.charAt(lexer.at) === '\n' ? closeMode(lexer, 1) : className(lexer),
    icon: valueUpTo(')', token.ICON),
    ...shapeDataRules(token.SHAPE_DATA),
  };
  const last = new Map<Mode, number>([['line', token.EOF]]);
  return lexByModes(new HandLexer<Mode>(text, 'line'), rules, last, {
    end: token['1'],
    invalid: token.INVALID,
  });
}

const mapId = /[^()[{}\n]+/y;
const boardId = /[^()[{}\n@]+/y;
const markdownText = /[^`"]+/y;
const className = lineValue(token.CLASS);

/** Takes indentation, line breaks, empty lines and comments as tokens of these kinds. */
export function takeSpace(
  lexer: AnyLexer,
  token: Readonly<Record<'SPACELINE' | 'SPACELIST' | 'NL', number>>,
): boolean {
  const { text, at } = lexer;
  const end = skipSpaces(text, at);
  if (text.startsWith('%%', end)) {
    lexer.emit(token.SPACELINE, lineEndAt(text, end));
    return true;
  }
  if (end === at) return false;
  const lastBreak = text.slice(at, end).lastIndexOf('\n');
  if (lastBreak < 0) lexer.emit(token.SPACELIST, end);
  else if (lastBreak === 0) lexer.emit(token.NL, at + 1);
  else lexer.emit(token.SPACELINE, at + lastBreak + 1);
  return true;
}

function takeHeader(lexer: HandLexer<Mode>, header: string): boolean {
  if (!wordStandsAt(lexer.text, lexer.at, header)) return false;
  lexer.emit(token.HEADER, lexer.at + header.length);
  return true;
}

function openDecoration(lexer: HandLexer<Mode>): boolean {
  const signs = [
    [':::', 'class'],
    ['::icon(', 'icon'],
  ] as const;
  const found = signs.find(([sign]) => matchesWordAt(lexer.text, lexer.at, sign));
  if (!found) return false;
  lexer.at += found[0].length;
  lexer.enter(found[1]);
  return true;
}

const openings = /-\)|\(-|\(\(|\)\)|\{\{|[()[]/y;
const closings = /\)\)?|\([(-]?|\]|\}\}|-\)/y;
/** A quote ends a text: what is quoted is a text of its own. */
const description = /\}[^\n]*|[^()\]}"]+/y;

function openDescription(lexer: HandLexer<Mode>): boolean {
  if (!takeMatch(lexer, token.NODE_DSTART, openings)) return false;
  lexer.enter('description');
  return true;
}

function descriptionRules(lexer: HandLexer<Mode>): boolean {
  if (lexer.text.charAt(lexer.at) === '"') {
    const isMarkdown = lexer.text.charAt(lexer.at + 1) === '`';
    lexer.at += isMarkdown ? 2 : 1;
    lexer.enter(isMarkdown ? 'markdown' : 'quoted');
    return true;
  }
  if (!takeMatch(lexer, token.NODE_DEND, closings))
    return takeMatch(lexer, token.NODE_DESCR, description);
  lexer.leave();
  return true;
}
