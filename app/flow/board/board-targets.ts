import { byId, type NodeRecord, type SongState } from '../song/song-records';
import type { BoardTarget } from './board';
import { isInField, nodeX, nodeY, type BoardPlaces, type Point } from './board-places';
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

/** What lies under a point: first the handles, then the nearest node, then the nearest middle of a wire. */
export function targetAt(
  point: Point,
  { places, song, handles, linkReach }: BoardPress,
): BoardTarget | null {
  const farFrom = ({ x, y }: Point) => Math.hypot(x - point.x, y - point.y);
  for (const id of handles) {
    const node = id === null ? undefined : byId(song, id);
    if (node && farFrom(handlePlace(places, node)) <= handleReach) {
      return { kind: 'handle', id: node.id };
    }
  }
  const node = nearest(song.nodes, nodeReach, (each) =>
    farFrom({ x: nodeX(places, each), y: nodeY(places, each) }),
  );
  if (node) return { kind: 'node', id: node.id };
  const link = nearest(song.links, linkReach, (each) => {
    const mid = wireRoute(places, song, each)?.mid;
    return mid ? farFrom(mid) : Infinity;
  });
  if (link) return { kind: 'link', link };
  return isInField(places, point) ? { kind: 'field' } : null;
}

/** Of several that are as near, the one on top. */
function nearest<Thing>(
  things: readonly Thing[],
  reach: number,
  farFrom: (thing: Thing) => number,
): Thing | undefined {
  let found: Thing | undefined;
  let least = reach;
  for (const thing of things) {
    const far = farFrom(thing);
    if (far <= least) [found, least] = [thing, far];
  }
  return found;
}

/** The middle of the small square beside a node. */
const handlePlace = (places: BoardPlaces, node: NodeRecord): Point => ({
  x: nodeX(places, node) + places.radius + 16,
  y: nodeY(places, node) + 9.5,
});
