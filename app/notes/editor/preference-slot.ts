import { Compartment, type Extension } from '@codemirror/state';
import { ViewPlugin } from '@codemirror/view';

import type { Store } from '~/base/store';
import { type EditorPrefs, editorPrefs } from '~/workspace/editor-prefs';

/** Extensions that depend on a setting and are exchanged in every open editor when it changes. */
export function settingSlot<Settings, Value>(
  settings: Store<Settings>,
  select: (settings: Settings) => Value,
  build: (value: Value) => Extension,
): Extension {
  const slot = new Compartment();
  const built = select(settings.get());
  const follow = ViewPlugin.define((view) => {
    let shown = built;
    const fill = () => {
      const value = select(settings.get());
      if (JSON.stringify(value) === JSON.stringify(shown)) return;
      shown = value;
      view.dispatch({ effects: slot.reconfigure(build(value)) });
    };
    return { destroy: settings.subscribe(fill) };
  });
  return [slot.of(build(built)), follow];
}

/** Extensions that depend on the editor's preferences. */
export const prefSlot = <Value>(
  select: (prefs: EditorPrefs) => Value,
  build: (value: Value) => Extension,
): Extension => settingSlot(editorPrefs, select, build);

/** Extensions for a preference that is on or off. */
export const prefToggle = (
  key: 'lineNumbers' | 'changeMarks' | 'typewriter' | 'activeLine' | 'focus',
  build: (on: boolean) => Extension,
): Extension => prefSlot((prefs) => prefs[key], build);
