import {
  isAsciiLetterCode,
  isBlankCode,
  isDigitCode,
  isHexDigitCode,
  isWordCode,
} from '../../engine/character-tests';
import { lineEndAt, runEnds } from '../../kit/reading/lexer-routines';
import { matchKeyword } from './keywords';
import { sourceOffset, syntaxFailure } from './messages';
import type { TokenKind, UseCaseTokens } from './tokens';

/** How many tokens the parser looks at beside the current one. */
const lookahead = 2;

const cssPunctuation = '!#$&*+/=?^|~';

const signs: ReadonlyMap<string, TokenKind> = new Map([
  ['{', 'LBRACE'],
  ['}', 'RBRACE'],
  ['[', 'LBRACKET'],
  [']', 'RBRACKET'],
  ['(', 'LPAREN'],
  [')', 'RPAREN'],
  [',', 'COMMA'],
]);

/** Where a run of such characters ends that begins at `at`. */
function runEnd(text: string, at: number, belongs: (code: number) => boolean): number {
  let end = at;
  while (belongs(text.charCodeAt(end))) end++;
  return end;
}

export const lexUseCase = (body: string): UseCaseTokens => new UseCaseLexer(body).read();

class UseCaseLexer {
  private readonly kinds: TokenKind[] = [];
  private readonly starts: number[] = [];
  private readonly ends: number[] = [];
  private isLineStart = true;
  private descriptionIsUnclosed = false;
  private readonly lineEndFrom = runEnds((code) => !isLineBreak(code) && !Number.isNaN(code));

  constructor(private readonly text: string) {}

  read(): UseCaseTokens {
    const { text, kinds, starts, ends } = this;
    for (let at = 0; at < text.length;) {
      at = isBlankCode(text.charCodeAt(at)) ? at + 1 : this.readToken(at);
    }
    for (let ahead = 0; ahead <= lookahead; ahead++) this.add('EOF', text.length, text.length);
    return { kinds, starts, ends };
  }

  private add(kind: TokenKind, start: number, end: number): number {
    this.kinds.push(kind);
    this.starts.push(start);
    this.ends.push(end);
    this.isLineStart = kind === 'NEWLINE';
    return end;
  }

  /** Adds what begins at a place, and returns where it ends. */
  private readToken(at: number): number {
    const { text } = this;
    const char = text.charAt(at);
    const next = text.charAt(at + 1);
    const sign = signs.get(char);
    if (sign) return this.add(sign, at, at + 1);
    switch (char) {
      case '\n':
        return this.add('NEWLINE', at, at + 1);
      case '\r':
        return this.add('NEWLINE', at, at + (next === '\n' ? 2 : 1));
      case '"':
      case "'":
        return this.readString(at);
      case '%':
        return this.isLineStart && next === '%'
          ? this.add('COMMENT', at, lineEndAt(text, at))
          : this.add('PERCENT', at, at + 1);
      case '-':
        return this.readHyphens(at);
      case '.':
        return this.readDot(at);
      case '<':
        return this.readLess(at);
      case ':':
        return text.startsWith(':::', at)
          ? this.add('CLASS_SEPARATOR', at, at + 3)
          : this.add('COLON', at, at + 1);
      case '@':
        return next === '{' ? this.add('METADATA_START', at, at + 2) : this.add('AT', at, at + 1);
      case '\\':
        return next === ','
          ? this.add('CSS_ESCAPED_COMMA', at, at + 2)
          : this.add('LABEL_PUNCTUATION', at, at + 1);
      default:
        return this.readOther(at, char);
    }
  }

  private readOther(at: number, char: string): number {
    const { text } = this;
    const code = text.charCodeAt(at);
    if (isWordCode(code)) return this.readStatementStart(at) ?? this.readWord(at);
    if (char === '#') {
      const end = runEnd(text, at + 1, isHexDigitCode);
      if (end > at + 1) return this.add('HASH_COLOR', at, end);
    }
    if (isSymbol(code)) return this.add('LABEL_SYMBOL', at, runEnd(text, at, isSymbol));
    const kind = cssPunctuation.includes(char) ? 'CSS_PUNCTUATION' : 'LABEL_PUNCTUATION';
    return this.add(kind, at, at + 1);
  }

  /** Statements that are taken whole: texts for those who don't see the drawing, and tables. */
  private readStatementStart(at: number): number | undefined {
    const { text } = this;
    if (text.startsWith('json', at)) return this.readJsonTable(at);
    const isTitle = text.startsWith('accTitle', at);
    if (!this.isLineStart || !(isTitle || text.startsWith('accDescr', at))) return undefined;
    const sign = runEnd(text, at + 'accTitle'.length, isBlankCode);
    if (text.charAt(sign) === ':') {
      const kind = isTitle ? 'ACC_TITLE_LINE' : 'ACC_DESCR_LINE';
      return this.add(kind, at, lineEndAt(text, at));
    }
    if (isTitle || text.charAt(sign) !== '{' || this.descriptionIsUnclosed) return undefined;
    const close = text.indexOf('}', sign);
    this.descriptionIsUnclosed = close < 0;
    return close < 0 ? undefined : this.add('ACC_DESCR_BLOCK', at, close + 1);
  }

  /** "json name @{ … }": its beginning is one token, the object another one. */
  private readJsonTable(at: number): number | undefined {
    const { text } = this;
    const name = runEnd(text, at + 'json'.length, isBlankCode);
    const nameEnd = runEnd(text, name, isWordCode);
    const sign = runEnd(text, nameEnd, isBlankCode);
    const open = runEnd(text, sign + 1, isBlankCode);
    const isComplete =
      name > at + 'json'.length &&
      nameEnd > name &&
      text.charAt(sign) === '@' &&
      text.charAt(open) === '{';
    if (!isComplete) return undefined;
    this.add('JSON_DECLARATION_START', at, open);
    const end = objectEnd(text, open);
    return end < 0
      ? this.add('UNCLOSED_JSON_OBJECT_LITERAL', open, text.length)
      : this.add('JSON_OBJECT_LITERAL', open, end);
  }

  private readWord(at: number): number {
    const { text } = this;
    const end = runEnd(text, at, isWordCode);
    const keyword = matchKeyword(text, at);
    if (keyword) {
      const [word, kind] = keyword;
      if (kind === 'USECASE') return this.add(kind, at, at + word.length);
      return this.add(word.length === end - at ? kind : 'IDENTIFIER', at, end);
    }
    if (text.startsWith('o--', at)) return this.add('BACKWARD_CIRCLE', at, at + 3);
    if (text.startsWith('x--', at)) return this.add('BACKWARD_CROSS', at, at + 3);
    if (isDigitCode(text.charCodeAt(at))) {
      const point = runEnd(text, at, isDigitCode);
      return text.charAt(point) === '.' && isDigitCode(text.charCodeAt(point + 1))
        ? this.add('NUMBER', at, decimalsEnd(text, point))
        : this.add('IDENTIFIER', at, end);
    }
    let joined = end;
    while (text.charAt(joined) === '-' && isWordCode(text.charCodeAt(joined + 1))) {
      joined = runEnd(text, joined + 1, isWordCode);
    }
    return this.add(joined > end ? 'CSS_IDENTIFIER' : 'IDENTIFIER', at, joined);
  }

  private readString(at: number): number {
    const { text } = this;
    if (text.startsWith('"`', at)) {
      const close = text.indexOf('`"', at + 2);
      return close < 0
        ? this.add('UNCLOSED_MARKDOWN_STRING', at, text.length)
        : this.add('MARKDOWN_STRING', at, close + 2);
    }
    const close = closingQuote(text, at);
    if (close < 0) throw this.unreadable(at, unclosedQuotesEnd(text, at));
    return this.add('PLAIN_STRING', at, close + 1);
  }

  private readHyphens(at: number): number {
    const { text } = this;
    const end = runEnd(text, at, (code) => code === hyphen);
    if (end === at + 1) return this.add('DASH', at, end);
    const after = text.charAt(end);
    if (after === '>') return this.add('FORWARD_SOLID', at, end + 1);
    if (end === at + 2) {
      if (text.startsWith('|>', end)) return this.add('GENERALIZATION', at, end + 2);
      if (after === 'o') return this.add('FORWARD_CIRCLE', at, end + 1);
      if (after === 'x') return this.add('FORWARD_CROSS', at, end + 1);
    }
    return this.add('MARKERLESS_SOLID', at, end);
  }

  private readDot(at: number): number {
    const { text } = this;
    if (text.startsWith('..>', at)) return this.add('DEPENDENCY_ARROW', at, at + 3);
    return isDigitCode(text.charCodeAt(at + 1))
      ? this.add('NUMBER', at, decimalsEnd(text, at))
      : this.add('DOT', at, at + 1);
  }

  private readLess(at: number): number {
    const { text } = this;
    if (!text.startsWith('<<', at)) {
      const end = runEnd(text, at + 1, (code) => code === hyphen);
      return end > at + 2
        ? this.add('BACKWARD_SOLID', at, end)
        : this.add('LABEL_PUNCTUATION', at, at + 1);
    }
    const start = this.add('STEREOTYPE_START', at, at + 2);
    if (start === text.length) return start;
    const lineEnd = this.lineEndFrom(text, start);
    const close = text.slice(start, lineEnd).indexOf('>>');
    if (close === 0) return this.add('STEREOTYPE_END', start, start + 2);
    if (close > 0 && text.slice(start, start + close).trim()) {
      const end = this.add('STEREOTYPE_TEXT', start, start + close);
      return this.add('STEREOTYPE_END', end, end + 2);
    }
    if (lineEnd === start) throw this.unreadable(start, runEnd(text, start, isLineBreak));
    return this.add('UNCLOSED_STEREOTYPE_TEXT', start, lineEnd);
  }

  private unreadable(start: number, end: number) {
    const [, first] = sourceOffset(this.text, start);
    const [, last] = sourceOffset(this.text, end);
    const message =
      `Error lexing usecase diagram: unexpected character: ->${this.text.charAt(start)}<-` +
      ` at offset: ${first}, skipped ${last - first} characters.`;
    return syntaxFailure(this.text, [start, end], message);
  }
}

const hyphen = '-'.charCodeAt(0);

const isLineBreak = (code: number) => code === 10 || code === 13;

/** Other scripts and signs; not the ends of lines or of the text. */
const isSymbol = (code: number) =>
  code >= 127 || (code < 32 && code !== 9 && code !== 10 && code !== 13);

/** The decimals of a number and its unit. */
const decimalsEnd = (text: string, point: number) =>
  runEnd(text, runEnd(text, point + 1, isDigitCode), isAsciiLetterCode);

/** Where the mark stands on the same line that closes the one at `at`; -1 when there is none. */
function closingQuote(text: string, at: number): number {
  const quote = text.charAt(at);
  for (let place = at + 1; place < text.length; place++) {
    const char = text.charAt(place);
    if (char === quote) return place;
    if (char === '\n' || char === '\r') return -1;
  }
  return -1;
}

function unclosedQuotesEnd(text: string, at: number): number {
  let end = at + 1;
  while (
    /["']/.test(text.charAt(end)) &&
    !text.startsWith('"`', end) &&
    closingQuote(text, end) < 0
  ) {
    end++;
  }
  return end;
}

/** Behind the "}" that closes the object; braces in its texts don't count. -1 when there is none. */
function objectEnd(text: string, open: number): number {
  let depth = 0;
  let isText = false;
  for (let at = open; at < text.length; at++) {
    const char = text.charAt(at);
    if (isText) {
      if (char === '\\') at++;
      else if (char === '"') isText = false;
    } else if (char === '"') isText = true;
    else if (char === '{') depth++;
    else if (char === '}' && --depth === 0) return at + 1;
  }
  return -1;
}
