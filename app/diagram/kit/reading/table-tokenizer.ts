import { makeParseError } from '../../engine/positions';
import { matchEnd } from './lexer-routines';

/** Where a token that begins at `at` ends; -1 when there is none. `previous` is the kind of the last token, -1 at first. */
export type TokenMatcher = (source: string, at: number, previous: number) => number;

/** One kind of token. A language's table is a list of them in the order in which they are tried. */
export interface TokenDef<Name extends string = string> {
  /** What error messages call it. */
  readonly name: Name;
  /** A literal text or a regular expression; not needed beside `match` or `scanner`. */
  readonly pattern?: string | RegExp;
  /** All characters that a match can begin with; without it, it is tried everywhere. A literal knows its own. */
  readonly first?: string;
  /** Tokens of the same table that win over this one where they reach further, as names do over keywords. */
  readonly longer?: readonly TokenDef[];
  /** Matched text is skipped. */
  readonly hidden?: boolean;
  /** The beginning of a block that must be closed: where only this matches, the definition is given up for the text. */
  readonly opener?: RegExp;
  readonly match?: TokenMatcher;
  /** Makes the matcher for one text, for matchers that remember something. */
  readonly scanner?: () => TokenMatcher;
}

export interface TokenStream {
  /** The index in the table of every token's definition; a last -1 closes the list. */
  readonly kinds: readonly number[];
  readonly starts: readonly number[];
  readonly ends: readonly number[];
  readonly src: string;
}

interface TableIndex {
  /** For every ASCII character, the definitions that may match there. */
  readonly byCharacter: readonly (readonly number[])[];
  readonly all: readonly number[];
  readonly longer: readonly (readonly number[])[];
  /** Makes the matcher of every definition for one text. */
  readonly makeMatchers: readonly (() => TokenMatcher)[];
}

const asciiCount = 128;

const indices = new WeakMap<readonly TokenDef[], TableIndex>();

function indexOf(table: readonly TokenDef[]): TableIndex {
  const all = table.map((_, kind) => kind);
  return {
    byCharacter: Array.from({ length: asciiCount }, (_, code) =>
      all.filter((kind) => canBeginWith(table[kind], String.fromCharCode(code))),
    ),
    all,
    longer: table.map((def) => (def.longer ?? []).map((other) => table.indexOf(other))),
    makeMatchers: table.map(matcherFactory),
  };
}

const canBeginWith = (def: TokenDef | undefined, char: string) =>
  typeof def?.pattern === 'string' && !def.match && !def.scanner
    ? def.pattern.startsWith(char)
    : (def?.first?.includes(char) ?? true);

function matcherFactory(def: TokenDef): () => TokenMatcher {
  const { pattern = '', opener, match, scanner } = def;
  if (match) return () => match;
  if (scanner) return scanner;
  if (typeof pattern === 'string') {
    return () => (source, at) => (source.startsWith(pattern, at) ? at + pattern.length : -1);
  }
  const anchored = sticky(pattern);
  if (!opener) return () => (source, at) => matchEnd(anchored, source, at);
  const anchoredOpener = sticky(opener);
  return () => {
    let unclosed = false;
    return (source, at) => {
      if (unclosed) return -1;
      const end = matchEnd(anchored, source, at);
      unclosed = end < 0 && matchEnd(anchoredOpener, source, at) >= 0;
      return end;
    };
  };
}

const sticky = (pattern: RegExp) =>
  new RegExp(pattern.source, pattern.sticky ? pattern.flags : `${pattern.flags}y`);

/** Cuts a text into the tokens of a table; fails with a lexical error where none of them matches. */
export function tokenizeByTable(
  src: string,
  table: readonly TokenDef[],
  diagramName: string,
): TokenStream {
  let index = indices.get(table);
  if (!index) indices.set(table, (index = indexOf(table)));
  const { byCharacter, all, longer, makeMatchers } = index;

  const matchers: (TokenMatcher | undefined)[] = [];
  const kinds: number[] = [];
  const starts: number[] = [];
  const ends: number[] = [];
  let previous = -1;

  const endOf = (kind: number, at: number): number => {
    const matcher = (matchers[kind] ??= makeMatchers[kind]?.());
    return matcher?.(src, at, previous) ?? -1;
  };

  for (let at = 0; at < src.length;) {
    let kind = -1;
    let end = at;
    for (const candidate of byCharacter[src.charCodeAt(at)] ?? all) {
      const reached = endOf(candidate, at);
      if (reached <= at) continue;
      kind = candidate;
      end = reached;
      break;
    }
    if (kind < 0) throw makeParseError(diagramName, src, at, '', true);
    for (const candidate of longer[kind] ?? []) {
      const reached = endOf(candidate, at);
      if (reached <= end) continue;
      kind = candidate;
      end = reached;
      break;
    }
    if (!table[kind]?.hidden) {
      kinds.push(kind);
      starts.push(at);
      ends.push(end);
      previous = kind;
    }
    at = end;
  }
  kinds.push(-1);
  starts.push(src.length);
  ends.push(src.length);
  return { kinds, starts, ends, src };
}
