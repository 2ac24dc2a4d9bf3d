import { desktopShell } from '~/base/desktop-door';
import { numberOr } from '~/base/fields';

import { cornerOf, figureBox, type Framing, type Point, type Size } from './placement';
import { windowAround } from './window-size';

/** Where a figure can stand: all over a see-through window, or all over the screen in a window of its own. */
export interface FigureRoom {
  readonly isSeeThrough: boolean;
  size(): Size;
  /** How wide a figure is there, with all that moves along with it. */
  widthOf(framing: Framing): number;
  /** The pointer, measured in the room. */
  pointerAt(event: MouseEvent): Point;
  /** Moves the figure's bottom centre there. */
  put(anchor: Point, framing: Framing): void;
}

/** The window's pass-through tells that the shell can make it see-through. */
export const openRoom = (figure: HTMLElement, onMoved: (by: Point) => void): FigureRoom =>
  desktopShell()?.mascotMouse ? seeThroughWindow(figure) : windowOnScreen(onMoved);

const seeThroughWindow = (figure: HTMLElement): FigureRoom => ({
  isSeeThrough: true,
  size: () => ({ width: innerWidth, height: innerHeight }),
  widthOf: (framing) => figureBox(framing).width,
  pointerAt: ({ clientX: x, clientY: y }) => ({ x, y }),
  put(anchor, framing) {
    const { x, y } = cornerOf(anchor, framing);
    figure.style.translate = `${x}px ${y}px`;
  },
});

/** What a window of its own shows beside and above the figure: there it speaks. */
const [leastWidth, above] = [320, 168];
const settling = 1_000;

/** The figure stands at the bottom of its window, so the window is what moves. */
function windowOnScreen(onMoved: (by: Point) => void): FigureRoom {
  /** Beside another screen, the one where the window is begins elsewhere than at 0. */
  const screenCorner = (): Point => ({
    x: numberOr(Reflect.get(screen, 'availLeft'), 0),
    y: numberOr(Reflect.get(screen, 'availTop'), 0),
  });
  const onScreen = ({ x, y }: Point): Point => ({
    x: x - screenCorner().x,
    y: y - screenCorner().y,
  });
  const corner = (): Point => onScreen({ x: screenX, y: screenY });
  /** Where the system has put the window: seldom exactly where it was asked to. */
  let settled: Point | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // The user may take it by its title bar, which no page hears of.
  let seen = corner();
  const look = (): void => {
    const last = seen;
    seen = corner();
    const isResting = seen.x === last.x && seen.y === last.y;
    // A minimised window has no place.
    if (!isResting || !settled || document.hidden) return;
    const by = { x: seen.x - settled.x, y: seen.y - settled.y };
    settled = seen;
    if (by.x !== 0 || by.y !== 0) onMoved(by);
  };
  setInterval(look, settling);
  const widthOf = (framing: Framing) => Math.max(leastWidth, figureBox(framing).width);
  return {
    isSeeThrough: false,
    size: () => ({ width: screen.availWidth, height: screen.availHeight }),
    widthOf,
    pointerAt: (event) => onScreen({ x: event.screenX, y: event.screenY }),
    put(anchor, framing) {
      const box = figureBox(framing);
      const page = { width: widthOf(framing), height: box.height + above };
      const { width, height } = windowAround(page);
      if (outerWidth !== width || outerHeight !== height) resizeTo(width, height);
      const { x, y } = cornerOf(anchor, framing);
      const { x: left, y: top } = screenCorner();
      moveTo(left + x - (width - box.width) / 2, top + y + box.height - height);
      settled = null;
      clearTimeout(timer);
      timer = setTimeout(() => (settled = corner()), settling);
    },
  };
}
