import { createStore } from '~/base/store';

interface HistoryRequest {
  /** The scroll whose versions the dialog shows; null while it is closed. */
  readonly path: string | null;
  /** The hash of the version to choose first; null for the newest. */
  readonly pick: string | null;
}

export const historyDialogStore = createStore<HistoryRequest>({ path: null, pick: null });

/** Shows what a scroll's versions held, beside what it holds now. */
export const openHistoryDialog = (path: string, pick: string | null = null): void =>
  historyDialogStore.set({ path, pick });

export const closeHistoryDialog = (): void => historyDialogStore.set({ path: null, pick: null });
