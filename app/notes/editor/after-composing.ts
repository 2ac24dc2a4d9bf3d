import type { Extension } from '@codemirror/state';
import { type EditorView, ViewPlugin } from '@codemirror/view';

/**
 * Runs something each time that an input method is done, once the kit has read the last syllable from the page: at the latest
 * before the key that ended it, such as Enter, reaches the text.
 */
export const afterComposing = (run: (view: EditorView) => void): Extension =>
  ViewPlugin.define(
    (view) => {
      const listening = new AbortController();
      let target: EventTarget | null = null;
      let timer = 0;
      const finish = () => {
        if (timer === 0) return;
        clearTimeout(timer);
        timer = 0;
        run(view);
      };
      return {
        finish,
        // The kit makes its context after this.
        update() {
          if (target) return;
          // Where phones have this, it hears of the input method in place of the page.
          const context: unknown = Reflect.get(view.contentDOM, 'editContext');
          target = context instanceof EventTarget ? context : view.contentDOM;
          const onEnd = () => {
            timer = window.setTimeout(finish);
            // All is told there before: nothing has to be read from the page.
            if (target === context) finish();
          };
          target.addEventListener('compositionend', onEnd, { signal: listening.signal });
        },
        destroy() {
          listening.abort();
          clearTimeout(timer);
        },
      };
    },
    {
      eventObservers: {
        keydown() {
          this.finish();
        },
        // Phones write a blank behind a word without telling of a key.
        beforeinput() {
          this.finish();
        },
      },
    },
  );
