import type { ViewRecord } from '~/base/desktop-door';
import { fieldsOf, numberOr, recordsOf, textOf, type Fields } from '~/base/fields';

import type { Bridge, Page } from './bridge';
import { CharacterPlaces } from './characters/character-places';
import { leadsOut } from './outside-links';
import type { WindowPlace } from './window-place';

interface DesktopBridgeOptions {
  /** Ends the application's window, and the shell with it. */
  readonly close: () => void;
  /** Opens a window beside the main one. */
  readonly open: (view: ViewRecord) => Promise<void>;
  /** Lets the system open an address: a page in the user's browser, for example. False when it can't. */
  readonly browse: (address: string) => boolean;
  /** Puts a window there, the main one without a view. */
  readonly place: (place: WindowPlace, view?: ViewRecord) => Promise<void>;
  /** Keeps the window of a character or of captions above the others. */
  readonly keepAbove: (view: ViewRecord) => Promise<void>;
  /** Keeps who stands on the desktop. */
  readonly characters: string;
}

/** Answers `veskDesktop`. */
export function makeDesktopBridge(options: DesktopBridgeOptions): Bridge {
  const { close, open, browse, place, keepAbove, characters } = options;
  /** Those that are ready. */
  const pages = new Set<Page>();
  const windows = () => Array.from(pages, ({ view }) => view).filter((view) => view !== undefined);
  const places = new CharacterPlaces({
    file: characters,
    open,
    keepAbove,
    isAtWork: () => [...pages].some(({ view }) => view === undefined),
  });
  /** What each topic told last, for windows that open later. */
  const topics = new Map<string, unknown>();

  const requests: Readonly<Record<string, (input: Fields, page: Page) => unknown>> = {
    close,
    windows,
    open({ view: wanted }) {
      const view = readView(wanted);
      if (!view) throw new Error('어떤 창을 열지 알 수 없습니다.');
      return open(view);
    },
    browse({ address }) {
      const wanted = textOf(address);
      // The system opens programs, too.
      if (!leadsOut(wanted, 'vesk:')) throw new Error('열 수 없는 주소입니다.');
      return browse(new URL(wanted).href);
    },
    place({ x, y, width, height, isMaximised }, { view }) {
      const corner = { x: numberOr(x, 0), y: numberOr(y, 0) };
      const size = { width: numberOr(width, 0), height: numberOr(height, 0) };
      return place({ ...corner, ...size, isMaximised: isMaximised === true }, view);
    },
    /** The browser shows its window by itself, as soon as the page has something to show. */
    ready(_input, page) {
      pages.add(page);
      page.onGone(() => {
        pages.delete(page);
        page.tellAll('windows', windows());
      });
      page.tellAll('windows', windows());
      places.welcome(page);
      for (const [topic, value] of topics) page.tell('state', { topic, value });
    },
    publish({ topic, value }, page) {
      if (page.view) throw new Error('메인 창만 알릴 수 있습니다.');
      topics.set(textOf(topic), value);
      page.tellAll('state', { topic, value });
    },
    servants({ servants }) {
      const list = recordsOf(servants);
      return places.follow(list.map(({ id, name }) => ({ id: textOf(id), name: textOf(name) })));
    },
    mascot({ servantId, title, shown }) {
      const view = { kind: 'mascot', servantId: textOf(servantId), title: textOf(title) };
      return places.setStanding(view, shown === true);
    },
    caption({ shown }) {
      return shown === true ? places.show({ kind: 'caption' }) : places.hide({ kind: 'caption' });
    },
  };

  return {
    windows: 'all',
    async answer(operation, input, page) {
      const request = Object.hasOwn(requests, operation) ? requests[operation] : undefined;
      if (!request) throw new Error('지원하지 않는 요청입니다.');
      return request(input, page);
    },
  };
}

function readView(value: unknown): ViewRecord | null {
  const { kind, ...fields } = fieldsOf(value);
  if (typeof kind !== 'string') return null;
  const texts = Object.entries(fields).filter(([, field]) => typeof field === 'string');
  return { kind, ...Object.fromEntries(texts) };
}
