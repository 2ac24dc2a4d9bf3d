import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { pickZone, startListDrag, type DropZone } from './list-drag';
import { clearPage, drawPage } from '../styles/test-page';

const dropped = vi.fn();
const rested = vi.fn();
const opened = vi.fn();
const names = ['첫째', '둘째', '셋째'];

beforeEach(() => {
  vi.useFakeTimers();
  drawPage(
    <div style={{ width: 200 }}>
      {names.map((name) => (
        <button
          key={name}
          type="button"
          data-name={name}
          style={{ display: 'block', height: 40, width: '100%' }}
          onClick={() => opened(name)}
          onPointerDown={(event) =>
            startListDrag(event, () => ({
              targets: '[data-name]',
              label: name,
              zones: (element) => (element === row(name) ? [] : ['before', 'after']),
              onDrop: ({ el, zone }) => dropped(`${zone} ${el.textContent}`),
              onRest: () => rested(name),
            }))
          }
        >
          {name}
        </button>
      ))}
    </div>,
  );
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
  vi.clearAllMocks();
  clearPage();
});

function row(name: string): Element {
  const element = document.querySelector(`[data-name="${name}"]`);
  if (!element) throw new Error(`no row ${name}`);
  return element;
}

const ghost = () => document.querySelector('.vk-drag-ghost')?.textContent;

/** A pointer that goes down in the middle of the first row. */
function press(pointerType: 'mouse' | 'touch') {
  const { left, top } = row('첫째').getBoundingClientRect();
  const fire = (type: string, x = 0, y = 0) => {
    const place = { clientX: left + 50 + x, clientY: top + 20 + y };
    const init = { pointerId: 1, pointerType, isPrimary: true, bubbles: true, ...place };
    row('첫째').dispatchEvent(new PointerEvent(type, init));
  };
  fire('pointerdown');
  return {
    move: (x: number, y: number) => fire('pointermove', x, y),
    release() {
      fire('pointerup');
      row('첫째').dispatchEvent(new MouseEvent('click', { bubbles: true }));
    },
    cancel: () => fire('pointercancel'),
  };
}

it('drags with the mouse after more than four pixels, and then the release is no click', () => {
  const mouse = press('mouse');
  mouse.move(0, 4);
  expect(ghost()).toBeUndefined();
  mouse.move(0, 5);
  expect(ghost()).toBe('첫째');
  // The lower half of the second row: the gap belongs to the third one.
  mouse.move(0, 52);
  expect(row('셋째').classList).toContain('is-drop-before');
  mouse.release();
  expect(dropped.mock.calls).toEqual([['before 셋째']]);
  expect(opened).not.toHaveBeenCalled();
  expect(ghost()).toBeUndefined();
  expect(document.querySelector('.is-drop-before, .is-drag-source')).toBeNull();

  vi.runAllTimers();
  press('mouse').release();
  expect(opened).toHaveBeenCalledOnce();
});

it('drags by touch after a long press, and lets an early move scroll', () => {
  const scrolling = press('touch');
  scrolling.move(0, 9);
  vi.advanceTimersByTime(400);
  expect(ghost()).toBeUndefined();

  const finger = press('touch');
  finger.move(0, 8);
  vi.advanceTimersByTime(350);
  expect(ghost()).toBe('첫째');
  finger.move(0, 90);
  const scroll = new Event('touchmove', { bubbles: true, cancelable: true });
  row('첫째').dispatchEvent(scroll);
  expect(scroll.defaultPrevented).toBe(true);
  finger.cancel();
  expect(dropped).not.toHaveBeenCalled();
  expect(ghost()).toBeUndefined();
});

it('tells of a finger that held a row and let go of it again', () => {
  const finger = press('touch');
  vi.advanceTimersByTime(350);
  finger.move(0, 60);
  finger.move(0, 2);
  finger.release();
  expect(rested.mock.calls).toEqual([['첫째']]);
  expect(dropped).not.toHaveBeenCalled();
  expect(opened).not.toHaveBeenCalled();
});

it('lets go when Escape is pressed', () => {
  const mouse = press('mouse');
  mouse.move(0, 52);
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(ghost()).toBeUndefined();
  mouse.release();
  expect(dropped).not.toHaveBeenCalled();
  expect(opened).not.toHaveBeenCalled();
});

describe('the zone at a height of a row', () => {
  const all: DropZone[] = ['before', 'after', 'into'];
  it.each<[DropZone[], number, DropZone | undefined]>([
    [all, 0.27, 'before'],
    [all, 0.5, 'into'],
    [all, 0.73, 'after'],
    [['into'], 0.1, 'into'],
    [['before', 'into'], 0.1, 'into'],
    [['before', 'after'], 0.49, 'before'],
    [['before', 'after'], 0.5, 'after'],
    [['after'], 0.1, 'after'],
    [[], 0.5, undefined],
  ])('%j at %d is %s', (zones, at, zone) => {
    const { top, height } = row('둘째').getBoundingClientRect();
    expect(pickZone(row('둘째'), top + height * at, zones)).toBe(zone);
  });
});
