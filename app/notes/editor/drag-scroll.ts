import { EditorView } from '@codemirror/view';

import { clamp } from '~/base/numbers';
import { findScrollParent } from '~/ui/scroll-parent';

declare global {
  interface UIEvent {
    /** Known to Chromium only. */
    readonly sourceCapabilities?: { readonly firesTouchEvents: boolean } | null;
  }
}

const edgeZone = 28;
const inset = 8;
const longestStep = 50;

interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** Where the editor is to believe the pointer, and how fast to scroll meanwhile, in pixels a second. */
interface Help {
  readonly x: number;
  readonly y: number;
  readonly speed: number;
}

const speedAt = (depth: number): number => (depth > 0 ? Math.min(36 + 3.6 * depth, 480) : 0);

/** Null where the pointer needs no help: well inside the box. */
export function helpAt(x: number, y: number, { left, right, top, bottom }: Box): Help | null {
  const speed = speedAt(y - (bottom - edgeZone)) - speedAt(top + edgeZone - y);
  const inside = clamp(x, left + inset, right - inset);
  if (speed === 0 && inside === x) return null;
  return { x: inside, y: clamp(y, top + inset, bottom - inset), speed };
}

/** The part of the container in which text can be seen: what sticks to its top covers the rest. */
function visibleBox(container: HTMLElement): Box {
  const { left, top: edge } = container.getBoundingClientRect();
  const inner = left + container.clientLeft;
  let top = edge;
  for (const child of container.children) {
    if (getComputedStyle(child).position !== 'sticky') continue;
    const rect = child.getBoundingClientRect();
    if (rect.top <= edge + 1) top = Math.max(top, rect.bottom);
  }
  return {
    left: inner,
    right: inner + container.clientWidth,
    top,
    bottom: edge + container.clientHeight,
  };
}

let endCurrent: (() => void) | null = null;

function followDrag(container: HTMLElement): void {
  const own = new WeakSet<Event>();
  let last: MouseEvent | null = null;
  let frame: number | null = null;
  let before = 0;
  let owed = 0;

  const help = (event: MouseEvent) => helpAt(event.clientX, event.clientY, visibleBox(container));

  /** Moves the pointer for the editor, which would lose the selection outside its text. */
  const pretend = (event: MouseEvent, { x, y }: Help) => {
    const { screenX, screenY, button, buttons, ctrlKey, shiftKey, altKey, metaKey } = event;
    const keys = { ctrlKey, shiftKey, altKey, metaKey };
    const place = { clientX: x, clientY: y, screenX, screenY, button, buttons };
    const move = new MouseEvent('mousemove', {
      bubbles: true,
      cancelable: true,
      ...place,
      ...keys,
    });
    own.add(move);
    document.dispatchEvent(move);
  };

  const scroll = (now: number) => {
    frame = null;
    const wanted = last && help(last);
    if (!last || !wanted || wanted.speed === 0) return;
    const elapsed = before === 0 ? 16 : Math.min(now - before, longestStep);
    before = now;
    owed += (wanted.speed * elapsed) / 1000;
    const step = Math.trunc(owed);
    owed -= step;
    const { scrollTop } = container;
    container.scrollTop += step;
    if (container.scrollTop !== scrollTop) pretend(last, wanted);
    frame = requestAnimationFrame(scroll);
  };

  const move = (event: MouseEvent) => {
    if (own.has(event)) return;
    if (event.buttons === 0) return end();
    const wanted = help(event);
    last = wanted && event;
    if (!wanted) return;
    event.stopImmediatePropagation();
    pretend(event, wanted);
    if (wanted.speed === 0 || frame !== null) return;
    before = 0;
    owed = 0;
    frame = requestAnimationFrame(scroll);
  };

  const end = () => {
    last = null;
    if (frame !== null) cancelAnimationFrame(frame);
    window.removeEventListener('mousemove', move, true);
    window.removeEventListener('mouseup', end, true);
    window.removeEventListener('blur', end);
    window.removeEventListener('dragstart', end, true);
    if (endCurrent === end) endCurrent = null;
  };

  endCurrent?.();
  endCurrent = end;
  window.addEventListener('mousemove', move, true);
  window.addEventListener('mouseup', end, true);
  window.addEventListener('blur', end);
  // The browser tells of no pointer that moves text, and scrolls by itself.
  window.addEventListener('dragstart', end, true);
}

/** Scrolls the pane when a selection is dragged to its upper or lower edge. */
export const dragScroll = EditorView.domEventObservers({
  mousedown(event, view) {
    const byTouch = event.sourceCapabilities?.firesTouchEvents;
    // The editor's own frame never scrolls, though its style says that it could.
    const container = event.button === 0 && !byTouch && findScrollParent(view.scrollDOM);
    if (container) followDrag(container);
  },
});
