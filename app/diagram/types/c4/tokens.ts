import { tokenNumbers } from '../../kit/reading/token-arrays';
import { macros } from './macros';

const ownNames = [
  '$end',
  'INVALID',
  'direction_tb',
  'direction_bt',
  'direction_rl',
  'direction_lr',
  'title',
  'accDescription',
  'acc_title',
  'acc_title_value',
  'acc_descr',
  'acc_descr_value',
  'acc_descr_multiline_value',
  'NEWLINE',
  'C4_CONTEXT',
  'C4_CONTAINER',
  'C4_COMPONENT',
  'C4_DYNAMIC',
  'C4_DEPLOYMENT',
  'EOF_IN_STRUCT',
  'ATTRIBUTE_EMPTY',
  'STR',
  'STR_KEY',
  'STR_VALUE',
  'LBRACE',
  'RBRACE',
  'EOF',
] as const;

export const token = tokenNumbers(ownNames);

const macroNames = Array.from(new Set(Array.from(macros.values(), (macro) => macro.token)));

/** What messages call the tokens. */
export const tokenNames: readonly string[] = [...ownNames, ...macroNames];

/** The tokens of the words that arguments follow. */
export const macroTokens: ReadonlyMap<string, number> = new Map(
  Array.from(macros, ([word, macro]) => [word, ownNames.length + macroNames.indexOf(macro.token)]),
);

export const isMacro = (kind: number): boolean => kind >= ownNames.length;

export const headerTokens: ReadonlyMap<string, number> = new Map([
  ['C4Context', token.C4_CONTEXT],
  ['C4Container', token.C4_CONTAINER],
  ['C4Component', token.C4_COMPONENT],
  ['C4Dynamic', token.C4_DYNAMIC],
  ['C4Deployment', token.C4_DEPLOYMENT],
]);
