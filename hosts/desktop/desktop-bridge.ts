import type { ViewRecord } from '~/base/desktop-door';
import { fieldsOf } from '~/base/fields';

import type { Bridge, Page } from './bridge';

export interface DesktopBridgeOptions {
  /** Ends the application's window, and the shell with it. */
  readonly close: () => void;
  /** Opens a window beside the main one. */
  readonly open: (view: ViewRecord) => Promise<void>;
}

/** Answers `veskDesktop`. */
export function makeDesktopBridge({ close, open }: DesktopBridgeOptions): Bridge {
  /** Those that are ready. */
  const pages = new Set<Page>();
  const windows = () => Array.from(pages, ({ view }) => view).filter((view) => view !== undefined);

  return {
    windows: 'all',
    async answer(operation, input, page) {
      if (operation === 'close') close();
      else if (operation === 'open') {
        const view = readView(input.view);
        if (!view) throw new Error('어떤 창을 열지 알 수 없습니다.');
        await open(view);
      } else if (operation === 'windows') return windows();
      else if (operation === 'ready') {
        // The browser shows its window by itself, as soon as the page has something to show.
        pages.add(page);
        page.onGone(() => {
          pages.delete(page);
          page.tellAll('windows', windows());
        });
        page.tellAll('windows', windows());
      } else throw new Error('지원하지 않는 요청입니다.');
      return undefined;
    },
  };
}

function readView(value: unknown): ViewRecord | null {
  const { kind, ...fields } = fieldsOf(value);
  if (typeof kind !== 'string') return null;
  const texts = Object.entries(fields).filter(([, field]) => typeof field === 'string');
  return { kind, ...Object.fromEntries(texts) };
}
