import { squarify, type Tile } from './squarify';
import type { TreemapNode } from './model';

export const fullHeader = 28;
const shortHeader = 18;
/** What must be left below a full header, and below any. */
const leastBelowFull = 12;
const leastBelow = 8;
const leastHeadedWidth = 24;
/** The area that a leaf has in a map that is neither crowded nor airy. */
const usualLeafArea = 800;

export interface PlacedTile extends Tile {
  readonly node: TreemapNode;
  readonly parent: PlacedTile | undefined;
  /** Which of the outermost nodes it lies in. */
  readonly series: number;
  /** Of a section, what its leaves have together. */
  value: number;
  readonly children: PlacedTile[];
  /** The height of the band with a section's name; 0 when there is no room for one. */
  header: number;
}

/** Gives every node with a value its tile. Sections come before what lies in them. */
export function placeTiles(
  roots: readonly TreemapNode[],
  width: number,
  height: number,
  ownGap: number | undefined,
): readonly PlacedTile[] {
  const all = buildTiles(roots);
  const leafCount = all.filter(({ node, value }) => !node.children && value > 0).length;
  const leafArea = (width * height) / Math.max(1, leafCount);
  const air = Math.max(0, Math.min(1, Math.log10(leafArea / usualLeafArea)));
  const gap = ownGap ?? Math.round(2 + 2 * air);
  const side = Math.round(3 + 3 * air);

  const outermost = all.filter(({ parent }) => !parent);
  const placed = placeSiblings(outermost, { x: 0, y: 0, w: width, h: height }, gap);
  for (const tile of placed) {
    if (tile.children.length === 0) continue;
    const { x, y, w, h } = tile;
    const header = h - fullHeader - side >= leastBelowFull ? fullHeader : shortHeader;
    const isHeaded = w > Math.max(leastHeadedWidth, 2 * side) && h - header - side >= leastBelow;
    if (isHeaded) tile.header = header;
    const inside = isHeaded
      ? { x: x + side, y: y + header, w: w - 2 * side, h: h - header - side }
      : { x, y, w, h };
    placed.push(...placeSiblings(tile.children, inside, gap));
  }
  return placed;
}

/** All nodes level by level. */
function buildTiles(roots: readonly TreemapNode[]): readonly PlacedTile[] {
  const newTile = (node: TreemapNode, series: number, parent?: PlacedTile): PlacedTile => {
    const { value = 0 } = node;
    const shown = value > 0 && Number.isFinite(value) ? value : 0;
    const place = { x: 0, y: 0, w: 0, h: 0, header: 0 };
    return { ...place, node, parent, series, value: shown, children: [] };
  };
  const tiles = roots.map((root, series) => newTile(root, series));
  for (const tile of tiles) {
    for (const child of tile.node.children ?? []) {
      const childTile = newTile(child, tile.series, tile);
      tile.children.push(childTile);
      tiles.push(childTile);
    }
  }
  for (let index = tiles.length - 1; index >= 0; index--) {
    const { parent, value = 0 } = tiles[index] ?? {};
    if (parent) parent.value += value;
  }
  return tiles;
}

/** Places those with a value, the largest first. */
function placeSiblings(
  siblings: readonly PlacedTile[],
  area: Readonly<Tile>,
  gap: number,
): PlacedTile[] {
  const shown = siblings
    .filter(({ value }) => value > 0)
    .sort((one, other) => other.value - one.value);
  const values = shown.map(({ value }) => value);
  if (!Number.isFinite(values.reduce((sum, value) => sum + value, 0))) return [];
  // Tiles at the border lose no gap there.
  const { x, y, w, h } = area;
  const grown = { x: x - gap / 2, y: y - gap / 2, w: w + gap, h: h + gap };
  const tiles = w > 0 && h > 0 ? squarify(values, grown, gap) : [];
  for (const [index, tile] of shown.entries()) Object.assign(tile, within(area, tiles[index]));
  return shown;
}

function within(area: Readonly<Tile>, tile: Readonly<Tile> = area): Tile {
  const [x, w] = cut(tile.x, tile.w, area.x, area.w);
  const [y, h] = cut(tile.y, tile.h, area.y, area.h);
  return { x, y, w, h };
}

function cut(start: number, length: number, from: number, room: number): [number, number] {
  const near = Math.max(from, Math.min(start, from + room));
  const far = Math.max(near, Math.min(start + length, from + room));
  return [near, far - near];
}
