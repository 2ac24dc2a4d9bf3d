import { EditorView } from '@codemirror/view';

/** So far from the press, in pixels, the kit no longer waits for the browser to pick up the selected text. */
const patience = 10;

/**
 * Lets a quick hand move the selected text. The browser picks it up right after it has told of the first large move, for
 * which the kit would already select another text.
 */
export const pickedUpText = EditorView.domEventObservers({
  mousedown({ button, clientX: x, clientY: y }, view) {
    const { from, to, empty } = view.state.selection.main;
    const pressed = view.posAtCoords({ x, y }, false);
    if (button !== 0 || empty || pressed < from || pressed > to) return;
    const release = new AbortController();
    const options = { capture: true, signal: release.signal };
    const hold = (event: MouseEvent) => {
      if (Math.max(Math.abs(event.clientX - x), Math.abs(event.clientY - y)) < patience) return;
      event.stopPropagation();
      release.abort();
    };
    document.addEventListener('mousemove', hold, options);
    for (const end of ['mouseup', 'dragstart']) {
      document.addEventListener(end, () => release.abort(), options);
    }
  },
});
