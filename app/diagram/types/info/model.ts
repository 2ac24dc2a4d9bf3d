import type { DocumentTexts } from '../../kit/reading/document-texts';

/** A card that names the engine needs no more than its texts. */
export interface InfoModel extends DocumentTexts {
  readonly type: 'info';
}
