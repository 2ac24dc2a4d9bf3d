import { desktopShell } from '~/base/desktop-door';

import type { FigureLife } from './frame-loop';
import type { FigureRoom } from './figure-room';
import { figureBox, type Framing, type Point } from './placement';

interface FigurePointerOptions {
  readonly root: HTMLElement;
  /** Takes the presses that are meant for the figure. */
  readonly holder: HTMLElement;
  readonly room: FigureRoom;
  readonly life: FigureLife;
  readonly framing: () => Framing;
  /** Whether the figure is drawn at this point of the window. */
  readonly hits: (point: Point) => boolean;
  /** Whether a menu is open, which then has the pointer. */
  readonly isBusy: () => boolean;
  readonly anchor: () => Point;
  /** Moves the figure; for good at the end of a drag. */
  readonly move: (anchor: Point, isEnd: boolean) => void;
}

/** Further than this, a press is a drag and no poke. */
const leastDrag = 6;

/**
 * Lets a figure look at the pointer, be poked and be dragged. Where nothing is drawn, a see-through window lets
 * clicks pass. Returns what tells it whether they may.
 */
export function followPointer(options: FigurePointerOptions): (through: boolean) => void {
  const { root, holder, room, life, framing, hits, isBusy, anchor, move } = options;
  const shell = desktopShell();
  let passesThrough: boolean | undefined;
  const letThrough = (through: boolean) => {
    if (through === passesThrough) return;
    passesThrough = through;
    shell?.mascotMouse?.(through).catch(() => undefined);
  };

  interface Drag {
    readonly from: Point;
    /** Where the figure was taken, seen from its anchor. */
    readonly grip: Point;
    isMoving: boolean;
  }
  let drag: Drag | null = null;
  const anchorUnder = (point: Point, { grip }: Drag): Point => ({
    x: point.x - grip.x,
    y: point.y - grip.y,
  });

  const look = ({ clientX, clientY }: MouseEvent) => {
    const { width, height } = figureBox(framing());
    const figure = holder.parentElement?.getBoundingClientRect();
    if (!figure) return;
    const [x, y] = [clientX - figure.left, clientY - figure.top];
    const isNear = x > -width / 2 && x < 1.5 * width && y > -height / 2 && y < height + 20;
    if (!isNear && !drag) return;
    const eyes = height * (framing() === 'bust' ? 0.3 : 0.1);
    life.nearAt = Date.now();
    life.gaze = { x: ((x - width / 2) / width) * 2, y: -(y - eyes) / height };
  };

  root.addEventListener('pointermove', (event) => {
    look(event);
    if (drag) return;
    const { target, clientX: x, clientY: y } = event;
    const isOnWords = target instanceof Element && target.closest(wordy) !== null;
    letThrough(!isBusy() && !isOnWords && !hits({ x, y }));
  });
  shell?.onMascotHover?.((point) => {
    if (drag || isBusy() || !hits(point)) return;
    // The shell may have lost it meanwhile.
    passesThrough = undefined;
    letThrough(false);
  });
  document.documentElement.addEventListener('pointerleave', () => {
    life.gaze = { x: 0, y: 0 };
    life.nearAt = 0;
    if (!drag && !isBusy()) letThrough(true);
  });

  holder.addEventListener('pointerdown', (event) => {
    const { button, isPrimary, pointerId, clientX: x, clientY: y } = event;
    if (button !== 0 || !isPrimary || !hits({ x, y })) return;
    holder.setPointerCapture(pointerId);
    const from = room.pointerAt(event);
    const { x: left, y: top } = anchor();
    drag = {
      from,
      grip: { x: from.x - left, y: from.y - top },
      isMoving: false,
    };
    root.classList.add('is-dragging');
  });
  holder.addEventListener('pointermove', (event) => {
    if (!drag) return;
    const point = room.pointerAt(event);
    drag.isMoving ||= Math.hypot(point.x - drag.from.x, point.y - drag.from.y) > leastDrag;
    if (drag.isMoving) move(anchorUnder(point, drag), false);
  });
  const end = () => {
    drag = null;
    root.classList.remove('is-dragging');
  };
  holder.addEventListener('pointerup', (event) => {
    const ended = drag;
    if (!ended) return;
    end();
    const point = room.pointerAt(event);
    const { width, height } = room.size();
    const isInside = point.x >= 0 && point.y >= 0 && point.x <= width && point.y <= height;
    if (!ended.isMoving) life.pokedAt = Date.now();
    else if (isInside || !shell?.mascotDisplay) move(anchorUnder(point, ended), true);
    else {
      // Another screen may lie there, which only the shell can measure.
      void shell
        .mascotDisplay()
        .catch(() => point)
        .then((found) => move(anchorUnder(found, ended), true));
    }
  });
  for (const name of ['pointercancel', 'lostpointercapture'] as const) {
    holder.addEventListener(name, end);
  }
  window.addEventListener('blur', end);
  return letThrough;
}

/** What is read or pressed beside the figure. */
const wordy = '.vk-mascot-bubble, .vk-mascot-note, .vk-menu';
