import { EditorState, type Extension } from '@codemirror/state';

/** An editor's state from a text in which "‹" and "›" hold the selection, or else the first "|" is the cursor. */
export function openSelected(text: string, extensions: Extension): EditorState {
  const isCursor = !text.includes('‹');
  const anchor = text.indexOf(isCursor ? '|' : '‹');
  return EditorState.create({
    doc: isCursor ? text.replace('|', '') : text.replace(/[‹›]/g, ''),
    selection: { anchor, head: isCursor ? anchor : text.indexOf('›') - 1 },
    extensions,
  });
}

/** The text of an editor, with "|" for the cursor. */
export function showCursor({ doc, selection }: EditorState): string {
  const { head } = selection.main;
  return `${doc.sliceString(0, head)}|${doc.sliceString(head)}`;
}
