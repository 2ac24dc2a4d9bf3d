/** The tokens of a hand-written lexer: three lists side by side, filled in the order of the text. */
export interface TokenArrays {
  /** What each token is: its number in the type's list of token names. */
  readonly types: number[];
  readonly texts: string[];
  /** Where each token begins in the lexed text. */
  readonly starts: number[];
}

export const newTokenArrays = (): TokenArrays => ({ types: [], texts: [], starts: [] });

export function addToken(tokens: TokenArrays, type: number, text: string, start: number): void {
  tokens.types.push(type);
  tokens.texts.push(text);
  tokens.starts.push(start);
}
