import type { Extension } from '@codemirror/state';
import { EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';

import { findScrollFrame } from '~/ui/scroll-parent';

import { prefSlot } from './preference-slot';

/** Whether the cursor moved on by the keyboard. A press stays where the pointer is. */
const movedByKeys = ({ view, docChanged, selectionSet, transactions }: ViewUpdate): boolean =>
  view.hasFocus &&
  (docChanged || selectionSet) &&
  !transactions.some((tr) => tr.isUserEvent('select.pointer')) &&
  (docChanged || transactions.some((tr) => tr.scrollIntoView));

/** Scrolls until the cursor stands at a height of the pane, in percent from its top. */
function bringTo(view: EditorView, height: number): void {
  view.requestMeasure({
    key: bringTo,
    read() {
      const frame = findScrollFrame(view.dom);
      const cursor = view.coordsAtPos(view.state.selection.main.head);
      if (!frame || !cursor) return null;
      const target = frame.getBoundingClientRect().top + (frame.clientHeight * height) / 100;
      return { frame, distance: (cursor.top + cursor.bottom) / 2 - target };
    },
    write(found) {
      if (found && Math.abs(found.distance) > 1) found.frame.scrollTop += found.distance;
    },
  });
}

/** Room for the last line to come up. */
const roomBelow = EditorView.theme({ '&.vk-tw .cm-content': { paddingBottom: '60vh' } });

/** Keeps the line that is being written at one height of the pane. */
export const typewriter = (): Extension =>
  prefSlot(
    (prefs) => (prefs.typewriter ? prefs.typewriterAt : 0),
    (height) =>
      height === 0
        ? []
        : [
            EditorView.editorAttributes.of({ class: 'vk-tw' }),
            roomBelow,
            ViewPlugin.define((view) => ({
              update(update) {
                if (movedByKeys(update)) bringTo(view, height);
              },
            })),
          ],
  );
