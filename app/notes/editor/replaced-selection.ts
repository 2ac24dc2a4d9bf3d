import type { Extension, TransactionSpec } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

/** Puts a text in the selection's place as `spec` says, unless plug-ins have other plans, such as brackets around the words. */
export function replaceSelection(view: EditorView, text: string, spec: TransactionSpec): void {
  const { state } = view;
  const { from, to } = state.selection.main;
  const write = () => state.update(spec);
  const handlers = state.facet(EditorView.inputHandler);
  if (!handlers.some((handle) => handle(view, from, to, text, write))) view.dispatch(write());
}

/** What the browser is about to put in the selection's place; null for what the kit does by itself. */
const writtenText = ({ inputType, data }: InputEvent): string | null =>
  inputType === 'insertText' ? data : inputType.startsWith('deleteContent') ? '' : null;

/** Whether text is selected that has to go before something is written in its place. */
export const isReplaceable = ({ state, contentDOM }: EditorView): boolean =>
  !state.readOnly &&
  state.selection.ranges.some(({ empty }) => !empty) &&
  // Where phones have this, the browser leaves the page to the kit.
  !Reflect.get(contentDOM, 'editContext');

/**
 * Takes the selected text away before something is written in its place. The browser would join the lines
 * around it, and the kit, which then reads them from the page, misses the line breaks behind diagrams and
 * leaves the first letter of a syllable in the text.
 */
export const replacedSelection: Extension = EditorView.domEventHandlers({
  beforeinput(event, view) {
    const text = writtenText(event);
    if (text === null || event.isComposing || !isReplaceable(view)) return false;
    replaceSelection(view, text, {
      ...view.state.replaceSelection(text),
      scrollIntoView: true,
      userEvent: text === '' ? 'delete.selection' : 'input.type',
    });
    return true;
  },
});
