import { HandLexer } from '../../kit/reading/hand-lexer';
import { lexByModes } from '../../kit/reading/lexer-modes';
import { lineEndAt, wordStandsAt } from '../../kit/reading/lexer-routines';
import { takeSpace } from '../../kit/reading/outline-lexer';
import { tokenNumbers, type TokenArrays } from '../../kit/reading/token-arrays';

/** As messages call them. */
export const ishikawaTokenNames = [
  '$end',
  'EOF',
  'SPACELINE',
  'NL',
  'ISHIKAWA',
  'SPACELIST',
  'TEXT',
] as const;

export const ishikawaToken = tokenNumbers(ishikawaTokenNames);

const token = ishikawaToken;
const headers = ['ishikawa-beta', 'ishikawa'];

export const lexIshikawa = (text: string): TokenArrays =>
  lexByModes(
    new HandLexer<'line'>(text, 'line'),
    {
      line(lexer) {
        if (takeSpace(lexer, token)) return true;
        const header = headers.find((word) => wordStandsAt(text, lexer.at, word));
        if (header) lexer.emit(token.ISHIKAWA, lexer.at + header.length);
        else lexer.emit(token.TEXT, lineEndAt(text, lexer.at));
        return true;
      },
    },
    new Map([['line', token.EOF]]),
    { end: token.$end, invalid: token.$end },
  );
