import { tokenNumbers } from '../../kit/reading/token-arrays';

const names = [
  '$end',
  'INVALID',
  'NL',
  'SD',
  'DESCR',
  '-->',
  'HIDE_EMPTY',
  'scale',
  'WIDTH',
  'COMPOSIT_STATE',
  'STRUCT_START',
  'STRUCT_STOP',
  'STATE_DESCR',
  'AS',
  'ID',
  'FORK',
  'JOIN',
  'CHOICE',
  'CONCURRENT',
  'note',
  'NOTE_TEXT',
  'acc_title',
  'acc_title_value',
  'acc_descr',
  'acc_descr_value',
  'acc_descr_multiline_value',
  'CLICK',
  'STRING',
  'HREF',
  'classDef',
  'CLASSDEF_ID',
  'DEFAULT_CLASSDEF_ID',
  'CLASSDEF_STYLEOPTS',
  'DEFAULT',
  'style',
  'STYLE_IDS',
  'STYLEDEF_STYLEOPTS',
  'class',
  'CLASSENTITY_IDS',
  'STYLECLASS',
  'direction_tb',
  'direction_bt',
  'direction_rl',
  'direction_lr',
  'EDGE_STATE',
  'STYLE_SEPARATOR',
  'left_of',
  'right_of',
] as const;

export const token = tokenNumbers(names);

/** A character that no rule takes where the language begins no group: an unexpected token, not a lexical error. */
export const strayToken = names.length;

/** What messages call the tokens. */
export const tokenNames: readonly string[] = [...names, 'INVALID'];
