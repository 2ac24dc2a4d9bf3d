import type { ViewRecord } from '~/base/desktop-door';

import type { Bridge, Page } from './door';

export interface DesktopBridgeOptions {
  /** Ends the application's window, and the shell with it. */
  readonly close: () => void;
  /** Opens a window beside the main one. */
  readonly open: (view: ViewRecord) => Promise<void>;
}

/** Answers `veskDesktop`. */
export function makeDesktopBridge({ close, open }: DesktopBridgeOptions): Bridge {
  /** The pages that are ready, with what they show; the main window's page has no view. */
  const pages = new Map<Page, ViewRecord | null>();
  const windows = () => [...pages.values()].filter((view) => view !== null);
  const tellWindows = () => {
    for (const page of pages.keys()) page.tell({ windows: windows() });
  };

  return async (operation, input, page) => {
    if (operation === 'close') close();
    else if (operation === 'open') {
      const view = readView(input.view);
      if (!view) throw new Error('어떤 창을 열지 알 수 없습니다.');
      await open(view);
    } else if (operation === 'windows') return windows();
    else if (operation === 'ready') {
      // The browser shows its window by itself, as soon as the page has something to show.
      pages.set(page, readView(input.view));
      page.onGone(() => {
        pages.delete(page);
        tellWindows();
      });
      tellWindows();
    } else throw new Error('지원하지 않는 요청입니다.');
    return undefined;
  };
}

function readView(value: unknown): ViewRecord | null {
  if (typeof value !== 'object' || value === null || !('kind' in value)) return null;
  const fields = Object.entries(value).filter(([, field]) => typeof field === 'string');
  return { kind: '', ...Object.fromEntries(fields) };
}
