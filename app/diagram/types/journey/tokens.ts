import { tokenNumbers } from '../../kit/reading/token-arrays';

/** As errors name them. */
export const tokenNames = [
  '$end',
  'EOF',
  'INVALID',
  'NEWLINE',
  'journey',
  'title',
  'acc_title',
  'acc_title_value',
  'acc_descr',
  'acc_descr_value',
  'acc_descr_multiline_value',
  'section',
  'taskName',
  'taskData',
  ':',
] as const;

export const token = tokenNumbers(tokenNames);
