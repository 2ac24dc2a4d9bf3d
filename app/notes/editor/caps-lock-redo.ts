import { redo } from '@codemirror/commands';
import { EditorView } from '@codemirror/view';

/** With Caps Lock, Shift writes a small "z": the kit takes "Ctrl+Shift+Z" for "Ctrl+Z" then, and undoes still more. */
export const capsLockRedo = EditorView.domEventHandlers({
  keydown({ key, shiftKey, altKey, ctrlKey, metaKey }, view) {
    if (key !== 'z' || !shiftKey || altKey || !(ctrlKey || metaKey)) return false;
    redo(view);
    return true;
  },
});
