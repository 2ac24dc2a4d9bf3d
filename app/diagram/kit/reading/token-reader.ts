import { makeParseError } from '../../engine/positions';
import type { TokenArrays } from './token-arrays';

/** How a hand-lexed language speaks of its tokens when it fails. */
export interface TokenLanguage {
  /** The diagram type. */
  readonly type: string;
  /** What messages call each kind of token, by its number. */
  readonly names: readonly string[];
  /** The kind that stands where the lexer could not go on; errors there are lexical ones. */
  readonly invalid?: number;
  /** What messages call the token at that index, when that isn't the name of its kind. */
  readonly foundName?: (tokens: TokenArrays, index: number) => string;
}

/**
 * Walks the tokens of a hand-written lexer. `text` is the parsed text; a lexer that changed it first gives `placeOf`,
 * which leads from a token's index to a place in it.
 */
export class TokenReader {
  /** Which token is the current one. */
  index = 0;

  constructor(
    readonly tokens: TokenArrays,
    private readonly language: TokenLanguage,
    private readonly text: string,
    private readonly placeOf = (index: number): number => tokens.starts[index] ?? text.length,
  ) {}

  /** The kind of the current token; -1 past the last one. */
  get kind(): number {
    return this.kindAfter(0);
  }

  /** The kind of the token so many places after the current one. */
  kindAfter(count: number): number {
    return this.tokens.types[this.index + count] ?? -1;
  }

  /** Where the current token begins in the parsed text. */
  get place(): number {
    return this.placeOf(this.index);
  }

  /** The text of the current token, which is then passed. */
  take(): string {
    return this.tokens.texts[this.index++] ?? '';
  }

  /** Passes the current token when it is of that kind. */
  accept(kind: number): boolean {
    if (this.kind !== kind) return false;
    this.index++;
    return true;
  }

  /** Takes a token that must be of that kind; `others` would have done as well, says the error. */
  expect(kind: number, others: readonly string[] = []): string {
    if (this.kind !== kind) this.fail([this.language.names[kind] ?? '', ...others]);
    return this.take();
  }

  /** Takes a token that must be of one of these kinds; `expected` is what the error names. */
  expectAny(kinds: ReadonlySet<number>, expected: readonly string[]): string {
    if (!kinds.has(this.kind)) this.fail(expected);
    return this.take();
  }

  /** Takes all tokens from here on that are of these kinds, at least one, and joins their texts. */
  expectRun(kinds: ReadonlySet<number>, expected: readonly string[]): string {
    return this.expectAny(kinds, expected) + this.takeRun(kinds);
  }

  /** Reads an item, and another one as long as a `separator` follows. */
  readList<Item>(separator: number, readItem: () => Item): Item[] {
    const items = [readItem()];
    while (this.accept(separator)) items.push(readItem());
    return items;
  }

  /** Takes all tokens from here on that are of these kinds, and joins their texts. */
  takeRun(kinds: ReadonlySet<number>): string {
    let text = '';
    while (kinds.has(this.kind)) text += this.take();
    return text;
  }

  /** Passes all tokens from here on that are of these kinds. */
  skip(...kinds: readonly number[]): void {
    while (kinds.includes(this.kind)) this.index++;
  }

  /** Fails at the current token, with the names of what could have stood there. */
  fail(expected: readonly string[]): never {
    const { type, names, invalid, foundName } = this.language;
    const found = foundName?.(this.tokens, this.index) ?? names[this.kind] ?? '';
    const list = expected.map((name) => `'${name}'`).join(', ');
    throw makeParseError(
      type,
      this.text,
      this.place,
      `Expecting ${list}, got '${found}'`,
      this.kind === invalid,
    );
  }
}
