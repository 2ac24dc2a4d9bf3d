/** The tokens of a hand-written lexer: three lists side by side, filled in the order of the text. */
export interface TokenArrays {
  /** What each token is: its number in the type's list of token names. */
  readonly types: number[];
  readonly texts: string[];
  /** Where each token begins in the lexed text. */
  readonly starts: number[];
}

/** The numbers of a language's tokens by their names, which are given in their order. */
export const tokenNumbers = <const Name extends string>(names: readonly Name[]) =>
  Object.fromEntries(names.map((name, number) => [name, number])) as Readonly<Record<Name, number>>;

export const newTokenArrays = (): TokenArrays => ({ types: [], texts: [], starts: [] });

export function addToken(tokens: TokenArrays, kind: number, text: string, start: number): void {
  tokens.types.push(kind);
  tokens.texts.push(text);
  tokens.starts.push(start);
}
