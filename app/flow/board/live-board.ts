import type { Store } from '~/base/store';

import { labStore } from '../song/device-choices';
import { byId } from '../song/song-records';
import { selectNode, type Board } from './board';
import { followBoard } from './board-gestures';
import { panBeside, panelPlace, resize, type BoardPlaces } from './board-places';
import { BoardPainter } from './draw-board';

/** Milliseconds between two frames: what glows and creeps looks the same at half of what a screen can show. */
const calmPause = 28;

interface ShownBoard {
  readonly board: Board;
  readonly canvas: HTMLCanvasElement;
  /** Kept in step with the canvas and the number of nodes. */
  readonly places: Store<BoardPlaces>;
  /** Told when the board comes into sight and when it goes. */
  readonly onShown: (isShown: boolean) => void;
}

/** Brings a board to life on a canvas, until the returned function is called. Frames are drawn only while something moves. */
export function showBoard({ board, canvas, places, onShown }: ShownBoard): () => void {
  const { band, hand } = board;
  const painter = new BoardPainter(band, canvas);
  const shown = new AbortController();
  const { signal } = shown;
  let frame = 0;
  let isShown = false;
  const calm = matchMedia('(prefers-reduced-motion: reduce)');
  let timer: ReturnType<typeof setTimeout> | undefined;

  const drawFrame = () => {
    frame = 0;
    slideBoard();
    const { selected } = band.view.get();
    const { over, linkFrom, pointer, opened } = hand.get();
    const hover = over?.kind === 'node' || over?.kind === 'handle' ? over.id : null;
    const wire = over?.kind === 'link' ? over.link : null;
    const panelAt = opened === null ? null : panelPlace(places.get());
    const choice = { selected, hover, wire, linkFrom, panelAt };
    const moves = painter.draw({ places: places.get(), choice, pointer });
    for (const follow of board.frames) follow();
    if (!moves) return;
    clearTimeout(timer);
    timer = setTimeout(wake, calmPause);
  };
  const wake = () => {
    if (isShown && frame === 0) frame = requestAnimationFrame(drawFrame);
  };

  /** Brings the selected node out from under its panel, a fifth of the way with each frame. */
  const slideBoard = () => {
    const now = places.get();
    const { opened } = hand.get();
    const node = opened === null ? undefined : byId(band.song.get(), opened);
    const panelAt = panelPlace(now);
    const aim = node && panelAt !== null ? panBeside(now, node, panelAt) : 0;
    if (now.pan === aim) return;
    const isThere = Math.abs(aim - now.pan) < 0.5 || calm.matches;
    places.set({ ...now, pan: isThere ? aim : now.pan + (aim - now.pan) / 5 });
    wake();
  };

  const measure = () => {
    const { clientWidth, clientHeight } = canvas;
    const count = band.song.get().nodes.length;
    const next = resize(clientWidth, clientHeight, count);
    places.set((now) =>
      now.width === next.width && now.height === next.height && now.size === next.size
        ? now
        : { ...next, pan: now.pan },
    );
    wake();
  };
  const sizes = new ResizeObserver(measure);
  sizes.observe(canvas);
  const sight = new IntersectionObserver((entries) => {
    isShown = entries.at(-1)?.isIntersecting ?? false;
    onShown(isShown);
    wake();
  });
  sight.observe(canvas);
  const changeColours = () => {
    painter.changeColours();
    wake();
  };
  const theme = new MutationObserver(changeColours);
  theme.observe(document.documentElement, { attributes: true });
  // A canvas draws with what is there, and doesn't hear when its font arrives.
  document.fonts.addEventListener('loadingdone', changeColours, { signal });

  /** A panel that covers the nodes makes way for the one that gets the link. */
  const showNodes = () => {
    if (hand.get().linkFrom !== null && panelPlace(places.get()) === null) selectNode(board, null);
  };
  const ends = [
    band.song.subscribe(measure),
    hand.subscribe(showNodes),
    ...[band.view, hand, labStore].map((store) => store.subscribe(wake)),
  ];
  followBoard(board, canvas, places.get, signal);
  return () => {
    shown.abort();
    cancelAnimationFrame(frame);
    clearTimeout(timer);
    for (const observer of [sizes, sight, theme]) observer.disconnect();
    for (const end of ends) end();
    onShown(false);
  };
}
