import { isWordCode } from '../../engine/character-tests';
import type { TokenDef } from '../../kit/reading/table-tokenizer';
import { hiddenTokens } from '../../kit/reading/table-grammar';
import {
  accDescrToken,
  accTitleToken,
  keywordToken,
  newlineToken,
  stringToken,
  titleTokenExcept,
} from '../../kit/reading/table-tokens';
import { isUnicodeLetter } from '../../kit/reading/unicode-letters';

const isNameCode = (code: number) => isWordCode(code) || isUnicodeLetter(code);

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
const word = <const Word extends string>(name: Word): TokenDef<Word> => ({
  name,
  pattern: name,
  longer: [reference],
});
const mark = <const Mark extends string>(name: Mark): TokenDef<Mark> => ({ name, pattern: name });

export const gitGraphTokens = [
  word('cherry-pick'),
  mark('gitGraph:'),
  word('HIGHLIGHT'),
  { ...keywordToken('gitGraph'), longer: [reference] },
  word('checkout'),
  word('REVERSE'),
  mark('parent:'),
  word('commit'),
  word('NORMAL'),
  word('branch'),
  mark('order:'),
  word('switch'),
  mark('type:'),
  word('merge'),
  mark('msg:'),
  mark('tag:'),
  mark('id:'),
  word('LR'),
  word('TB'),
  word('BT'),
  mark(':'),
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/[-./\w]*[-\w]/),
  { name: 'INT', pattern: /(?:0|[1-9]\d*)(?!\.)/, first: '0123456789' } as const,
  stringToken,
  newlineToken,
  ...hiddenTokens,
  reference,
];
