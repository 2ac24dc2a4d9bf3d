import { clamp } from '~/base/numbers';
import { followPointer, type PointerPlace } from '~/ui/pointer-follow';

import { renderNotes } from '../playing/notes-ahead';
import { tapSound } from '../playing/tap-sound';
import { labStore } from '../song/device-choices';
import { byId, changeNode, usualWeight } from '../song/song-records';
import { boardOf, pushUndo } from '../song/song-undo';
import { deviceLinkTypes } from '../tables/effect-names';
import { linkFromNode, selectNode, type Board, type BoardTarget } from './board';
import { changeLink, joinNodes, placeNode, turnLink } from './board-edits';
import {
  boardPosition,
  nodeX,
  nodeY,
  panelPlace,
  type BoardPlaces,
  type Point,
} from './board-places';
import { targetAt } from './board-targets';
import { pressHeld } from './held-press';

/** Two taps are one gesture within this time, in ms, and distance. */
const tapTime = 360;
const tapReach = 30;

/** How near to the middle of a wire a press counts: fingers are broad, the mouse is exact. */
const pressReach = { mouse: 10, touch: 18 } as const;
const hoverReach = 12;

/** Lets the pointer edit the board: the canvas hears it, and `places` tells where things lie on it now. */
export function followBoard(
  board: Board,
  canvas: HTMLCanvasElement,
  places: () => BoardPlaces,
  signal: AbortSignal,
): void {
  const { band, hand } = board;
  let lastTap = { time: Number.NEGATIVE_INFINITY, x: 0, y: 0 };

  const pointOf = ({ x, y }: PointerPlace): Point => {
    const box = canvas.getBoundingClientRect();
    return { x: x - box.left, y: y - box.top };
  };
  const targetOf = (at: PointerPlace, linkReach = hoverReach): BoardTarget | null => {
    const { over, linkFrom } = hand.get();
    const hovered = over?.kind === 'node' || over?.kind === 'handle' ? over.id : null;
    const handles = [hovered, band.view.get().selected, linkFrom];
    return targetAt(pointOf(at), { places: places(), song: band.song.get(), handles, linkReach });
  };

  /** Where the mouse is, while it is over the board. */
  let mouse: PointerPlace | null = null;
  /** The board may change under a mouse that rests, too. */
  const look = () => {
    const { drag, linkFrom } = hand.get();
    if (!mouse || drag) return;
    const over = targetOf(mouse);
    const pointer = linkFrom === null ? null : pointOf(mouse);
    hand.set((now) =>
      isSame(now.over, over) && pointer === now.pointer ? now : { ...now, over, pointer },
    );
  };
  signal.addEventListener('abort', band.song.subscribe(look));

  const dragLink = (press: PointerEvent, from: number) =>
    followPointer(press, {
      onMove: (at) =>
        hand.set((now) => ({ ...now, drag: 'link', linkFrom: from, pointer: pointOf(at) })),
      onFrame: () => undefined,
      onRelease: (at) => {
        linkFromNode(board, null);
        const target = targetOf(at);
        if (target && 'id' in target) joinNodes(board, from, target.id);
        look();
      },
      onCancel: () => linkFromNode(board, null),
    });

  const dragNode = (press: PointerEvent, id: number) => {
    const before = band.song.get();
    const from = byId(before, id);
    if (!from) return;
    const put = ({ x, y }: Point) =>
      band.song.set((song) => {
        const node = byId(song, id);
        return node && (node.x !== x || node.y !== y) ? changeNode(song, id, { x, y }) : song;
      });
    // The hand holds the node where it took it.
    const held = pointOf({ x: press.clientX, y: press.clientY });
    const grip = { x: nodeX(places(), from) - held.x, y: nodeY(places(), from) - held.y };
    const end = () => hand.set((now) => ({ ...now, drag: null }));
    followPointer(press, {
      onMove: () => {
        if (hand.get().drag) return;
        hand.set((now) => ({ ...now, drag: 'move', over: { kind: 'node', id } }));
        // Where its panel would cover the board, it opens by a press alone.
        if (panelPlace(places()) === null) selectNode(board, null);
      },
      onFrame: (at) => {
        const { x, y } = pointOf(at);
        put(boardPosition(places(), { x: x + grip.x, y: y + grip.y }));
      },
      onRelease: () => {
        end();
        look();
        const now = byId(band.song.get(), id);
        if (now?.x === from.x && now.y === from.y) return;
        pushUndo(band, boardOf(before));
        renderNotes(band);
      },
      onCancel: () => {
        end();
        put(from);
      },
    });
  };

  const pressNode = (press: PointerEvent, id: number) => {
    selectNode(board, id);
    const node = byId(band.song.get(), id);
    if (node) tapSound(band, node);
    if (press.shiftKey && press.pointerType !== 'touch') dragLink(press, id);
    else dragNode(press, id);
  };

  const pressField = ({ pointerType, timeStamp: time, clientX: x, clientY: y }: PointerEvent) => {
    const isSecond =
      time - lastTap.time < tapTime && Math.hypot(x - lastTap.x, y - lastTap.y) < tapReach;
    lastTap = { time: isSecond ? Number.NEGATIVE_INFINITY : time, x, y };
    // With the mouse, the browser tells double clicks by the person's own pace.
    if (isSecond && pointerType === 'touch') placeAt({ x, y });
    else selectNode(board, null);
  };

  const placeOf = (at: PointerPlace): Point => boardPosition(places(), pointOf(at));
  const placeAt = (at: PointerPlace) => {
    if (band.view.get().held === null && targetOf(at)?.kind === 'field') {
      placeNode(board, placeOf(at));
    }
  };

  // The panel waits for the end of the press: what is about to be dragged doesn't slide away under the hand.
  let isPressed = false;
  const openPanel = () => {
    const { selected } = band.view.get();
    if (!isPressed && hand.get().opened !== selected) {
      hand.set((now) => ({ ...now, opened: selected }));
    }
  };
  const onRelease = () => {
    isPressed = false;
    openPanel();
  };
  openPanel();
  signal.addEventListener('abort', band.view.subscribe(openPanel));
  window.addEventListener('pointerup', onRelease, { signal });
  window.addEventListener('pointercancel', onRelease, { signal });

  const onPress = (press: PointerEvent) => {
    if (press.button !== 0) return;
    isPressed = true;
    const reach = pressReach[press.pointerType === 'touch' ? 'touch' : 'mouse'];
    const target = targetOf({ x: press.clientX, y: press.clientY }, reach);
    const { linkFrom } = hand.get();
    const { held } = band.view.get();
    if (target?.kind === 'handle') dragLink(press, target.id);
    else if (linkFrom !== null) {
      linkFromNode(board, null);
      if (target?.kind === 'node') joinNodes(board, linkFrom, target.id);
    } else if (held) {
      if (target?.kind === 'node') pressHeld(board, held, { node: target.id });
      else if (target?.kind === 'field') pressHeld(board, held, { place: placeOf(press) });
    } else if (target?.kind === 'node') pressNode(press, target.id);
    else if (target?.kind === 'link') turnLink(board, target.link);
    else pressField(press);
  };

  const onHover = ({ pointerType, clientX: x, clientY: y }: PointerEvent) => {
    if (pointerType === 'touch') return;
    mouse = { x, y };
    look();
  };

  const onWheel = (event: WheelEvent) => {
    if (event.deltaY === 0) return;
    const target = targetOf({ x: event.clientX, y: event.clientY });
    const up = event.deltaY < 0 ? 1 : -1;
    const lab = labStore.get();
    if (target?.kind === 'node' && lab.depth) {
      event.preventDefault();
      const layer = ([0, 1, 2] as const)[(byId(band.song.get(), target.id)?.layer ?? 0) - up];
      if (layer !== undefined) band.song.set((song) => changeNode(song, target.id, { layer }));
    }
    if (target?.kind !== 'link') return;
    const { link } = target;
    const turned = (value: number) => clamp(Math.round(10 * value + up) / 10, 0.1, 1);
    if (deviceLinkTypes.some((type) => type === link.type)) {
      event.preventDefault();
      changeLink(board, link, { w: turned(link.w ?? usualWeight) });
    } else if (lab.links) {
      event.preventDefault();
      changeLink(board, link, { p: turned(link.p ?? 1) });
    }
  };

  canvas.addEventListener('pointerdown', onPress, { signal });
  // After a tap, browsers send a click. By then the panel of the node lies under the finger.
  const dropClick = (event: TouchEvent) => event.cancelable && event.preventDefault();
  canvas.addEventListener('touchend', dropClick, { signal, passive: false });
  canvas.addEventListener('pointermove', onHover, { signal });
  canvas.addEventListener('wheel', onWheel, { signal, passive: false });
  const onLeave = () => {
    mouse = null;
    hand.set((now) => (now.over ? { ...now, over: null } : now));
  };
  canvas.addEventListener('pointerleave', onLeave, { signal });
  const onDoubleClick = ({ clientX: x, clientY: y }: MouseEvent) => placeAt({ x, y });
  canvas.addEventListener('dblclick', onDoubleClick, { signal });
}

function isSame(one: BoardTarget | null, other: BoardTarget | null): boolean {
  if (one?.kind !== other?.kind) return false;
  if (one?.kind === 'link') return other?.kind === 'link' && one.link === other.link;
  return !(one && 'id' in one) || (other !== null && 'id' in other && one.id === other.id);
}
