export interface Tile {
  x: number;
  y: number;
  w: number;
  h: number;
}

/**
 * Cuts an area into tiles as large as the values, which come in falling order, in strips that keep the tiles as square as
 * possible. Neighbours lie `gap` apart.
 */
export function squarify(
  values: readonly number[],
  { x, y, w, h }: Readonly<Tile>,
  gap: number,
): readonly Tile[] {
  const sums = sumsToEnd(values);
  const tiles: Tile[] = [];
  let left = x;
  let top = y;
  let [width, height] = [w, h];
  for (let start = 0; start < values.length;) {
    const total = sums[start] ?? 0;
    const side = Math.min(width, height);
    const end = stripEnd(values, start, (width * height) / total, side);
    const sum = values.slice(start, end).reduce((all, value) => all + value, 0);
    const isVertical = width >= height;
    const thickness = Math.max(width, height) * Math.min(1, sum / total);

    let along = 0;
    for (let index = start; index < end; index++) {
      const length = index === end - 1 ? side - along : (side * (values[index] ?? 0)) / sum;
      tiles.push(
        isVertical
          ? tileWithin(left, top + along, thickness, length, gap)
          : tileWithin(left + along, top, length, thickness, gap),
      );
      along += length;
    }
    if (isVertical) {
      left += thickness;
      width -= thickness;
    } else {
      top += thickness;
      height -= thickness;
    }
    start = end;
  }
  return tiles;
}

/** For every place the sum from there on: taking values from a total would leave nothing of small ones. */
function sumsToEnd(values: readonly number[]): readonly number[] {
  const sums = [...values];
  for (let index = values.length - 2; index >= 0; index--) {
    sums[index] = (sums[index] ?? 0) + (sums[index + 1] ?? 0);
  }
  return sums;
}

/** Takes values for a strip as long as the last tile doesn't get longer or flatter than the one before. */
function stripEnd(values: readonly number[], start: number, scale: number, side: number): number {
  let sum = 0;
  let worst = Infinity;
  for (let end = start; end < values.length; end++) {
    const area = (values[end] ?? 0) * scale;
    sum += area;
    const flatness = sum ** 2 / (side ** 2 * area);
    const ratio = Math.max(flatness, 1 / flatness);
    if (end > start && ratio > worst) return end;
    worst = ratio;
  }
  return values.length;
}

/** On whole pixels, and without half the gap on each side, where that leaves something. */
function tileWithin(left: number, top: number, width: number, height: number, gap: number): Tile {
  const [x, w] = inset(left, left + width, gap / 2);
  const [y, h] = inset(top, top + height, gap / 2);
  return { x, y, w, h };
}

function inset(near: number, far: number, margin: number): [start: number, length: number] {
  const isWide = Math.round(far) - margin > Math.round(near) + margin;
  const start = Math.round(isWide ? near + margin : near);
  return [start, Math.round(isWide ? far - margin : far) - start];
}
