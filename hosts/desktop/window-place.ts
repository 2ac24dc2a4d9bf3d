import { fieldsOf, jsonIn, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { readSaved } from '~/base/saved-value';

const mainKey = 'vesk-window-place';

/** Where a window stands, in the coordinates of all screens together. */
export interface WindowPlace {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly isMaximised: boolean;
}

/** What a frame that the system draws takes at most. Browsers count it neither to the window nor to its place. */
const frame = { left: 8, top: 40, width: 16, height: 48 };
const noFrame = { left: 0, top: 0, width: 0, height: 0 };

/** After that, in ms, a window stands where the system has put it. */
const settling = 500;

type AskShell = (place: WindowPlace) => Promise<unknown>;

/**
 * Opens the main window as the user has left it. The browser forgets that when there are dots in the address, and what
 * it is told as it starts holds for all its windows, those of characters too. The shell is asked for what browsers
 * refuse a page: another screen, and a maximised window.
 */
export function keepWindowPlace(askShell: AskShell): void {
  const last = readPlace(mainKey);
  if (isNew()) {
    moveHere(last);
    if (last.isMaximised || !isOnScreen(last)) void moveThere(last, askShell);
  }
  rememberPlace(mainKey);
}

/** Opens a character on the screen where the user has left it. There, it finds its place itself. */
export function keepScreen(servantId: string, askShell: AskShell): void {
  const key = `${mainKey}:${servantId}`;
  const last = readPlace(key);
  if (isNew() && !isOnScreen(last)) askShell(last).catch(() => undefined);
  rememberPlace(key);
}

/** A window that is only loaded again stands where it stood. */
function isNew(): boolean {
  const [visit] = performance.getEntriesByType('navigation');
  return !(visit instanceof PerformanceNavigationTiming) || visit.type === 'navigate';
}

function rememberPlace(key: string): void {
  window.addEventListener('pagehide', () => {
    // A minimised window has no place.
    if (!document.hidden) localStorage.setItem(key, JSON.stringify(placeNow()));
  });
}

async function moveThere(place: WindowPlace, askShell: AskShell): Promise<void> {
  await askShell(place).catch(() => undefined);
  await new Promise((resolve) => setTimeout(resolve, settling));
  // The other screen may be gone.
  if (!isOnScreen(placeNow())) moveHere(place);
}

function readPlace(key: string): WindowPlace {
  const saved = fieldsOf(jsonIn(readSaved(key)));
  const room = roomHere();
  const width = numberOr(saved.width, 1440);
  const height = numberOr(saved.height, 900);
  return {
    x: numberOr(saved.x, room.x + (room.width - width) / 2),
    y: numberOr(saved.y, room.y + (room.height - height) / 2),
    width,
    height,
    isMaximised: saved.isMaximised === true,
  };
}

const placeNow = (): WindowPlace => ({
  x: screenX,
  y: screenY,
  width: outerWidth,
  height: outerHeight,
  // Only then a window reaches from edge to edge: one that is opened leaves room for its frame.
  isMaximised: outerWidth >= screen.availWidth && outerHeight > screen.availHeight / 2,
});

/** Moves the window as near to the place as it fits on the screen where it is. */
function moveHere({ x, y, width, height }: WindowPlace): void {
  const room = roomHere();
  const size = { width: Math.min(width, room.width), height: Math.min(height, room.height) };
  resizeTo(size.width, size.height);
  moveTo(
    clamp(x, room.x, room.x + room.width - size.width),
    clamp(y, room.y, room.y + room.height - size.height),
  );
}

/** Whether the page has a window without tabs, as the shell opens them. */
export const isOwnWindow = (): boolean => matchMedia('(display-mode: standalone)').matches;

/** What the screen under the window has for it. */
function roomHere() {
  const { left, top, width, height } = outerHeight === innerHeight ? frame : noFrame;
  const corner = screenCorner();
  return {
    x: corner.x + left,
    y: corner.y + top,
    width: screen.availWidth - width,
    height: screen.availHeight - height,
  };
}

/** Whether the middle of the place lies on the screen under the window. */
function isOnScreen({ x, y, width, height }: WindowPlace): boolean {
  const corner = screenCorner();
  const [right, down] = [x + width / 2 - corner.x, y + height / 2 - corner.y];
  return right >= 0 && right < screen.availWidth && down >= 0 && down < screen.availHeight;
}

/** Beside another screen, or a panel, this one begins elsewhere than at 0. */
const screenCorner = () => ({
  x: numberOr(Reflect.get(screen, 'availLeft'), 0),
  y: numberOr(Reflect.get(screen, 'availTop'), 0),
});
