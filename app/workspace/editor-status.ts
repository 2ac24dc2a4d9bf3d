import { createStore } from '~/base/store';

/** What a pane's editor tells of itself. */
export interface EditorStatus {
  readonly path: string;
  /** Where the cursor is, counted from 1. */
  readonly line: number;
  readonly col: number;
  readonly lines: number;
  readonly chars: number;
  readonly mode: 'normal' | 'insert' | 'select' | 'command';
  /** Lines that differ from the scroll's last version. */
  readonly added: number;
  readonly changed: number;
  readonly removed: number;
}

/** By the id of the pane's tab group. The scroll editor writes it. */
export const editorStatus = createStore<Readonly<Record<string, EditorStatus>>>({});
