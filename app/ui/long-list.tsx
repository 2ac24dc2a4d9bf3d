import {
  useCallback,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  type RefObject,
} from 'react';
import { flushSync } from 'react-dom';

import { holdFocus } from './hold-focus';
import { learnHeights, RowPlaces, type ListPart, type RowHeights } from './row-places';
import { bringIntoSight, findScrollFrame } from './scroll-parent';

export interface LongListHandle {
  /** Draws the row with this key, or else the one that Tab reaches, brings it into sight and gives it the focus. */
  focusRow(key?: string): void;
}

interface RowPlace {
  readonly index: number;
  /** 0 for the one row that the Tab key reaches, else -1. */
  readonly tabIndex: 0 | -1;
}

interface LongListProps<Item> {
  readonly items: readonly Item[];
  /** Give the same function each time where lists are long. */
  readonly keyOf: (item: Item, index: number) => string;
  readonly row: (item: Item, place: RowPlace) => ReactNode;
  /** The key of the row to keep in sight: scrolled to, by the least way, whenever it changes. */
  readonly current?: string | undefined;
  /** Rows that the Tab key passes by at first: titles of those below. */
  readonly isTitle?: (item: Item) => boolean;
  /** Up, Down, Home and End lead from row to row. Not for callers that answer these keys. */
  readonly arrowKeys?: boolean;
  readonly ref?: Ref<LongListHandle>;
}

/**
 * The rows of a list of any length. Rows out of sight don't exist, apart from the current one and
 * the one with the focus. A row that goes leaves the focus to the next one. What scrolls is the
 * caller's, with its role and name: the nearest element around the list that can.
 */
export function LongList<Item>(props: LongListProps<Item>) {
  const { items, keyOf, row, current, isTitle, arrowKeys = false, ref } = props;
  const list = useRef<HTMLDivElement>(null);
  const part = usePartInSight(list, items);
  const { heights, measureRow } = useRowHeights();
  const [reached, setReached] = useState<{ readonly key: string; readonly take: boolean }>();

  const [places] = useState(() => new RowPlaces());
  const tops = useMemo(() => places.topsOf(items, keyOf, heights), [places, items, keyOf, heights]);
  const indexOf = (key: string | undefined) =>
    key === undefined ? -1 : items.findIndex((item, index) => keyOf(item, index) === key);
  const currentIndex = indexOf(current);
  const reachedIndex = indexOf(reached?.key);
  const chosenIndex = reachedIndex < 0 ? currentIndex : reachedIndex;
  const firstIndex = () => items.findIndex((item) => !isTitle?.(item));
  const tabStop = Math.max(chosenIndex < 0 ? firstIndex() : chosenIndex, 0);
  const stopItem = items[tabStop];
  const stopKey = stopItem === undefined ? '' : keyOf(stopItem, tabStop);
  const rows = places.toDraw(tops, part, [reachedIndex, currentIndex]);
  const topOf = (index: number) => tops[index] ?? 0;

  useLayoutEffect(() => {
    if (current !== undefined) bringIntoSight(findRow(list.current, current));
  }, [current]);
  useLayoutEffect(() => {
    if (!reached?.take) return;
    const element = findRow(list.current, reached.key);
    bringIntoSight(element);
    controlIn(element)?.focus({ preventScroll: true });
  }, [reached]);
  useImperativeHandle(
    ref,
    () => ({ focusRow: (key = stopKey) => setReached({ key, take: true }) }),
    [stopKey],
  );
  useFocusPassedOn(list, items, keyOf);

  /** The row that the user pressed or reached stays drawn, so that its focus or drag isn't lost. */
  const keepRow = ({ target }: { readonly target: EventTarget }) => {
    const key = keyOfRow(target);
    if (key !== undefined) setReached({ key, take: false });
  };
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (!arrowKeys || event.defaultPrevented || event.target instanceof HTMLInputElement) return;
    const at = indexOf(keyOfRow(event.target));
    const steps = new Map([
      ['ArrowDown', at + 1],
      ['ArrowUp', at - 1],
      ['Home', 0],
      ['End', items.length - 1],
    ]);
    const next = steps.get(event.key) ?? -1;
    const item = items[next];
    if (item === undefined) return;
    event.preventDefault();
    setReached({ key: keyOf(item, next), take: true });
  };
  const end = topOf(items.length) - topOf((rows.at(-1) ?? -1) + 1);
  return (
    <div
      ref={list}
      role="presentation"
      style={{ display: 'flow-root', paddingBottom: end }}
      onFocus={keepRow}
      onPointerDown={keepRow}
      onKeyDown={onKeyDown}
    >
      {rows.map((index, place) => {
        const item = items[index];
        if (item === undefined) return null;
        const key = keyOf(item, index);
        const gap = topOf(index) - topOf((rows[place - 1] ?? -1) + 1);
        return (
          <div
            key={key}
            ref={measureRow}
            data-row={key}
            role="presentation"
            style={{ marginTop: gap }}
          >
            {row(item, { index, tabIndex: index === tabStop ? 0 : -1 })}
          </div>
        );
      })}
    </div>
  );
}

/** Gives the focus of what was removed to the row where it stood, or to the one that took its place. */
function useFocusPassedOn<Item>(
  list: RefObject<HTMLElement | null>,
  items: readonly Item[],
  keyOf: (item: Item, index: number) => string,
): void {
  const focused = useRef<{ element: Element; key: string; index: number } | null>(null);
  // After every drawing: a menu that closes gives the focus back without an event.
  useLayoutEffect(() => {
    const { activeElement } = document;
    const indexOf = (key: string) => items.findIndex((item, index) => keyOf(item, index) === key);
    const before = focused.current;
    focused.current = null;
    if (!list.current || !activeElement) return;
    if (list.current.contains(activeElement)) {
      const key = keyOfRow(activeElement);
      // Where the focus goes after a field in a row is its owner's to say.
      const isField = activeElement instanceof HTMLInputElement;
      if (key !== undefined && !isField) {
        focused.current = { element: activeElement, key, index: indexOf(key) };
      }
    } else if (before && activeElement === document.body && !before.element.isConnected) {
      const stayed = indexOf(before.key);
      const index = stayed < 0 ? Math.min(before.index, items.length - 1) : stayed;
      const item = items[index];
      if (item === undefined) return;
      controlIn(findRow(list.current, keyOf(item, index)))?.focus();
      holdFocus(list.current);
    }
  });
}

/** How far the seen part may move before rows are drawn anew. They reach further than that. */
const step = 200;

function usePartInSight(list: RefObject<HTMLElement | null>, items: readonly unknown[]): ListPart {
  const [part, setPart] = useState<ListPart>({ from: 0, to: 800 });
  const drawn = useRef(part);
  useLayoutEffect(() => {
    const element = list.current;
    const frame = findScrollFrame(element);
    if (!element || !frame) return undefined;
    const look = () => {
      const from = frame.getBoundingClientRect().top - element.getBoundingClientRect().top;
      const to = from + frame.clientHeight;
      const { current: old } = drawn;
      // React would keep a note of what changes nothing until the list is next drawn.
      if (Math.abs(old.from - from) < step && Math.abs(old.to - to) < step) return;
      drawn.current = { from, to };
      setPart(drawn.current);
    };
    // Drawn before the browser paints the scrolled list, so that no gap flashes by.
    const onScroll = () => flushSync(look);
    const sizes = new ResizeObserver(look);
    sizes.observe(frame);
    frame.addEventListener('scroll', onScroll, { passive: true });
    look();
    return () => {
      sizes.disconnect();
      frame.removeEventListener('scroll', onScroll);
    };
  }, [list, items]);
  return part;
}

const unmeasured: RowHeights = { usual: 28, odd: new Map() };

/** Learns how high the rows are from those that are drawn. */
function useRowHeights() {
  const [heights, setHeights] = useState(unmeasured);
  const [sizes] = useState(() => {
    let known = unmeasured;
    return new ResizeObserver((entries) => {
      const seen = entries.flatMap(({ target, borderBoxSize }) => {
        const key = keyOfRow(target);
        return key === undefined ? [] : [[key, borderBoxSize[0]?.blockSize ?? 0] as const];
      });
      const next = learnHeights(known, seen);
      if (next === known) return;
      known = next;
      setHeights(next);
    });
  });
  const measureRow = useCallback(
    (row: HTMLElement | null) => {
      if (!row) return undefined;
      sizes.observe(row);
      return () => sizes.unobserve(row);
    },
    [sizes],
  );
  return { heights, measureRow };
}

const findRow = (list: Element | null, key: string): Element | null =>
  list?.querySelector(`:scope > [data-row="${CSS.escape(key)}"]`) ?? null;

const controlIn = (row: Element | null): HTMLElement | null =>
  row?.querySelector<HTMLElement>('[tabindex], input, button:enabled') ?? null;

const keyOfRow = (target: EventTarget): string | undefined =>
  (target instanceof Element && target.closest('[data-row]')?.getAttribute('data-row')) ||
  undefined;
