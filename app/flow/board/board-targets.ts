import { byId, type NodeRecord, type SongState } from '../song/song-records';
import type { BoardTarget } from './board';
import { isInField, nx, ny, type BoardPlaces, type Point } from './board-places';
import { wireRoute } from './wire-routes';

interface BoardPress {
  readonly places: BoardPlaces;
  readonly song: SongState;
  /** The nodes that show the square from which links are drawn. */
  readonly handles: readonly (number | null)[];
  /** How near the middle of a wire counts. */
  readonly linkReach: number;
}

const nodeReach = 30;
const handleReach = 11;

/** What lies under a point: first the handles, then the node on top, then the middle of a wire. */
export function targetAt(
  point: Point,
  { places, song, handles, linkReach }: BoardPress,
): BoardTarget | null {
  const isNear = ({ x, y }: Point, reach: number) => Math.hypot(x - point.x, y - point.y) <= reach;
  for (const id of handles) {
    const node = id === null ? undefined : byId(song, id);
    if (node && isNear(handlePos(places, node), handleReach))
      return { kind: 'handle', id: node.id };
  }
  const node = song.nodes.findLast((each) =>
    isNear({ x: nx(places, each), y: ny(places, each) }, nodeReach),
  );
  if (node) return { kind: 'node', id: node.id };
  const link = song.links.find((each) => {
    const mid = wireRoute(places, song, each)?.mid;
    return mid && isNear(mid, linkReach);
  });
  if (link) return { kind: 'link', link };
  return isInField(places, point) ? { kind: 'field' } : null;
}

/** The middle of the small square beside a node. */
const handlePos = (places: BoardPlaces, node: NodeRecord): Point => ({
  x: nx(places, node) + places.radius + 16,
  y: ny(places, node) + 9.5,
});
