import { isolateHistory } from '@codemirror/commands';
import {
  Annotation,
  ChangeSet,
  EditorState,
  type Extension,
  type SelectionRange,
  StateField,
  type Text,
  Transaction,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { mergeText } from '~/base/line-merge';
import { textChanges, type TextChange } from '~/base/text-change';
import type { VaultSession } from '~/vault/session';

import { afterComposing } from './after-composing';
import { readChanges } from './others-changes';
import { undoBesideOthers } from './undo-beside-others';

/** On a change that came from the file, through the scroll's shared text. */
const externalReload = Annotation.define<boolean>();
/** On a change that the user made in another pane's editor of the same scroll. */
const syncedEdit = Annotation.define<boolean>();

/** Whether a transaction only brings into this editor what the scroll's shared text knows already. */
const isCopy = (tr: Transaction): boolean =>
  tr.annotation(externalReload) === true || tr.annotation(syncedEdit) === true;

/** Whether the user changed the text here, and not in another pane or another program. */
export const isOwnEdit = (transactions: readonly Transaction[]): boolean =>
  transactions.some((tr) => tr.docChanged && !isCopy(tr));

/**
 * Texts that an editor shows otherwise for now. Changes that touch what an input method composes there wait, or it would
 * write its syllable once more; and the user may have an empty line more. What he writes goes on from `shown`.
 */
const heldBack = new WeakMap<EditorView, { readonly shown: string; readonly text: string }>();

/** The scroll's text as the user writes it in this editor, with what is held back there. */
export function writtenText(view: EditorView): Text | string {
  const { doc } = view.state;
  const held = heldBack.get(view);
  return held ? (mergeText(held.shown, doc.toString(), held.text) ?? doc) : doc;
}

const openEditors = new WeakMap<VaultSession, Map<string, Set<EditorView>>>();

function editorsOf(session: VaultSession, path: string): Set<EditorView> {
  const paths = openEditors.get(session) ?? new Map<string, Set<EditorView>>();
  openEditors.set(session, paths);
  const editors = paths.get(path) ?? new Set();
  paths.set(path, editors);
  return editors;
}

/** Lets an editor follow the other panes that show its scroll. Returns the way to leave them. */
export function joinPanes(view: EditorView, session: VaultSession, path: string): () => void {
  const editors = editorsOf(session, path);
  const [first] = editors;
  if (first) showWritten(view, first);
  editors.add(view);
  return () => {
    editors.delete(view);
    if (editors.size === 0) openEditors.get(session)?.delete(path);
  };
}

const copied = [syncedEdit.of(true), Transaction.addToHistory.of(false)];

/** Gives an editor the text that is written in another one. */
function showWritten(view: EditorView, from: EditorView): void {
  const changes = textChanges(view.state.doc.toString(), writtenText(from).toString());
  heldBack.delete(view);
  if (changes.length > 0) view.dispatch({ changes, annotations: copied });
}

/** Whether the cursor stands where the user typed last in this editor, and not where he only went. */
const isWriting = StateField.define<boolean>({
  create: () => false,
  update(was, tr) {
    if (tr.annotation(externalReload)) return was;
    return tr.docChanged ? !isCopy(tr) : was && !tr.selection;
  },
});

/**
 * Where the cursor is after somebody wrote on right behind it: at the end of that, since between the halves of their
 * word the next Enter would tear it in two. It stays in its line.
 */
function behindOthers({ selection }: EditorState, changes: ChangeSet): { anchor: number } | null {
  const { head, empty } = selection.main;
  let anchor: number | null = null;
  changes.iterChanges((from, to, start, _end, text) => {
    if (from === head && to === head) anchor = start + text.line(1).length;
  }, true);
  return empty && anchor !== null ? { anchor } : null;
}

/**
 * Where selected words are replaced from elsewhere, the kit ends the selection before its start: what is typed next would
 * take all between them away.
 */
const orderedSelection = EditorState.transactionFilter.of((tr) => {
  const { from, to } = tr.newSelection.main;
  return from > to ? [tr, { selection: { anchor: from }, sequential: true }] : tr;
});

/** The editor whose selected text the user drags. */
let dragged: EditorView | null = null;

/** Moves text that is dragged from one pane to another of the same scroll, where the kit would only copy it. */
const movedText = (session: VaultSession, path: string): Extension => [
  EditorView.domEventObservers({
    dragstart({ target }, view) {
      const isPicture = target instanceof HTMLElement && target.draggable;
      dragged = isPicture ? null : view;
    },
    dragend: () => void (dragged = null),
  }),
  EditorView.domEventHandlers({
    drop(event, view) {
      const source = dragged;
      const text = event.dataTransfer?.getData('Text') ?? '';
      const isCopied = event.ctrlKey || event.altKey || view.state.readOnly || text === '';
      if (!source || source === view || isCopied) return false;
      if (!editorsOf(session, path).has(source) || !source.state.doc.eq(view.state.doc))
        return false;
      const { from, to } = source.state.selection.main;
      const place = view.posAtCoords({ x: event.clientX, y: event.clientY }, false);
      const changes = view.state.changes([
        { from, to },
        { from: place, insert: text },
      ]);
      view.focus();
      // As if it had been dragged from here.
      view.dispatch({ selection: { anchor: from, head: to } });
      view.dispatch({
        changes,
        selection: { anchor: changes.mapPos(place, -1), head: changes.mapPos(place, 1) },
        userEvent: 'move.drop',
      });
      return true;
    },
  }),
];

/**
 * Repeats what the user does in one pane in all others that show the scroll, and shows what was held back once
 * nothing is composed any more.
 */
export const paneSync = (session: VaultSession, path: string): Extension => [
  isWriting,
  undoBesideOthers,
  orderedSelection,
  movedText(session, path),
  EditorView.updateListener.of(({ view, transactions }) => {
    for (const tr of transactions) {
      if (!tr.docChanged || isCopy(tr)) continue;
      for (const other of editorsOf(session, path)) {
        if (other === view) continue;
        // Texts that differ have no places in common.
        if (heldBack.has(view) || heldBack.has(other)) showWritten(other, view);
        else {
          const selection = behindOthers(other.state, tr.changes) ?? undefined;
          other.dispatch({ changes: tr.changes, selection, annotations: copied });
        }
      }
      if (heldBack.has(view) && writtenText(view).toString() === view.state.doc.toString()) {
        heldBack.delete(view);
      }
    }
  }),
  afterComposing(showHeldBack),
];

function showHeldBack(view: EditorView): void {
  if (heldBack.has(view) && !view.composing) reloadBody(view, writtenText(view).toString());
}

/**
 * Who has typed a blank goes on right behind it. What others write there gets one of its own, or the next word would stick
 * to theirs. Returns whether it needed one.
 */
function keepApart(view: EditorView, before: Text, head: number): boolean {
  const { doc, selection } = view.state;
  const isBetween = (text: Text, at: number) =>
    /^[^\S\n]\S$/.test(text.sliceString(at - 1, at + 1));
  const from = selection.main.head;
  if (!isBetween(doc, from) || isBetween(before, head)) return false;
  const annotations = [externalReload.of(true), Transaction.addToHistory.of(false)];
  view.dispatch({ changes: { from, insert: ' ' }, annotations });
  return true;
}

/** Who is about to begin a line does so below those that came in from elsewhere, not before their first word. */
function followEmptyLine(view: EditorView, before: Text): void {
  const { doc, selection } = view.state;
  const { head } = selection.main;
  const { number, from, text } = doc.lineAt(head);
  if (text === '') return;
  const old = new Set(before.iterLines());
  for (let next = number + Number(from < head); next <= doc.lines; next++) {
    const line = doc.line(next);
    if (!old.has(line.text)) continue;
    const selection = { anchor: line.from };
    if (line.text === '') view.dispatch({ selection, annotations: externalReload.of(true) });
    return;
  }
}

/** A line without the number of its item, which others may have counted anew. */
const uncounted = (line: string): string => line.replace(/^([\s>]*)\d+(?=[.)]\s)/, '$1');

/** Keeps the cursor, or the selected words, in their line when that was moved: the user would write on in another one. */
function followLine(view: EditorView, before: Text, { anchor, head }: SelectionRange): void {
  const { doc, selection } = view.state;
  const line = before.lineAt(head);
  if (line.text === '' && anchor === head) followEmptyLine(view, before);
  const text = uncounted(line.text);
  if (text.trim() === '' || uncounted(doc.lineAt(selection.main.head).text) === text) return;
  if (anchor < line.from || anchor > line.to) return;
  const placeIn = (all: Text) => {
    const lines = Array.from(all.iterLines(), uncounted);
    return lines.indexOf(text) === lines.lastIndexOf(text) ? lines.indexOf(text) : -1;
  };
  const place = placeIn(doc);
  if (place < 0 || placeIn(before) < 0) return;
  const next = doc.line(place + 1);
  // Its number may be longer now.
  const placeOf = (at: number) => (at === line.from ? next.from : at + next.to - line.to);
  const range = { anchor: placeOf(anchor), head: placeOf(head) };
  view.dispatch({ selection: range, annotations: externalReload.of(true) });
}

/**
 * Keeps the cursor behind the word that the user is writing. Two texts alone don't tell which of several like it that
 * is, or whether it was moved or replaced: then the change may leave the cursor behind all that came in.
 */
function followWord(view: EditorView, before: Text, head: number): void {
  const { doc, selection } = view.state;
  const wordBefore = (text: Text, at: number) => {
    const line = text.lineAt(at);
    return /(\S+)(\s*)$/.exec(line.text.slice(0, at - line.from)) ?? [];
  };
  const [, word, blanks = ''] = wordBefore(before, head);
  const now = selection.main.head;
  if (word === undefined || wordBefore(doc, now)[1]?.endsWith(word)) return;
  const text = doc.toString();
  const [nearest] = Array.from(text.matchAll(/\S+/g))
    .filter(([other]) => other === word)
    .map(({ index }) => index + word.length)
    .toSorted((one, other) => Math.abs(one - now) - Math.abs(other - now));
  if (nearest === undefined) return;
  const anchor = nearest + (text.startsWith(blanks, nearest) ? blanks.length : 0);
  view.dispatch({ selection: { anchor }, annotations: externalReload.of(true) });
}

/**
 * Words that come in among blanks could stand before any of them. Who has just typed one writes on before what others
 * added.
 */
function behindCursor(change: TextChange, doc: Text, head: number): TextChange {
  const { from, to, insert } = change;
  const blanks = from === to && from < head ? doc.sliceString(from, Math.min(head, from + 9)) : '';
  const isAmong = /^[^\S\n]+$/.test(blanks) && from + blanks.length === head;
  if (!isAmong || insert.includes('\n') || !insert.startsWith(blanks)) return change;
  return { from: head, to: head, insert: insert.slice(blanks.length) + blanks };
}

/**
 * Others may write in the empty last line in which the user is about to write: he gets one of his own behind it, which
 * is saved with his first letter.
 */
function withOwnLine(view: EditorView, text: string): string {
  const { doc, selection, readOnly } = view.state;
  const isAtEnd = selection.main.empty && selection.main.head === doc.length;
  const isWaiting = isAtEnd && doc.line(doc.lines).length === 0 && view.hasFocus && !readOnly;
  return isWaiting && text !== '' && !text.endsWith('\n') ? `${text}\n` : text;
}

/**
 * Takes in a text that came from the file. Only what differs is replaced, so the cursor keeps its place. What the
 * user asked for elsewhere can be undone here, too.
 */
export function reloadBody(view: EditorView, text: string, isByUser = false): void {
  heldBack.delete(view);
  const { doc, selection } = view.state;
  const line = view.composing ? doc.lineAt(selection.main.head) : null;
  const isComposed = ({ from, to }: TextChange) =>
    line !== null && from <= line.to && to >= line.from;
  const next = withOwnLine(view, text);
  const changes = textChanges(doc.toString(), next).map((change) =>
    behindCursor(change, doc, selection.main.head),
  );
  const shown = changes.filter((change) => !isComposed(change));
  // What others wrote is no step that the user could take back. What they took away is: there may be no other way
  // to get it again.
  const { added, replaced } = isByUser
    ? { added: ChangeSet.empty(doc.length), replaced: ChangeSet.of(shown, doc.length) }
    : readChanges(doc, shown);
  const [reload, alone] = [externalReload.of(true), isolateHistory.of('full')];
  const unnoted = Transaction.addToHistory.of(false);
  if (!added.empty) {
    // Lines that come in before the one that the user is about to write push it down, and the cursor with it.
    const { head } = selection.main;
    const isPushed =
      doc.lineAt(head).from === head &&
      shown.some(({ from, to, insert }) => from === head && to === head && insert.endsWith('\n'));
    const place = view.state.field(isWriting, false) ? null : behindOthers(view.state, added);
    view.dispatch({
      changes: added,
      selection: isPushed ? selection.map(added, 1) : (place ?? undefined),
      annotations: [reload, unnoted],
    });
  }
  if (!replaced.empty) view.dispatch({ changes: replaced, annotations: [reload, alone] });
  if (!line) followLine(view, doc, selection.main);
  const isGoingOn = !line && selection.main.empty && view.state.field(isWriting, false) === true;
  if (isGoingOn) followWord(view, doc, selection.main.head);
  const isApart = isGoingOn && keepApart(view, doc, selection.main.head);
  // A line or blank of his own counts as typed here, once the user types.
  if (next !== text || isApart) heldBack.set(view, { shown: text, text });
  else if (shown.length < changes.length) {
    heldBack.set(view, { shown: view.state.doc.toString(), text });
  }
}
