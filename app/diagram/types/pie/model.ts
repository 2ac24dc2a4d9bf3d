import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface PieModel extends DocumentTexts {
  readonly type: 'pie';
  /** The legend tells the values. */
  showData: boolean;
  /** Values by label, in the order in which they were written. */
  readonly sections: Map<string, number>;
}

export const newPieModel = (): PieModel => ({ type: 'pie', showData: false, sections: new Map() });

/** The first value of a label stays. */
export function addSection({ sections }: PieModel, label: string, value: number): void {
  if (value < 0) {
    const message =
      `"${label}" has invalid value: ${value}. ` +
      'Negative values are not allowed in pie charts. All slice values must be >= 0.';
    throw new DravikError(message, 'semantic', { type: 'pie' });
  }
  if (!sections.has(label)) sections.set(label, value);
}
