import { soundName } from '../playing/sound-name';
import { tapSound } from '../playing/tap-sound';
import type { NodeRecord } from '../song/song-records';
import { linkFromNode, selectNode, type Board } from './board';
import { joinNodes, placeNode } from './board-edits';
import { nodeX, nodeY, type BoardPlaces } from './board-places';
import { isBox } from './board-sheet';
import { pressHeld } from './held-press';

interface BoardSpotsProps {
  readonly board: Board;
  readonly places: BoardPlaces;
}

/** The board for keys and screen readers: an unseen button over each node and one over the field. */
export function BoardSpots({ board, places }: BoardSpotsProps) {
  const { band, hand } = board;
  const nodes = band.song.use((song) => song.nodes);
  const selected = band.view.use((view) => view.selected);
  // With another chord, nodes sound other notes.
  band.view.use((view) => view.chord);

  const press = (node: NodeRecord) => {
    const { linkFrom } = hand.get();
    if (linkFrom !== null) {
      linkFromNode(board, null);
      joinNodes(board, linkFrom, node.id);
      return;
    }
    const { held } = band.view.get();
    if (held) {
      pressHeld(board, held, { node: node.id });
      return;
    }
    selectNode(board, node.id);
    tapSound(band, node);
  };
  const pressField = () => {
    const { held } = band.view.get();
    const place = freeMiddle(nodes);
    if (held) pressHeld(board, held, { place });
    else placeNode(board, place);
  };
  const point = (node: NodeRecord | null) =>
    hand.set((now) => ({ ...now, over: node && { kind: 'node', id: node.id } }));
  return (
    <div className="vk-flow-spots">
      <button
        type="button"
        className="is-field"
        aria-label="빈 곳 — 노드 놓기"
        onClick={pressField}
      />
      {nodes.map((node) => (
        <button
          key={node.id}
          type="button"
          className={isBox(node) ? 'is-box' : undefined}
          data-sfx="off"
          aria-label={`${soundName(band, node)}, 노드 ${node.id}`}
          aria-pressed={node.id === selected}
          style={{ left: nodeX(places, node), top: nodeY(places, node) }}
          onClick={() => press(node)}
          onFocus={() => point(node)}
          onBlur={() => point(null)}
        />
      ))}
    </div>
  );
}

/** The middle of the board, or the nearest place beside it that is free. */
function freeMiddle(nodes: readonly NodeRecord[]): { readonly x: number; readonly y: number } {
  const y = 0.5;
  const isFree = (x: number) => nodes.every((node) => Math.hypot(node.x - x, node.y - y) > 0.07);
  const places = [0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5].map((step) => 0.5 + step * 0.08);
  return { x: places.find(isFree) ?? 0.5, y };
}
