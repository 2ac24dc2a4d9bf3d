import { Annotation, type ChangeSpec, type Extension, Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import type { VaultSession } from '~/vault/session';

import { smallestChange } from './smallest-change';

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

const openEditors = new WeakMap<VaultSession, Map<string, Set<EditorView>>>();

function editorsOf(session: VaultSession, path: string): Set<EditorView> {
  const paths = openEditors.get(session) ?? new Map<string, Set<EditorView>>();
  openEditors.set(session, paths);
  const editors = paths.get(path) ?? new Set();
  paths.set(path, editors);
  return editors;
}

function copyInto(view: EditorView, changes: ChangeSpec): void {
  const annotations = [syncedEdit.of(true), Transaction.addToHistory.of(false)];
  view.dispatch({ changes, annotations });
}

/** Lets an editor follow the other panes that show its scroll. Returns the way to leave them. */
export function joinPanes(view: EditorView, session: VaultSession, path: string): () => void {
  const editors = editorsOf(session, path);
  const [first] = editors;
  if (first && !first.state.doc.eq(view.state.doc)) {
    copyInto(view, { from: 0, to: view.state.doc.length, insert: first.state.doc });
  }
  editors.add(view);
  return () => {
    editors.delete(view);
    if (editors.size === 0) openEditors.get(session)?.delete(path);
  };
}

/** Repeats what the user does in one pane in all others that show the scroll. */
export const paneSync = (session: VaultSession, path: string): Extension =>
  EditorView.updateListener.of(({ view, transactions }) => {
    for (const tr of transactions) {
      if (!tr.docChanged || isCopy(tr)) continue;
      for (const other of editorsOf(session, path)) {
        if (other !== view) copyInto(other, tr.changes);
      }
    }
  });

/** Takes in a text that came from the file. Only what differs is replaced, so the cursor keeps its place. */
export function reloadBody(view: EditorView, body: string): void {
  const text = view.state.doc.toString();
  if (text === body) return;
  const changes = smallestChange(text, body);
  view.dispatch({ changes, annotations: externalReload.of(true) });
}
