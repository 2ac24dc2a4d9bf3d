import { tokenNumbers } from '../../kit/reading/token-arrays';

/** As errors name them. */
export const tokenNames = [
  '$end',
  'EOF',
  'INVALID',
  'NEWLINE',
  'timeline',
  'timeline_lr',
  'timeline_td',
  'title',
  'acc_title',
  'acc_title_value',
  'acc_descr',
  'acc_descr_value',
  'acc_descr_multiline_value',
  'section',
  'period',
  'event',
] as const;

export const token = tokenNumbers(tokenNames);
