import { hiddenTokens } from '../../kit/reading/table-grammar';
import type { TokenDef } from '../../kit/reading/table-tokenizer';
import {
  accDescrToken,
  accTitleToken,
  keywordToken,
  newlineToken,
  numberToken,
  stringToken,
  titleTokenExcept,
  literalToken,
} from '../../kit/reading/table-tokens';
import { isNameCode } from '../../kit/reading/unicode-letters';

/** The name of an axis or a curve: letters and digits, and inside it "-". */
const name: TokenDef<'ID'> = {
  name: 'ID',
  match(source, at) {
    if (!isNameCode(source.charCodeAt(at))) return -1;
    let end = at;
    for (let index = at; ; index++) {
      if (isNameCode(source.charCodeAt(index))) end = index + 1;
      else if (source.charAt(index) !== '-') return end;
    }
  },
};

/** A word that may also begin a name. */
const word = <const Word extends string>(text: Word) => literalToken(text, name);

export const radarTokens = [
  literalToken('radar-beta:'),
  { ...keywordToken('radar-beta'), longer: [name] },
  word('showLegend'),
  word('graticule'),
  word('curve'),
  word('ticks'),
  word('axis'),
  word('max'),
  word('min'),
  literalToken(':'),
  literalToken(','),
  literalToken('['),
  literalToken(']'),
  literalToken('{'),
  literalToken('}'),
  { name: 'GRATICULE', pattern: /circle|polygon/, first: 'cp', longer: [name] } as const,
  { name: 'BOOLEAN', pattern: /true|false/, first: 'tf', longer: [name] } as const,
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/-*[^\s\-:,[\]{}"'%]/),
  numberToken('NUMBER'),
  stringToken,
  name,
  newlineToken,
  ...hiddenTokens,
];
