import type { Bridge } from './door';

export interface DesktopBridgeOptions {
  /** Ends the application's window, and the shell with it. */
  readonly close: () => void;
}

/** Answers `veskDesktop`. */
export const makeDesktopBridge =
  ({ close }: DesktopBridgeOptions): Bridge =>
  async (operation) => {
    if (operation === 'close') close();
    // The browser shows its window by itself, as soon as the page has something to show.
    else if (operation !== 'ready') throw new Error('이 Vesk 프로그램이 모르는 요청입니다.');
  };
