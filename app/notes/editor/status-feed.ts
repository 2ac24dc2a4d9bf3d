import type { Extension, Text } from '@codemirror/state';
import { type EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';

import { editorStatus, type EditorStatus } from '~/workspace/editor-status';

import { changedLines } from './change-state';
import { isCompleting } from './completion-list';

/** Characters outside the basic plane, such as emoji, take two places in a text but count as one. */
const wideCharacters = (text: Text): number =>
  text.toString().match(/[\uDC00-\uDFFF]/g)?.length ?? 0;

/** Where the user is shows a moment after what they wrote: counting takes its time from no key, in ms. */
const pause = 150;

class StatusFeed {
  #wide: number;
  #left = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    readonly view: EditorView,
    readonly path: string,
    readonly group: () => string,
  ) {
    this.#wide = wideCharacters(view.state.doc);
    queueMicrotask(() => this.publish());
  }

  update(update: ViewUpdate): void {
    update.changes.iterChanges((from, to, _from, _to, inserted) => {
      const removed = update.startState.doc.slice(from, to);
      this.#wide += wideCharacters(inserted) - wideCharacters(removed);
    });
    const { docChanged, selectionSet, focusChanged, transactions } = update;
    const hasEffects = transactions.some(({ effects }) => effects.length > 0);
    if (docChanged) this.#timer ??= setTimeout(() => this.publish(), pause);
    else if (selectionSet || focusChanged || hasEffects) this.publish();
  }

  destroy(): void {
    this.#left = true;
    const group = this.group();
    editorStatus.set((all) => {
      if (all[group]?.path !== this.path) return all;
      const { [group]: _left, ...others } = all;
      return others;
    });
  }

  publish(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (this.#left) return;
    const { doc, selection } = this.view.state;
    const line = doc.lineAt(selection.main.head);
    const status: EditorStatus = {
      path: this.path,
      line: line.number,
      col: selection.main.head - line.from + 1,
      lines: doc.lines,
      chars: doc.length - (doc.lines - 1) - this.#wide,
      mode: this.#mode(),
      ...changedLines(this.view.state),
    };
    editorStatus.set((all) => ({ ...all, [this.group()]: status }));
  }

  #mode(): EditorStatus['mode'] {
    if (!this.view.hasFocus) return 'normal';
    if (isCompleting(this.view.state)) return 'command';
    return this.view.state.selection.ranges.some(({ empty }) => !empty) ? 'select' : 'insert';
  }
}

/** Tells the rest of the application where the user is in the scroll. */
export const statusFeed = (path: string, group: () => string): Extension =>
  ViewPlugin.define((view) => new StatusFeed(view, path, group), {
    eventObservers: {
      focus() {
        this.publish();
      },
      // The editor knows only afterwards that it lost the focus.
      blur() {
        queueMicrotask(() => this.publish());
      },
    },
  });
