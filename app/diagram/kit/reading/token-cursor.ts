import { makeParseError } from '../../engine/positions';
import type { TokenDef, TokenStream } from './table-tokenizer';

/** Walks the tokens of a table and fails with what was expected and what was found. */
export class TokenCursor {
  /** Which token is the current one. */
  i = 0;
  readonly kinds: readonly number[];

  constructor(
    readonly tokens: TokenStream,
    readonly types: readonly TokenDef[],
    readonly diagram: string,
  ) {
    this.kinds = tokens.kinds;
  }

  /** The kind of the current token: its place in the table; -1 at the end. */
  get kind(): number {
    return this.kinds[this.i] ?? -1;
  }

  /** What the table calls the current token; nothing at the end. */
  get name(): string | undefined {
    return this.types[this.kind]?.name;
  }

  text(i = this.i): string {
    const { src, starts, ends } = this.tokens;
    return src.slice(starts[i], ends[i]);
  }

  /** The text of the current token, which is then passed. */
  take(): string {
    const text = this.text();
    this.i++;
    return text;
  }

  /** Passes the current token when it is of that kind. */
  accept(kind: number): boolean {
    if (this.kind !== kind) return false;
    this.i++;
    return true;
  }

  /** Takes a token that must be of that kind. */
  expect(kind: number): string {
    if (this.kind !== kind) this.fail(`token of type '${this.types[kind]?.name ?? ''}'`);
    return this.take();
  }

  /** Fails at the current token; `what` names, after "Expecting", what could have stood there. */
  fail(what: string): never {
    const found = this.kind < 0 ? 'end of input' : `\`${this.text()}\``;
    throw makeParseError(
      this.diagram,
      this.tokens.src,
      this.place(),
      `Expecting ${what} but found ${found}.`,
    );
  }

  /** The end of the input is told right behind the last thing that the user wrote. */
  private place(): number {
    const { starts, ends, src } = this.tokens;
    if (this.kind >= 0) return starts[this.i] ?? src.length;
    let last = this.kinds.length - 2;
    while (last >= 0 && !this.text(last).trim()) last--;
    return ends[last] ?? 0;
  }
}
