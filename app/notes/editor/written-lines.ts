import { type EditorSelection, StateEffect } from '@codemirror/state';
import { type EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';

const pressEnded = StateEffect.define<null>();

/** Where the user writes; null while the editor is not theirs. */
const selectionNow = (view: EditorView): EditorSelection | null =>
  view.hasFocus ? view.state.selection : null;

/**
 * Remembers where the user wrote when the pointer went down. Until it comes up again the lines stay
 * drawn as they were: text that moves away under the pointer would be selected by mistake.
 */
export const pointerRest = ViewPlugin.define(
  () => ({
    selection: undefined as EditorSelection | null | undefined,
    press: null as AbortController | null,
    update({ changes }: ViewUpdate) {
      this.selection &&= this.selection.map(changes);
    },
  }),
  {
    eventObservers: {
      mousedown(event, view) {
        if (event.button !== 0) return;
        this.selection = selectionNow(view);
        const listening = new AbortController();
        this.press = listening;
        const release = () => {
          listening.abort();
          // A finger's press sets the cursor by itself. The editor hears of it a moment later, and until
          // then would put it back with whatever it draws.
          requestAnimationFrame(() => {
            if (this.press !== listening) return;
            this.selection = undefined;
            view.dispatch({ effects: pressEnded.of(null) });
          });
        };
        for (const end of ['mouseup', 'dragend', 'blur']) {
          window.addEventListener(end, release, listening);
        }
      },
    },
  },
);

/** The selection whose lines show their marks; null when none does. */
export function writtenSelection(view: EditorView): EditorSelection | null {
  const resting = view.plugin(pointerRest)?.selection;
  return resting === undefined ? selectionNow(view) : resting;
}

/** Whether lines may have to be drawn anew without a change of the text or the selection. */
export const startedOrStoppedWriting = ({ focusChanged, transactions }: ViewUpdate): boolean =>
  focusChanged ||
  transactions.some(({ effects }) => effects.some((effect) => effect.is(pressEnded)));
