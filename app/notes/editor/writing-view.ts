import './writing-view.css';

import type { Extension } from '@codemirror/state';
import { EditorView, highlightActiveLine, ViewPlugin } from '@codemirror/view';

import { editorPrefs, editorSliders } from '~/workspace/editor-prefs';

import { prefSlot } from './preference-slot';

/** The kit's own band is blue. */
const ownBand = EditorView.theme({ '.cm-activeLine': { backgroundColor: 'revert-layer' } });

/** Sets the line that is being written apart from the others: by a band, by dimming them, or both. */
const writtenLine = (): Extension =>
  prefSlot(
    ({ activeLine, focus }) => ({ activeLine, focus }),
    ({ activeLine, focus }) => {
      if (!activeLine && !focus) return [];
      const classes = [activeLine && 'vk-hl-line', focus && 'vk-focus'].filter(Boolean);
      return [
        highlightActiveLine(),
        EditorView.editorAttributes.of({ class: classes.join(' ') }),
        ownBand,
      ];
    },
  );

const typography = (): string => {
  const prefs = editorPrefs.get();
  return editorSliders.map(({ key }) => prefs[key]).join(' ');
};

/** The editor remembers where its letters stand. It looks again when the user sets the text differently. */
const typographyMeasure = ViewPlugin.define((view) => {
  let measured = typography();
  const stop = editorPrefs.subscribe(() => {
    const wanted = typography();
    if (wanted === measured) return;
    measured = wanted;
    // The cursor is only drawn anew when it seems to have moved.
    view.dispatch({ selection: view.state.selection });
  });
  return { destroy: stop };
});

/** Follows what the user chose for the look of the text while they write. */
export const writingView = (): Extension => [typographyMeasure, writtenLine()];
