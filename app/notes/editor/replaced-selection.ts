import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

/** The selection makes way for a letter that an input method is about to write. */
export const beforeSyllable = 'input.type.syllable';

function replaceSelection(
  view: EditorView,
  text: string,
  userEvent = text === '' ? 'delete.selection' : 'input.type',
): void {
  const { state } = view;
  const { from, to } = state.selection.main;
  const write = () =>
    state.update(state.replaceSelection(text), { userEvent, scrollIntoView: true });
  // Plug-ins may have other plans, such as brackets around the selected words.
  const handlers = state.facet(EditorView.inputHandler);
  if (!handlers.some((handle) => handle(view, from, to, text, write))) view.dispatch(write());
}

/** What the browser is about to put in the selection's place; null for what the kit does by itself. */
const writtenText = ({ inputType, data }: InputEvent): string | null =>
  inputType === 'insertText' ? data : inputType.startsWith('deleteContent') ? '' : null;

/** Whether a key is the first letter for the input method. Once that composes, the browser counts on the page as it was. */
export const beginsSyllable = (event: KeyboardEvent): boolean =>
  event.keyCode === 229 &&
  event.code.startsWith('Key') &&
  !(event.isComposing || event.ctrlKey || event.altKey || event.metaKey);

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
    keydown(event, view) {
      if (beginsSyllable(event) && isReplaceable(view)) replaceSelection(view, '', beforeSyllable);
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
