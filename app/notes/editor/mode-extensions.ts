import {
  Compartment,
  type EditorState,
  type Extension,
  Prec,
  Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import { EditorView, type PluginValue, ViewPlugin } from '@codemirror/view';

import { appLog } from '~/base/app-log';
import { modeErrorText, placeInMode } from '~/base/mode-errors';
import { modeRegistry, type ModeEditorExtension } from '~/workspace/mode-registry';

/** Holds in each editor what running plug-ins add to it. */
const slot = new Compartment();
const empty = slot.reconfigure([]);

/** The extensions with which an editor failed. They stay out until a plug-in comes, goes or starts anew. */
let failed: readonly ModeEditorExtension[] | null = null;

/** The kit itself contains what fails beside a change, such as a listener. Its author has to hear of it. */
const tellFailures = EditorView.exceptionSink.of((error) => {
  if (placeInMode(error)) appLog('error', '모드', `편집기 확장이 걸렸다 — ${modeErrorText(error)}`);
  else console.error(error);
});

function followRegistry(view: EditorView): PluginValue {
  let shown: readonly ModeEditorExtension[] = [];
  let isOpen = true;
  const fill = () => {
    const { editor } = modeRegistry.get();
    const isSame = editor === shown || editor.length + shown.length === 0;
    if (!isOpen || isSame || editor === failed) return;
    shown = editor;
    const before = view.state;
    try {
      const extensions = editor.map(({ extension }) => extension);
      const filled = before.update({ effects: slot.reconfigure([extensions, tellFailures]) });
      // What fails at every change would also do so at the one that takes it out.
      filled.state.update({ effects: empty });
      view.update([filled]);
    } catch (error) {
      doWithout(view, before, []);
      const text = `편집기 확장을 끼우지 못해 모드 확장을 뺐다 — ${modeErrorText(error)}`;
      appLog('error', '모드', text);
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

/** What becomes of one state after the other. */
type Steps = readonly (readonly TransactionSpec[])[];

/** Takes the plug-ins' extensions out of an editor as it was before it failed, and takes the steps without them. */
function doWithout(view: EditorView, before: EditorState, steps: Steps): void {
  const transactions = [before.update({ effects: empty, filter: false })];
  for (const specs of steps) {
    transactions.push((transactions.at(-1)?.state ?? before).update(...specs));
  }
  if (view.state !== before) {
    // It failed while it drew: nobody has heard of the change, and what is on the page can't be relied on.
    view.setState(transactions.shift()?.state ?? before);
  }
  view.update(transactions);
  failed = modeRegistry.get().editor;
}

const holdsExtensions = (state: EditorState): boolean => [slot.get(state) ?? []].flat().length > 0;

/** Does it without the plug-ins' extensions when it failed with them. Any other failure is thrown on. */
function mend(view: EditorView, before: EditorState, error: unknown, steps: Steps): void {
  if (!holdsExtensions(before)) throw error;
  doWithout(view, before, steps);
  appLog('error', '모드', `편집기 확장이 걸려 모드 확장을 뺐다 — ${modeErrorText(error)}`);
}

/** A transaction that has to begin anew, from another state. */
const again = (tr: Transaction): TransactionSpec => ({
  changes: tr.changes,
  selection: tr.selection,
  effects: tr.effects,
  scrollIntoView: tr.scrollIntoView,
  userEvent: tr.annotation(Transaction.userEvent),
});

/**
 * The editor of a scroll. A plug-in's extension that fails at a change would keep it out of the scroll, though
 * typed text stands on the screen: then the change is made without the extensions of plug-ins.
 */
export class ScrollView extends EditorView {
  override dispatch(...input: (TransactionSpec | readonly Transaction[])[]): void {
    const before = this.state;
    const [first] = input;
    const ready = first instanceof Transaction ? [first] : Array.isArray(first) ? first : null;
    const specs = input.flat();
    try {
      if (ready) super.dispatch(ready);
      else super.dispatch(...specs);
    } catch (error) {
      mend(this, before, error, ready?.map((tr) => [again(tr)]) ?? [specs]);
    }
  }
}

type InputHandler = Parameters<typeof EditorView.inputHandler.of>[0];

/** Asks the plug-ins what to do with typed text in the kit's place, which doesn't expect that they fail. */
const typeAnyway: InputHandler = (view, from, to, text, insert) => {
  const before = view.state;
  const handlers = before.facet(EditorView.inputHandler);
  const others = handlers.slice(handlers.indexOf(typeAnyway) + 1);
  try {
    if (!others.some((handle) => handle(view, from, to, text, insert))) view.dispatch(insert());
  } catch (error) {
    const typed = {
      changes: { from, to, insert: text },
      selection: { anchor: from + text.length },
      scrollIntoView: true,
      userEvent: 'input.type',
    };
    // One that fails after it wrote has done its work.
    const isWritten = view.state.doc !== before.doc;
    mend(view, view.state, error, isWritten ? [] : [[typed]]);
  }
  return true;
};

const additions: Extension = [
  slot.of([]),
  ViewPlugin.define(followRegistry),
  Prec.highest(EditorView.inputHandler.of(typeAnyway)),
];

/** What running plug-ins add to the editor, put in and taken out while it is open. */
export const modeExtensions = (): Extension => additions;
