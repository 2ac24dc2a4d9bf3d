import { insertNewlineContinueMarkupCommand } from '@codemirror/lang-markdown';
import {
  ChangeSet,
  type ChangeSpec,
  type EditorState,
  type Extension,
  Prec,
  type StateCommand,
  type Transaction,
} from '@codemirror/state';
import { keymap } from '@codemirror/view';

import { dedentItems, indentItems } from './list-indent';
import { beginsWithDate } from './list-numbers';

const continueMarkup = insertNewlineContinueMarkupCommand({ nonTightLists: false });

/** The kit continues "[ ]" and "[x]" items with a fresh box; it is shown a started quest as an open one. */
function withOpenBoxes(state: EditorState): EditorState {
  const boxes = new Set<number>();
  for (const { head } of state.selection.ranges) {
    const line = state.doc.lineAt(head);
    const opening = /^[\s>]*[-*+][ \t]+\[(?=\/\])/.exec(line.text)?.[0];
    if (opening !== undefined) boxes.add(line.from + opening.length);
  }
  const changes = Array.from(boxes, (from) => ({ from, to: from + 1, insert: ' ' }));
  return changes.length === 0 ? state : state.update({ changes }).state;
}

/** The blank lines that the kit puts between items that already had one between them. */
function blankLines({ changes }: Transaction): ChangeSpec[] {
  const blank: ChangeSpec[] = [];
  changes.iterChanges((_fromA, _toA, from, _to, inserted) => {
    if (inserted.lines < 3 || inserted.line(1).length > 0) return;
    const second = inserted.line(2);
    if (/^[\s>]*$/.test(second.text)) blank.push({ from: from + 1, to: from + second.to + 1 });
  });
  return blank;
}

/** Enter continues the list or quote, or leaves it from an empty item. */
export const continueList: StateCommand = ({ state, dispatch }) => {
  const { ranges } = state.selection;
  if (state.readOnly || ranges.some(({ head }) => beginsWithDate(state.doc.lineAt(head).text))) {
    return false;
  }
  const continued: Transaction[] = [];
  continueMarkup({ state: withOpenBoxes(state), dispatch: (tr) => continued.push(tr) });
  const [tr] = continued;
  if (!tr) return false;
  const tighter = ChangeSet.of(blankLines(tr), tr.newDoc.length);
  dispatch(
    state.update({
      changes: tr.changes.compose(tighter),
      selection: tr.newSelection.map(tighter),
      scrollIntoView: true,
      userEvent: 'input',
    }),
  );
  return true;
};

const prefix = /^([ \t]*)(?:[-*+]|\d+[.)])[ \t]+(?:\[[ xX/]\][ \t]?)?$/;

/** Backspace right after an item's marker or box takes both away at once. */
export const removePrefix: StateCommand = ({ state, dispatch }) => {
  const { ranges, main } = state.selection;
  if (state.readOnly || ranges.length > 1 || !main.empty) return false;
  const line = state.doc.lineAt(main.head);
  const indent = prefix.exec(state.sliceDoc(line.from, main.head))?.[1];
  if (indent === undefined) return false;
  const from = line.from + indent.length;
  dispatch(
    state.update({
      changes: { from, to: main.head },
      selection: { anchor: from },
      scrollIntoView: true,
      userEvent: 'delete.backward',
    }),
  );
  return true;
};

export const listKeys: Extension = Prec.highest(
  keymap.of([
    { key: 'Enter', run: continueList },
    { key: 'Backspace', run: removePrefix },
    { key: 'Tab', run: indentItems, shift: dedentItems },
  ]),
);
