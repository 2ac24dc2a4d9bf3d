import type { Extension } from '@codemirror/state';
import { type DecorationSet, type EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';

/**
 * The decorations at their new places, without those within which others began a line: the kit breaks down over a line
 * end that is hidden.
 */
const movedAlong = (decorations: DecorationSet, { changes, state }: ViewUpdate): DecorationSet =>
  decorations.map(changes).update({
    filter: (from, to, { point }) => !point || to <= state.doc.lineAt(from).to,
  });

/**
 * Decorates the lines that are visible. `draw` runs again after changes of the text, the view and
 * the selection, and whenever `changed` says so. While Hangul is being composed the decorations only
 * move along: a line that is drawn anew could end the composition.
 */
export function drawnLines(
  draw: (view: EditorView) => DecorationSet,
  changed: (update: ViewUpdate) => boolean = () => false,
): Extension {
  return ViewPlugin.define(
    (view) => {
      let stale = false;
      return {
        decorations: draw(view),
        update(update) {
          stale ||=
            update.docChanged || update.viewportChanged || update.selectionSet || changed(update);
          if (!stale) return;
          if (update.view.composing) {
            this.decorations = movedAlong(this.decorations, update);
          } else {
            this.decorations = draw(update.view);
            stale = false;
          }
        },
      };
    },
    { decorations: (plugin) => plugin.decorations },
  );
}
