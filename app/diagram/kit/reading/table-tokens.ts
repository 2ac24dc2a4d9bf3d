import { isDigitCode } from '../../engine/character-tests';
import { runEnds } from './lexer-routines';
import type { TokenDef, TokenMatcher } from './table-tokenizer';

/** The rest of the line; a comment at its end doesn't belong to it. */
const restOfLine = '(?:[^\\n\\r]*?(?=%%)|[^\\n\\r]*)';

export const newlineToken: TokenDef<'NEWLINE'> = {
  name: 'NEWLINE',
  pattern: /\r?\n/,
  first: '\r\n',
};

/** Quoted by " or ', with backslash escapes; `unquoteString` reads it. */
export const stringToken: TokenDef<'STRING'> = {
  name: 'STRING',
  pattern: /"[^"\\]*(?:\\.[^"\\]*)*"|'[^'\\]*(?:\\.[^'\\]*)*'/,
  first: '"\'',
};

/** A sign or a word wherever it stands, unless one of the `longer` tokens reaches further there. */
export const literalToken = <const Text extends string>(
  text: Text,
  ...longer: readonly TokenDef[]
): TokenDef<Text> => ({ name: text, pattern: text, longer });

/** A word that stands alone: before whitespace, a comment or the end. */
export const keywordToken = <const Word extends string>(word: Word): TokenDef<Word> => ({
  name: word,
  pattern: new RegExp(`${word}(?=%%|\\s|$)`),
  first: word.charAt(0),
});

/**
 * A number without an exponent: "0", "12" or "007.5". Where another point follows it ends a digit earlier, so that it is
 * an error. `signed` allows a minus; without `whole` it must have decimals, and may end before any sign.
 */
export const numberToken = <const Name extends string>(
  name: Name,
  { signed = false, whole = true } = {},
): TokenDef<Name> => ({
  name,
  first: signed ? '-0123456789' : '0123456789',
  scanner: () => numberScanner(signed, whole),
});

const wholeNumber = /(?:0|[1-9]\d*)(?!\.)/y;

function numberScanner(signed: boolean, whole: boolean): TokenMatcher {
  const wholeRunEnd = runEnds(isDigitCode);
  const decimalsEnd = runEnds(isDigitCode);
  return (source, at) => {
    const start = signed && source.charAt(at) === '-' ? at + 1 : at;
    const point = wholeRunEnd(source, start);
    if (point > start && source.charAt(point) === '.') {
      const end = decimalsEnd(source, point + 1);
      const last = whole && source.charAt(end) === '.' ? end - 1 : end;
      if (last > point + 1) return last;
    }
    wholeNumber.lastIndex = start;
    return whole && wholeNumber.test(source) ? wholeNumber.lastIndex : -1;
  };
}

/**
 * A title statement for languages with names of their own: where `name` matches right after the bare word "title",
 * that is the beginning of a name.
 */
export const titleTokenExcept = (name: RegExp): TokenDef<'TITLE'> => titleTokenWhere(name);

/** The title statement: "title" with its text, or the bare word. `titleText` reads it. */
export const titleToken = titleTokenWhere();

function titleTokenWhere(name?: RegExp): TokenDef<'TITLE'> {
  const bareWord = name ? `(?!${name.source})` : '';
  return {
    name: 'TITLE',
    pattern: new RegExp(`[\\t ]*title(?:[\\t ]${restOfLine}|${bareWord})`),
    first: '\t t',
  };
}

/** "accTitle: …"; `accTitleText` reads it. */
export const accTitleToken: TokenDef<'ACC_TITLE'> = {
  name: 'ACC_TITLE',
  pattern: new RegExp(`[\\t ]*accTitle[\\t ]*:${restOfLine}`),
  first: '\t a',
};

/** "accDescr: …" or "accDescr { … }"; `accDescrText` reads it. */
export const accDescrToken: TokenDef<'ACC_DESCR'> = {
  name: 'ACC_DESCR',
  first: '\t a',
  scanner: accDescrScanner,
};

const accDescrLine = new RegExp(`[\\t ]*accDescr[\\t ]*:${restOfLine}`, 'y');
const accDescrOpening = /[\t ]*accDescr\s*\{/y;

function accDescrScanner(): TokenMatcher {
  let unclosed = false;
  return (source, at) => {
    accDescrLine.lastIndex = at;
    if (accDescrLine.test(source)) return accDescrLine.lastIndex;
    accDescrOpening.lastIndex = at;
    if (unclosed || !accDescrOpening.test(source)) return -1;
    const close = source.indexOf('}', accDescrOpening.lastIndex);
    unclosed = close < 0;
    return close + 1 || -1;
  };
}

export const whitespaceToken: TokenDef<'WHITESPACE'> = {
  name: 'WHITESPACE',
  pattern: /[\t ]+/,
  first: '\t ',
  hidden: true,
};

/** Front matter. */
export const yamlToken: TokenDef<'YAML'> = {
  name: 'YAML',
  pattern: /---[\t ]*\r?\n(?:[^]*?\r?\n)?---(?:\r?\n|(?!\S))/,
  first: '-',
  hidden: true,
  opener: /---[\t ]*\r?\n/,
};

/** Settings in the source: "%%{ … }%%". */
export const directiveToken: TokenDef<'DIRECTIVE'> = {
  name: 'DIRECTIVE',
  pattern: /[\t ]*%%\{[^]*?\}%%(?:\r?\n|(?!\S))/,
  first: '\t %',
  hidden: true,
  opener: /[\t ]*%%\{/,
};

export const commentToken: TokenDef<'SINGLE_LINE_COMMENT'> = {
  name: 'SINGLE_LINE_COMMENT',
  pattern: /[\t ]*%%[^\n\r]*/,
  first: '\t %',
  hidden: true,
};
