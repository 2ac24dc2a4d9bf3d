import type { TokenDef } from '../../kit/reading/table-tokenizer';
import { hiddenTokens } from '../../kit/reading/table-grammar';
import {
  accDescrToken,
  accTitleToken,
  keywordToken,
  newlineToken,
  stringToken,
  titleTokenExcept,
  literalToken,
} from '../../kit/reading/table-tokens';
import { isNameCode } from '../../kit/reading/unicode-letters';

/** The name of a branch: letters and digits, and inside it "-", "." and "/". */
const reference: TokenDef<'REFERENCE'> = {
  name: 'REFERENCE',
  match(source, at) {
    if (!isNameCode(source.charCodeAt(at))) return -1;
    let end = at;
    for (let index = at; ; index++) {
      const char = source.charAt(index);
      if (char === '-' || isNameCode(char.charCodeAt(0))) end = index + 1;
      else if (char !== '.' && char !== '/') return end;
    }
  },
};

/** A word that may also begin a name. */
const word = <const Word extends string>(text: Word) => literalToken(text, reference);

export const gitGraphTokens = [
  word('cherry-pick'),
  literalToken('gitGraph:'),
  word('HIGHLIGHT'),
  { ...keywordToken('gitGraph'), longer: [reference] },
  word('checkout'),
  word('REVERSE'),
  literalToken('parent:'),
  word('commit'),
  word('NORMAL'),
  word('branch'),
  literalToken('order:'),
  word('switch'),
  literalToken('type:'),
  word('merge'),
  literalToken('msg:'),
  literalToken('tag:'),
  literalToken('id:'),
  word('LR'),
  word('TB'),
  word('BT'),
  literalToken(':'),
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/[-./\w]*[-\w]/),
  { name: 'INT', pattern: /(?:0|[1-9]\d*)(?!\.)/, first: '0123456789' } as const,
  stringToken,
  newlineToken,
  ...hiddenTokens,
  reference,
];
