import { closeMode, valueUpTo, type AnyLexer, type LexerRules } from './lexer-modes';
import { findOrEnd, skipSpaces } from './lexer-routines';

/** The modes in which a lexer reads what follows the word "call": a name, and what its brackets hold. */
export type CallbackMode = 'callbackName' | 'callbackArguments';

type CallbackLexer = AnyLexer & { enter(mode: CallbackMode): void };

/** `base` is the number of the name's token, the next one that of the arguments. Empty brackets give none. */
export const callbackRules = (
  base: number,
): Readonly<Record<CallbackMode, LexerRules<CallbackLexer>>> => ({
  callbackName(lexer) {
    const { text, at } = lexer;
    if (text.charAt(at) !== '(') {
      lexer.emit(base, findOrEnd(text, '(', at));
      return true;
    }
    const inside = skipSpaces(text, at + 1);
    if (text.charAt(inside) === ')') return closeMode(lexer, inside + 1 - at);
    closeMode(lexer, 1);
    lexer.enter('callbackArguments');
    return true;
  },
  callbackArguments: valueUpTo(')', base + 1),
});

/** What stands for a value that the end of the text cut off. */
export const lastCallbackTokens = (base: number): readonly (readonly [CallbackMode, number])[] => [
  ['callbackName', base],
  ['callbackArguments', base + 1],
];
