import type { ZoomableDrawing } from './zoomable-drawing';

const keyStep = 1.25;
const arrowStep = 48;
/** A pointer that moved this far dragged; a shorter way is a click. */
const dragDistance = 4;
const wheelStep = 0.02;
const greatestWheelDelta = 24;

const pans = new Map<string, readonly [dx: number, dy: number]>([
  ['ArrowLeft', [arrowStep, 0]],
  ['ArrowRight', [-arrowStep, 0]],
  ['ArrowUp', [0, arrowStep]],
  ['ArrowDown', [0, -arrowStep]],
]);

interface Point {
  readonly x: number;
  readonly y: number;
}

/** Safari's own pinch events. */
interface GestureEvent extends UIEvent {
  readonly scale: number;
  readonly clientX: number;
  readonly clientY: number;
}

const isGesture = (event: Event): event is GestureEvent => 'scale' in event && 'clientX' in event;

const pointOf = (event: MouseEvent): Point => ({ x: event.clientX, y: event.clientY });
const distance = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y);
const middle = (one: Point, other: Point): Point => ({
  x: (one.x + other.x) / 2,
  y: (one.y + other.y) / 2,
});

/**
 * Zooms and moves the drawing by pointer, wheel and keys. The wheel and pinches are left to the page until
 * `setActive` claims them. `isControl` tells nodes of the viewer's own buttons.
 */
export function listenForZoom(
  host: HTMLElement,
  drawing: ZoomableDrawing,
  isControl: (node: Node) => boolean,
) {
  const pointers = new Map<number, Point>();
  let dragged = 0;
  let suppressClick = false;
  let gestureScale = 0;
  const isOnControls = ({ target }: Event) => target instanceof Node && isControl(target);

  const always = new AbortController();
  let whileActive: AbortController | undefined;

  const listen = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    listener: (event: HTMLElementEventMap[Name]) => void,
    capture = false,
  ) => host.addEventListener(name, listener, { capture, signal: always.signal });

  listen('pointerdown', () => (suppressClick = false), true);
  listen('pointerdown', (event) => {
    const isOtherButton = event.pointerType === 'mouse' && event.button !== 0;
    if (!drawing.active || isOnControls(event) || isOtherButton) return;
    pointers.set(event.pointerId, pointOf(event));
    dragged = 0;
    if (pointers.size === 2 || drawing.isZoomed) drawing.setCursor('grabbing');
  });
  listen('pointermove', (event) => {
    const before = pointers.get(event.pointerId);
    if (!before) return;
    if (event.pointerType === 'mouse' && event.buttons === 0) {
      // The button was let go outside the host.
      release(event);
      return;
    }
    const now = pointOf(event);
    const [other] = Array.from(pointers).filter(([id]) => id !== event.pointerId);
    pointers.set(event.pointerId, now);
    if (other) pinch(before, now, other[1]);
    else drag(now.x - before.x, now.y - before.y);
    if (suppressClick) hold(event);
  });
  listen('pointerup', release);
  listen('pointercancel', release);

  /** Follows a drag beyond the host. Not before it is one: the holder gets the click, too, and a link would miss it. */
  function hold({ pointerId }: PointerEvent): void {
    try {
      host.setPointerCapture(pointerId);
    } catch {
      // The pointer may be gone already; the drag then ends at the host's edge.
    }
  }

  function release({ pointerId }: PointerEvent): void {
    pointers.delete(pointerId);
    if (pointers.size === 0 && drawing.isZoomed) drawing.setCursor('grab');
  }

  function pinch(before: Point, now: Point, other: Point): void {
    const from = distance(before, other);
    const to = distance(now, other);
    const centreBefore = middle(before, other);
    const centre = middle(now, other);
    if (from > 0 && to > 0) drawing.zoomTo((drawing.scale * to) / from, centre.x, centre.y);
    drawing.pan(centre.x - centreBefore.x, centre.y - centreBefore.y);
    suppressClick = true;
  }

  function drag(dx: number, dy: number): void {
    if (!drawing.isZoomed) return;
    dragged += Math.abs(dx) + Math.abs(dy);
    if (dragged > dragDistance) suppressClick = true;
    drawing.pan(dx, dy);
  }

  listen(
    'click',
    (event) => {
      // A detail of 0 is a click by keyboard.
      if (!suppressClick || event.detail === 0) return;
      suppressClick = false;
      event.preventDefault();
      event.stopPropagation();
    },
    true,
  );
  listen('dblclick', (event) => {
    if (!drawing.active || isOnControls(event)) return;
    event.preventDefault();
    if (drawing.isZoomed) drawing.reset();
    else drawing.zoomTo(Math.max(1, drawing.fit * 2), event.clientX, event.clientY);
  });
  listen('keydown', (event) => {
    const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
    if (!drawing.active || isOnControls(event) || isShortcut) return;
    if (pressed(event.key)) event.preventDefault();
  });
  listen('focusin', ({ target }) => {
    const svg = host.querySelector<SVGSVGElement>(':scope > svg:first-child');
    if (svg && target === svg) svg.style.outline = svg.matches(':focus-visible') ? '' : 'none';
  });

  /** Whether the key did something. */
  function pressed(key: string): boolean {
    const pan = pans.get(key);
    if (key === '+' || key === '=') drawing.zoomBy(keyStep);
    else if (key === '-') drawing.zoomBy(1 / keyStep);
    else if (!drawing.isZoomed) return false;
    else if (key === '0' || key === 'Escape') drawing.reset();
    else if (pan) drawing.pan(...pan);
    else return false;
    return true;
  }

  function listenWhileActive(signal: AbortSignal): void {
    const options = { signal, passive: false };
    host.addEventListener(
      'wheel',
      (event) => {
        if (!event.ctrlKey && !event.metaKey) return;
        event.preventDefault();
        drawing.measure();
        const delta = Math.max(-greatestWheelDelta, Math.min(greatestWheelDelta, -event.deltaY));
        drawing.zoomTo(drawing.scale * 2 ** (delta * wheelStep), event.clientX, event.clientY);
      },
      options,
    );
    host.addEventListener(
      'gesturestart',
      (event) => {
        event.preventDefault();
        drawing.measure();
        gestureScale = drawing.scale;
      },
      options,
    );
    host.addEventListener(
      'gesturechange',
      (event) => {
        if (!gestureScale || !isGesture(event)) return;
        event.preventDefault();
        drawing.zoomTo(gestureScale * event.scale, event.clientX, event.clientY);
      },
      options,
    );
    host.addEventListener('gestureend', () => (gestureScale = 0), options);
  }

  const setActive = (isActive: boolean) => {
    if (isActive === (whileActive !== undefined)) return;
    whileActive?.abort();
    whileActive = undefined;
    gestureScale = 0;
    if (!isActive) return;
    whileActive = new AbortController();
    listenWhileActive(whileActive.signal);
  };
  return {
    setActive,
    stop() {
      setActive(false);
      always.abort();
    },
  };
}
