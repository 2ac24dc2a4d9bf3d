import type { Extension } from '@codemirror/state';
import { type EditorView, ViewPlugin } from '@codemirror/view';

/** Runs something each time that an input method is done, once the kit has read the last syllable from the page. */
export const afterComposing = (run: (view: EditorView) => void): Extension =>
  ViewPlugin.define((view) => {
    const listening = new AbortController();
    let target: EventTarget | null = null;
    return {
      // The kit makes its context after this.
      update() {
        if (target) return;
        // Where phones have this, it hears of the input method in place of the page.
        const context: unknown = Reflect.get(view.contentDOM, 'editContext');
        target = context instanceof EventTarget ? context : view.contentDOM;
        const { signal } = listening;
        target.addEventListener('compositionend', () => void setTimeout(run, 0, view), { signal });
      },
      destroy: () => listening.abort(),
    };
  });
