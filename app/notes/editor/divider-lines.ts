import { Decoration } from '@codemirror/view';

import { dividerLabel } from '~/grammar/lines';

import { drawnLines } from './drawn-lines';
import { isInCode } from './markdown';
import { RuleWidget } from './preview-widgets';

/** Draws "--- 오후 ---" as a line across the page with the label in its middle. */
export const dividerLines = drawnLines(({ state, visibleRanges }) => {
  const heads = state.selection.ranges.map(({ head }) => state.doc.lineAt(head).number);
  const dividers = visibleRanges.flatMap(({ from, to }) => {
    const found = [];
    for (let at = from; at <= to;) {
      const line = state.doc.lineAt(at);
      const label = heads.includes(line.number) ? null : dividerLabel(line.text);
      if (label !== null && !isInCode(state, line.to)) {
        found.push(Decoration.replace({ widget: new RuleWidget(label) }).range(line.from, line.to));
      }
      at = line.to + 1;
    }
    return found;
  });
  return Decoration.set(dividers);
});
