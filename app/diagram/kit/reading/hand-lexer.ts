import { addToken, newTokenArrays, type TokenArrays } from './token-arrays';

/**
 * What a hand-written lexer works on: its text, its place there, the tokens so far and a stack of modes, each with
 * rules of its own.
 */
export class HandLexer<Mode extends string> {
  readonly tokens: TokenArrays = newTokenArrays();
  at = 0;
  mode: Mode;
  private readonly outerModes: Mode[] = [];

  constructor(
    readonly text: string,
    mode: Mode,
  ) {
    this.mode = mode;
  }

  get atEnd(): boolean {
    return this.at >= this.text.length;
  }

  /** Adds the text from here up to `end` as a token, or `text` in its place, and goes on at `end`. */
  emit(kind: number, end = this.at, text = this.text.slice(this.at, end)): void {
    addToken(this.tokens, kind, text, this.at);
    this.at = end;
  }

  enter(mode: Mode): void {
    this.outerModes.push(this.mode);
    this.mode = mode;
  }

  /** Back to the mode before; the outermost one stays. */
  leave(): void {
    this.mode = this.outerModes.pop() ?? this.mode;
  }
}
