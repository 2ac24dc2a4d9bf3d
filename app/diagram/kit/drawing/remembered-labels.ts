import type { StyleBits, TextMeasurer } from '../../engine/text-style';
import { layoutLabel } from './label-layout';
import type { LabelLayout } from './label-types';

export type LabelMaker = (
  text: string,
  isMarkdown: boolean,
  size: number,
  maxWidth: number,
  style?: StyleBits,
) => LabelLayout;

/** Lays out labels once for all builds of a render: most of them come out the same in each. */
export function rememberLabels(measurer: TextMeasurer): LabelMaker {
  const labels = new Map<string, LabelLayout>();
  return (text, isMarkdown, size, maxWidth, style = 0) => {
    const key = `${isMarkdown} ${size} ${maxWidth} ${style} ${text}`;
    let label = labels.get(key);
    if (!label) {
      label = layoutLabel(text, isMarkdown, measurer, size, maxWidth, style);
      labels.set(key, label);
    }
    return label;
  };
}
