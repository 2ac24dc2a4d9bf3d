import { tokenNumbers } from '../../kit/reading/token-arrays';
import { arrows, type MessageLine } from './arrows';

/** What messages call the tokens. "stray" is text that is passed over where a statement could begin. */
const names = [
  '$end',
  'INVALID',
  'stray',
  'NEWLINE',
  'SD',
  'restOfLine',
  'NUM',
  'ACTOR',
  'AS',
  'CONFIG_START',
  'CONFIG_CONTENT',
  'CONFIG_END',
  'TXT',
  'acc_title',
  'acc_title_value',
  'acc_descr',
  'acc_descr_value',
  'acc_descr_multiline_value',
  ',',
  '+',
  '-',
  '()',
  'create',
  'box',
  'end',
  'autonumber',
  'off',
  'activate',
  'deactivate',
  'title',
  'legacy_title',
  'loop',
  'rect',
  'opt',
  'alt',
  'par',
  'par_over',
  'critical',
  'break',
  'option',
  'and',
  'else',
  'participant',
  'participant_actor',
  'destroy',
  'note',
  'over',
  'links',
  'link',
  'properties',
  'details',
  'left_of',
  'right_of',
  ...arrows.map(({ name }) => name),
] as const;

export const token = tokenNumbers(names);

export const arrowTokens: ReadonlyMap<string, number> = new Map(
  arrows.map(({ sign, name }) => [sign, token[name]]),
);
/** What a message looks like, by the token of its arrow. */
export const messageLines: ReadonlyMap<number, MessageLine> = new Map(
  arrows.map(({ name, line }) => [token[name], line]),
);

export const tokenNames: readonly string[] = names.map((name) =>
  name === 'stray' ? 'INVALID' : name,
);
