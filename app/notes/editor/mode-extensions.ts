import { Compartment, type Extension } from '@codemirror/state';
import { type EditorView, type PluginValue, ViewPlugin } from '@codemirror/view';

import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { modeRegistry, type ModeEditorExtension } from '~/workspace/mode-registry';

function followRegistry(view: EditorView, slot: Compartment): PluginValue {
  let shown: readonly ModeEditorExtension[] = [];
  let isOpen = true;
  const fill = () => {
    const { editor } = modeRegistry.get();
    const isSame = editor === shown || editor.length + shown.length === 0;
    if (!isOpen || isSame) return;
    shown = editor;
    try {
      view.dispatch({ effects: slot.reconfigure(editor.map(({ extension }) => extension)) });
    } catch (error) {
      const text = `편집기 확장을 끼우지 못해 모드 확장을 뺐다 — ${errorText(error)}`;
      appLog('error', '모드', text);
      view.dispatch({ effects: slot.reconfigure([]) });
    }
  };
  const stop = modeRegistry.subscribe(fill);
  // Not while the editor is being made: an extension that doesn't fit must not keep the scroll shut.
  queueMicrotask(fill);
  return {
    destroy() {
      isOpen = false;
      stop();
    },
  };
}

/** What running plug-ins add to the editor, put in and taken out while it is open. */
export function modeExtensions(): Extension {
  const slot = new Compartment();
  return [slot.of([]), ViewPlugin.define((view) => followRegistry(view, slot))];
}
