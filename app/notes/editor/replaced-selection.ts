import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

function replaceSelection(view: EditorView, text: string): void {
  const { state } = view;
  const { from, to } = state.selection.main;
  const userEvent = text === '' ? 'delete.selection' : 'input.type';
  const write = () =>
    state.update(state.replaceSelection(text), { userEvent, scrollIntoView: true });
  // Plug-ins may have other plans, such as brackets around the selected words.
  const handlers = state.facet(EditorView.inputHandler);
  if (!handlers.some((handle) => handle(view, from, to, text, write))) view.dispatch(write());
}

/** What the browser is about to write; null for what the kit does by itself. */
const writtenText = ({ inputType, data }: InputEvent): string | null =>
  inputType === 'insertText' ? data : inputType.startsWith('deleteContent') ? '' : null;

const isReplaceable = ({ state, contentDOM }: EditorView): boolean =>
  !state.readOnly &&
  state.selection.ranges.some(({ empty }) => !empty) &&
  // Where phones have this, the browser leaves the page to the kit.
  !Reflect.get(contentDOM, 'editContext');

/**
 * Takes the selected text away before something is written in its place. The browser would join the lines
 * around it, and the kit, which then reads them from the page, misses the line breaks behind diagrams and
 * leaves the first letter of a syllable in the text.
 */
export const replacedSelection: Extension = [
  EditorView.domEventObservers({
    compositionstart(_event, view) {
      const { doc, selection } = view.state;
      const { from, to } = selection.main;
      // The browser takes away whole lines without harm, and writes at the wrong place in one that was just emptied.
      const isPart = from > doc.lineAt(from).from || to < doc.lineAt(to).to;
      if (isPart && isReplaceable(view)) replaceSelection(view, '');
    },
  }),
  EditorView.domEventHandlers({
    beforeinput(event, view) {
      const text = writtenText(event);
      if (text === null || event.isComposing || !isReplaceable(view)) return false;
      replaceSelection(view, text);
      return true;
    },
  }),
];
