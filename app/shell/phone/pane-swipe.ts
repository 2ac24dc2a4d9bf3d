import { isPhoneLayout } from '~/ui/phone-width';
import { phonePaneStore, showPhonePane } from '~/workspace/phone-panes';

import './pane-swipe.css';
import { drawnPane, paneAfter, type Swipe } from './swipe-rules';

/** A finger that goes nowhere for so long, in ms, wants something else. */
const longestRest = 350;
/** Up to here, in px, it has no direction yet. */
const slack = 10;

interface Finger extends Pick<Swipe, 'from' | 'leftWidth' | 'rightWidth'> {
  readonly x: number;
  readonly y: number;
  readonly since: number;
  readonly lastX: number;
  readonly lastAt: number;
  readonly speed: number;
  readonly isHorizontal: boolean;
}

/** Lets a finger draw the side panes over the main one and back again. */
export function followSwipes(): () => void {
  const listening = new AbortController();
  let finger: Finger | null = null;

  const letGo = () => {
    finger = null;
    document.body.classList.remove('vk-pane-dragging');
    for (const side of [...sides.left(), ...sides.right()]) shiftTo(side, null);
  };

  const begin = (event: TouchEvent) => {
    const [touch, second] = event.touches;
    if (finger) letGo();
    if (!touch || second || !isPhoneLayout() || isLocked(event.target)) return;
    const { clientX: x, clientY: y } = touch;
    const from = phonePaneStore.get();
    const at = event.timeStamp;
    const widths = { leftWidth: widthOf(sides.left()), rightWidth: widthOf(sides.right()) };
    const still = { lastX: x, lastAt: at, speed: 0, isHorizontal: false };
    finger = { from, x, y, since: at, ...widths, ...still };
  };

  const move = (event: TouchEvent) => {
    const [touch, second] = event.touches;
    if (!finger || !touch) return;
    const { clientX: lastX, clientY } = touch;
    const lastAt = event.timeStamp;
    const speed = (lastX - finger.lastX) / Math.max(1, lastAt - finger.lastAt);
    const dx = lastX - finger.x;
    const direction = finger.isHorizontal
      ? 'horizontal'
      : directionOf(dx, clientY - finger.y, lastAt - finger.since);
    if (second || direction === 'other') {
      letGo();
      return;
    }
    const isHorizontal = direction === 'horizontal';
    finger = { ...finger, lastX, lastAt, speed, isHorizontal };
    if (!isHorizontal) return;

    document.body.classList.add('vk-pane-dragging');
    if (event.cancelable) event.preventDefault();
    const { pane, shift } = drawnPane({ ...finger, dx });
    const other = pane === 'left' ? 'right' : 'left';
    for (const side of sides[other]()) shiftTo(side, null);
    for (const side of sides[pane]()) shiftTo(side, shift);
  };

  const end = ({ timeStamp }: TouchEvent) => {
    const lifted = finger;
    if (!lifted) return;
    letGo();
    if (!lifted.isHorizontal) return;
    const dx = lifted.lastX - lifted.x;
    const average = Math.abs(dx) / Math.max(1, timeStamp - lifted.since);
    const speed = Math.max(average, Math.abs(lifted.speed));
    showPhonePane(paneAfter({ ...lifted, dx, speed }));
  };

  const { signal } = listening;
  document.addEventListener('touchstart', begin, { signal, passive: true });
  // The page would scroll or go back in its history, too.
  document.addEventListener('touchmove', move, { signal, passive: false });
  document.addEventListener('touchend', end, { signal });
  document.addEventListener('touchcancel', letGo, { signal });
  document.addEventListener('visibilitychange', letGo, { signal });
  return () => {
    letGo();
    listening.abort();
  };
}

function directionOf(dx: number, dy: number, time: number): 'horizontal' | 'open' | 'other' {
  if (time > longestRest) return 'other';
  if (Math.abs(dx) < slack && Math.abs(dy) < slack) return 'open';
  return Math.abs(dx) > 1.2 * Math.abs(dy) ? 'horizontal' : 'other';
}

const find = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];

const sides = {
  left: () => find('.vk-app > :is(.vk-rail, .vk-left)'),
  right: () => find('.vk-app > .vk-right'),
};

const widthOf = (side: readonly HTMLElement[]): number =>
  side.reduce((sum, { offsetWidth }) => sum + offsetWidth, 0);

/** Null gives the pane back to the style sheet. */
function shiftTo({ style }: HTMLElement, shift: number | null): void {
  style.transform = shift === null ? '' : `translateX(${shift}px)`;
  style.visibility = shift === null ? '' : 'visible';
}

const lockedPlaces =
  '[data-swipe-lock], .vk-tabs, .vk-menu-scrim, .vk-scrim, .vk-sync, input, textarea, select';

/** Whether a finger there has something else to do than to draw panes. */
function isLocked(target: EventTarget | null): boolean {
  if (!(target instanceof Element) || target.closest(lockedPlaces)) return true;
  if (document.body.classList.contains('vk-dragging') || isTextSelected()) return true;
  const editable = target.closest('[contenteditable="true"]');
  if (editable && !editable.matches('.cm-content')) return true;
  return scrollsSideways(target);
}

function isTextSelected(): boolean {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    return field.selectionStart !== field.selectionEnd;
  }
  return document.getSelection()?.isCollapsed === false;
}

/** Long lines of a scroll are no reason to keep its reader from the panes. */
function scrollsSideways(target: Element): boolean {
  for (let place: Element | null = target; place; place = place.parentElement) {
    const isWider = place.scrollWidth > place.clientWidth && !place.matches('.cm-scroller');
    if (isWider && /auto|scroll/.test(getComputedStyle(place).overflowX)) return true;
  }
  return false;
}
