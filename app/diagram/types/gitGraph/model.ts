import type { DocumentTexts } from '../../kit/reading/document-texts';
import type { Repository } from './repository';

export type GitDirection = 'LR' | 'TB' | 'BT';

export interface GitGraphModel extends DocumentTexts {
  readonly type: 'gitGraph';
  direction: GitDirection;
  readonly repository: Repository;
}
