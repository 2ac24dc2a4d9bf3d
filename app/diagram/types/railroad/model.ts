import type { DocumentTexts } from '../../kit/reading/document-texts';
import type { Expression } from './notations/expression';

export interface RailroadRule {
  readonly name: string;
  readonly definition: Expression;
}

export interface RailroadModel extends DocumentTexts {
  readonly type: 'railroad';
  readonly rules: readonly RailroadRule[];
}
