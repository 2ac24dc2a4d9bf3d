import { createRef } from 'react';
import { afterEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';

import { LongList, type LongListHandle } from './long-list';
import { clearPage, drawPage } from '../styles/test-page';

const names = Array.from({ length: 50_000 }, (_, index) => `스크롤 ${index}`);
const keyOf = (name: string) => name;

interface ListOptions {
  readonly items?: readonly string[];
  readonly current?: string;
  readonly heightOf?: (index: number) => number;
}

const handle = createRef<LongListHandle>();

function show({ items = names, current, heightOf = () => 28 }: ListOptions = {}): void {
  drawPage(
    <div id="frame" role="listbox" style={{ height: 300, width: 200, overflow: 'auto' }}>
      <LongList
        ref={handle}
        items={items}
        keyOf={keyOf}
        current={current}
        arrowKeys
        row={(name, { index, tabIndex }) => (
          <button
            type="button"
            tabIndex={tabIndex}
            style={{ display: 'block', height: heightOf(index) }}
          >
            {name}
          </button>
        )}
      />
    </div>,
  );
}

afterEach(clearPage);

const frame = () => document.querySelector('#frame') ?? document.body;
const rows = () => [...frame().querySelectorAll('button')];
const focused = () => document.activeElement?.textContent;

/** The rows that the user sees, from the upper edge of the list to its lower one. */
function seen(): (string | null)[] {
  const { top, bottom } = frame().getBoundingClientRect();
  return rows()
    .filter((row) => {
      const box = row.getBoundingClientRect();
      return box.bottom > top + 1 && box.top < bottom - 1;
    })
    .map((row) => row.textContent);
}

async function scrollTo(top: number): Promise<void> {
  frame().scrollTop = top;
  await new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted)));
}

it('draws what is seen of 50,000 rows, and scrolls over all of them', async () => {
  show();
  expect(frame().scrollHeight).toBe(50_000 * 28);
  await scrollTo(28 * 25_000);
  expect(seen()[0]).toBe('스크롤 25000');
  expect(seen()).toHaveLength(11);
  expect(rows().length).toBeLessThan(100);
});

it('walks by keys to rows that were not drawn, and keeps the focus on a row out of sight', async () => {
  show();
  rows()[0]?.focus();
  await userEvent.keyboard('{End}');
  expect(focused()).toBe('스크롤 49999');
  expect(seen()).toContain('스크롤 49999');
  await userEvent.keyboard('{ArrowUp}');
  await scrollTo(0);
  expect(focused()).toBe('스크롤 49998');
  await userEvent.keyboard('{ArrowUp}');
  expect(seen()).toContain('스크롤 49997');
  expect(rows().filter((row) => row.tabIndex === 0)).toEqual([document.activeElement]);
});

it('follows the current row, but not what comes and goes above it', async () => {
  show({ current: '스크롤 900' });
  expect(seen()).toContain('스크롤 900');
  await scrollTo(0);
  show({ current: '스크롤 900', items: ['새 스크롤', ...names] });
  expect(seen()[0]).toBe('새 스크롤');
  show({ current: '스크롤 40000', items: ['새 스크롤', ...names] });
  expect(seen()).toContain('스크롤 40000');
});

it('leaves no gap between rows of different heights', async () => {
  const heightOf = (index: number) => (index % 3 === 0 ? 61 : 34);
  show({ heightOf, items: names.slice(0, 3000) });
  for (let top = 0; top < 20_000; top += 1700) await scrollTo(top);
  for (let top = 20_000; top > 0; top -= 900) {
    await scrollTo(top);
    const numbers = seen().map((name) => Number(name?.split(' ')[1]));
    const first = numbers[0] ?? 0;
    expect(numbers).toEqual(numbers.map((_, place) => first + place));
    expect(numbers.length).toBeGreaterThan(4);
  }
});

it('gives the focus to a row by its key', async () => {
  show();
  handle.current?.focusRow('스크롤 777');
  await expect.poll(focused).toBe('스크롤 777');
  expect(seen()).toContain('스크롤 777');
});

it('leaves the focus of a removed row to the one that takes its place', async () => {
  const items = names.slice(0, 4);
  const without = (...gone: readonly number[]) => items.filter((_, index) => !gone.includes(index));
  show({ items });
  rows()[2]?.focus();
  show({ items: without(0) });
  expect(focused()).toBe('스크롤 2');
  show({ items: without(0, 2) });
  expect(focused()).toBe('스크롤 3');
  show({ items: without(0, 2, 3) });
  expect(focused()).toBe('스크롤 1');
});
