import { syntaxTree } from '@codemirror/language';
import {
  type ChangeSpec,
  EditorState,
  type Extension,
  type Line,
  type Transaction,
} from '@codemirror/state';

import { dividerLabel, isBlank } from '~/grammar/lines';

import { contentStart, continuedSigns } from '../lists/list-items';
import { codeAt, withSelectionRead } from '../markdown';
import { isFence, looksLikeFence } from './code-lines';
import { fencesAround } from './half-fences';
import { isDropped, putOverSelection, putText } from './put-text';

/** Whether the line is drawn as a rule, with a name or without, or holds an end of a comment. */
function isRule(state: EditorState, { from, text }: Line): boolean {
  if (dividerLabel(text) !== null) return true;
  const { name } = syntaxTree(state).resolveInner(from + text.search(/\S|$/), 1);
  return name === 'HorizontalRule' || (name === 'CommentBlock' && /<!--|-->/.test(text));
}

/**
 * The line break between a fence or a rule and other words stays. Below a drawing it can't even be seen. A rule without a name
 * goes as a whole when the cursor stands beside it, and so does a line of blanks above a fence: as deep as these it would close
 * nothing.
 */
const keepBreaks = EditorState.transactionFilter.of((tr) => {
  const { doc, selection } = tr.startState;
  if (!selection.main.empty || !tr.isUserEvent('delete')) return tr;
  let joined: readonly Line[] = [];
  tr.changes.iterChanges((from, to, _from, _to, inserted) => {
    const [above, below] = [doc.lineAt(from), doc.lineAt(to)];
    const isJoined =
      below.number === above.number + 1 &&
      inserted.length === 0 &&
      from > above.from &&
      !isBlank(doc.sliceString(to, below.to));
    if (isJoined) joined = [above, below];
  });
  const [above, below] = joined;
  if (!above || !below) return tr;
  const words = contentStart(below.text);
  const isEmpty = above.text.trim() === continuedSigns(below.text.slice(0, words)).trim();
  if (isEmpty && isFence(tr.startState, below)) {
    const changes = { from: above.from, to: below.from };
    const selection = { anchor: above.from + words };
    return { changes, selection, scrollIntoView: true, userEvent: 'delete' };
  }
  if (isBlank(above.text)) return tr;
  if (joined.some((line) => isFence(tr.startState, line))) return [];
  const rule = joined.find((line) => isRule(tr.startState, line));
  if (!rule) return tr;
  const isTaken = !/[^\s*_-]/.test(rule.text) && doc.lineAt(selection.main.head).from !== rule.from;
  if (!isTaken) return [];
  const isAbove = rule.from === above.from;
  return {
    changes: { from: isAbove ? above.from : above.to, to: isAbove ? below.from : below.to },
    scrollIntoView: true,
    userEvent: 'delete',
  };
});

/** The same where selected words go together with the line break beside a fence, or others take their place. */
const keepSelectedBreaks = EditorState.transactionFilter.of((tr) => {
  const { startState: state, newDoc } = tr;
  const { from, to } = state.selection.main;
  const [above, below] = [state.doc.lineAt(from), state.doc.lineAt(to)];
  const put = putOverSelection(tr);
  if (!put || above.number === below.number) return tr;
  const isBehind = from === above.to && from > above.from && isFence(state, above);
  const isBefore = to <= below.from + contentStart(below.text) && isFence(state, below);
  const isJoinedAbove = !isBlank(newDoc.sliceString(put.start, newDoc.lineAt(put.start).to));
  const isParted = isBehind && isJoinedAbove;
  const parted = isParted ? [{ from: put.start, insert: state.lineBreak }] : [];
  if (!isBefore) return isParted ? [tr, { changes: parted, sequential: true }] : tr;
  const start = Math.max(newDoc.lineAt(put.end).from, isParted ? put.start : 0);
  const isJoinedBelow = !isBlank(newDoc.sliceString(start, put.end));
  // Enter takes the blanks beside the selection, too.
  const signs = below.from + contentStart(below.text);
  const lead = state.sliceDoc(below.from, Math.min(put.to, signs));
  const changes = isJoinedBelow
    ? { from: put.end, insert: state.lineBreak + lead }
    : { from: start, to: put.end, insert: lead };
  return [tr, { changes: [...parted, changes], sequential: true }];
});

/** Whether a change before a fence parts its block: where it stands then it is none, or the other one opens code of its own. */
function partsBlock({ changes, startState: state }: Transaction, place: number): boolean {
  const code = codeAt(state, state.doc.lineAt(place).to);
  if (!code) return false;
  const [from, to] = [changes.mapPos(code.from, 1), changes.mapPos(code.to)];
  const selection = { anchor: to };
  const after = codeAt(
    withSelectionRead(state.update({ changes, selection, filter: false }).state),
    to,
  );
  return after?.from !== from || after.to !== to || after.getChildren('CodeMark').length < 2;
}

/** A first fence that leaves its quote or item takes the code along: its last one would make code of all that follows. */
const takeAlong = EditorState.transactionFilter.of((tr) => {
  const { startState: state, newDoc } = tr;
  const { doc, selection } = state;
  const { head, empty } = selection.main;
  if (!empty || !tr.isUserEvent('delete') || newDoc.lines !== doc.lines) return tr;
  const opened = doc.lineAt(head);
  const { opening, closing } = fencesAround(state, opened) ?? {};
  if (!opening || !closing || head > opening.from) return tr;
  const length = tr.changes.mapPos(opening.to) - tr.changes.mapPos(opening.from);
  if (length < opening.to - opening.from || !partsBlock(tr, head)) return tr;
  const { text: left } = newDoc.line(opened.number);
  // Without the blank behind an item's marker it would be none.
  if (!looksLikeFence(left)) return [];
  const last = doc.lineAt(closing.from);
  const [insert = ''] = /^[\s>]*/.exec(left) ?? [];
  const changes: ChangeSpec[] = [];
  for (let number = opened.number + 1; number <= last.number; number++) {
    const { from, text } = doc.line(number);
    const signs = Math.min(text.search(/[^\s>]|$/), closing.from - last.from);
    changes.push({ from, to: from + signs, insert });
  }
  return [tr, { changes }];
});

/**
 * A line of its own for what is written right before a fence, or behind the last one of a block; for what is dropped beside any
 * fence or rule. Null anywhere else.
 */
function roomBeside(
  state: EditorState,
  head: number,
  isDrop: boolean,
): { above: boolean; insert: string } | null {
  const line = state.doc.lineAt(head);
  if (!isFence(state, line) && !(isDrop && isRule(state, line))) return null;
  const start = line.from + contentStart(line.text);
  const above = head <= start;
  const isLast = line.from > (codeAt(state, line.to)?.from ?? line.from);
  const isBehind = isDrop || (isLast && /^([`~])\1*\s*$/.test(state.sliceDoc(start, head)));
  if (!above && !(isBehind && isBlank(state.sliceDoc(head, line.to)))) return null;
  // The rest stays in the quote or the item.
  const signs = continuedSigns(state.sliceDoc(line.from, Math.min(head, start)));
  return { above, insert: state.lineBreak + signs };
}

const giveRoom = EditorState.transactionFilter.of((tr) => {
  const put = putText(tr);
  const isDrop = isDropped(tr);
  if (!put || put.from < put.to) return tr;
  const { startState: state } = tr;
  const written = put.text.toString();
  const room = roomBeside(state, put.from, isDrop);
  if (!room || (isBlank(written) && !(room.above && partsBlock(tr, put.from)))) return tr;
  // More backticks make a longer fence. Right before a whole block they begin other words.
  const isLonger = !isDrop && !/[^\s`~]/.test(written);
  const isWhole = Boolean(fencesAround(state, state.doc.lineAt(put.from))?.closing);
  if (isLonger && !(room.above && isWhole)) return tr;
  const end = put.text.line(room.above ? put.text.lines : 1).text;
  if (end === '' || (put.text.lines > 1 && state.lineBreak + end === room.insert)) return tr;
  const changes = { from: room.above ? put.end : put.start, insert: room.insert };
  return [tr, { changes, sequential: true }];
});

/** A last fence stands as deep as the first one: indented like the code above, it may close nothing. */
const levelFence = EditorState.transactionFilter.of((tr) => {
  const { startState: state, newDoc } = tr;
  const put = putText(tr);
  const code = put && /^[`~]$/.test(put.text.toString()) ? codeAt(state, put.from) : null;
  if (!put || !code) return tr;
  const opening = state.doc.lineAt(code.from);
  const line = newDoc.lineAt(put.end);
  const lead = continuedSigns(state.sliceDoc(opening.from, code.from));
  const [fence] = /^(?:`+|~+)/.exec(state.sliceDoc(code.from, opening.to)) ?? [];
  const isDeeper = line.text.startsWith(lead) && line.text.slice(lead.length).trimStart() === fence;
  const deeper = line.to - line.from - lead.length - (fence?.length ?? 0);
  if (!isDeeper || deeper === 0 || opening.from === line.from) return tr;
  const from = line.from + lead.length;
  return [tr, { changes: { from, to: from + deeper }, sequential: true }];
});

/** Keeps a fence alone on its line, or it would be none any more, and all that follows would become code. */
export const fenceEdges: Extension = [
  keepBreaks,
  keepSelectedBreaks,
  takeAlong,
  giveRoom,
  levelFence,
];
