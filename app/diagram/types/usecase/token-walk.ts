import type { DravikError } from '../../engine/dravik-error';
import { syntaxFailure } from './messages';
import type { Span, TokenKind, TokenSet, UseCaseTokens } from './tokens';

/** Walks the tokens of a text and fails with what could have stood there. */
export class TokenWalk {
  private at = 0;

  constructor(
    readonly body: string,
    private readonly tokens: UseCaseTokens,
  ) {}

  get kind(): TokenKind {
    return this.peek(0);
  }

  peek(ahead: number): TokenKind {
    return this.tokens.kinds[this.at + ahead] ?? 'EOF';
  }

  get span(): Span {
    const { starts, ends } = this.tokens;
    return [starts[this.at] ?? 0, ends[this.at] ?? 0];
  }

  get text(): string {
    return this.body.slice(...this.span);
  }

  /** Where the last passed token ended. */
  get passedEnd(): number {
    return this.tokens.ends[this.at - 1] ?? 0;
  }

  /** The text of the current token, which is then passed. */
  take(): string {
    const { text } = this;
    this.at++;
    return text;
  }

  accept(kind: TokenKind): boolean {
    if (this.kind !== kind) return false;
    this.at++;
    return true;
  }

  expect(kind: TokenKind): string {
    if (this.kind !== kind) throw this.expected(kind);
    return this.take();
  }

  /** One of several; messages tell them in their order. */
  expectOneOf<const Kind extends TokenKind>(kinds: readonly Kind[]): Kind {
    const found = kinds.find((kind) => kind === this.kind);
    if (found === undefined) throw this.noneOf(kinds);
    return found;
  }

  skipLineBreaks(): void {
    while (this.accept('NEWLINE'));
  }

  endStatement(): void {
    if (this.expectOneOf(['NEWLINE', 'EOF']) === 'NEWLINE') this.take();
  }

  /** Whether one of the `wanted` comes before anything that isn't `between`. */
  reaches(wanted: TokenSet, between: TokenSet): boolean {
    let ahead = 0;
    while (between.has(this.peek(ahead))) ahead++;
    return ahead > 0 && wanted.has(this.peek(ahead));
  }

  expected(name: string): DravikError {
    return this.failure(`Expecting token of type --> ${name} <-- but found --> '${this.text}' <--`);
  }

  noneOf(sequences: readonly string[]): DravikError {
    const list = sequences.map((sequence, index) => `\n  ${index + 1}. [${sequence}]`).join('');
    return this.failure(
      `Expecting: one of these possible Token sequences:${list}\nbut found: '${this.text}'`,
    );
  }

  failure(detail: string): DravikError {
    return syntaxFailure(this.body, this.span, `Error parsing usecase diagram: ${detail}`);
  }
}
