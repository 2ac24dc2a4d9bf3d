import type { Box } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import type { DomainBlock } from './blocks';
import type { CynefinTransition, DomainName } from './model';

/** Column and row of the outer domains. */
export const quadrants: ReadonlyMap<DomainName, readonly [column: 0 | 1, row: 0 | 1]> = new Map([
  ['complex', [0, 0]],
  ['complicated', [1, 0]],
  ['chaotic', [0, 1]],
  ['clear', [1, 1]],
]);

const quadrantMargin = 20;
const ellipseGap = 10;
/** The same where an arrow leads to the ellipse or around it. */
const ellipseGapWithArrow = 36;
const leastRx = 88;
/** In a narrow frame the ellipse is no wider than its texts need. */
const mostShareOfRx = 0.1375;
const leastRy = 64;
/** What an arrow with its label takes that leads over the texts of its row instead of between them. */
export const archStep = 42;
const archGap = 12;

interface MeasuredTransition extends CynefinTransition {
  /** 0 when it has no label. */
  readonly labelWidth: number;
}

/** How two domains lie to each other: side by side, one above the other, or across the middle. */
export function relationOf(one: DomainName, other: DomainName) {
  const [column, row] = quadrants.get(one) ?? [];
  const [otherColumn, otherRow] = quadrants.get(other) ?? [];
  if (column === undefined || otherColumn === undefined) return 'inner';
  if (row === otherRow) return 'beside';
  return column === otherColumn ? 'above' : 'across';
}

export interface FramePlaces {
  /** Of the frame, whose left top corner is (0, 0). */
  readonly width: number;
  readonly height: number;
  readonly centre: Point;
  /** The radii of the ellipse in the middle. */
  readonly rx: number;
  readonly ry: number;
  /** The texts of the outer domains. */
  readonly blocks: ReadonlyMap<DomainName, Box>;
  /** For each row whose labels don't fit between its texts: how high the first arrow over them runs. */
  readonly arches: readonly (number | undefined)[];
}

/** Places the texts of all domains so that none touches the ellipse in the middle; the frame is at least `width` × `height`. */
export function placeDomains(
  blocks: ReadonlyMap<DomainName, DomainBlock>,
  transitions: readonly MeasuredTransition[],
  width: number,
  height: number,
): FramePlaces {
  const inner = blocks.get('confusion');
  const rx = Math.max(Math.min(leastRx, mostShareOfRx * width), (inner?.w ?? 0) * 0.71 + 8);
  const ry = Math.max(leastRy, (inner?.h ?? 0) * 0.71 + 6);
  const outer = Array.from(quadrants, ([name, [column, row]]) => {
    const { w = 0, h = 0 } = blocks.get(name) ?? {};
    return { name, column, row, w, h };
  });
  const halfWidth = outer.reduce(
    (most, { w }) => Math.max(most, w + 2 * quadrantMargin),
    width / 2,
  );

  const archRooms = [0, 1].map((row) => {
    const widths = outer.filter((block) => block.row === row).map(({ w }) => w);
    const between = halfWidth - widths.reduce((sum, w) => sum + w / 2, 0) - quadrantMargin;
    const own = transitions.filter(
      ({ from, to, labelWidth }) =>
        labelWidth > 0 && relationOf(from, to) === 'beside' && quadrants.get(from)?.[1] === row,
    );
    return own.some(({ labelWidth }) => labelWidth > between) ? own.length * archStep : 0;
  });
  const isReached = transitions.some(({ from, to }) =>
    ['across', 'inner'].includes(relationOf(from, to)),
  );
  const gap = isReached ? ellipseGapWithArrow : ellipseGap;
  /** How far above the middle of the frame the ellipse reaches beside a text. */
  const reachBeside = (w: number) => {
    const share = (halfWidth - w) / 2 / (rx + gap);
    return share < 1 ? (ry + gap) * Math.sqrt(1 - share ** 2) : 0;
  };
  const halfHeight = outer.reduce((most, { row, w, h }) => {
    const room = quadrantMargin + (archRooms[row] ?? 0);
    return Math.max(most, h + 2 * quadrantMargin, h + reachBeside(w) + room);
  }, height / 2);

  const centre = { x: halfWidth, y: halfHeight };
  const places = new Map(
    outer.map(({ name, column, row, w, h }) => {
      const furthest = halfHeight - (archRooms[row] ?? 0) - quadrantMargin / 2 - h / 2;
      const distance = Math.min(furthest, Math.max(halfHeight / 2, reachBeside(w) + h / 2));
      const y = centre.y + (row === 0 ? -distance : distance);
      return [name, { x: halfWidth * (column + 0.5), y, w, h }];
    }),
  );
  const arches = archRooms.map((room, row) => {
    if (room === 0) return undefined;
    const side = row === 0 ? -1 : 1;
    const borders = outer.flatMap((block) => {
      const place = block.row === row ? places.get(block.name) : undefined;
      return place ? side * (place.y + (side * place.h) / 2) : [];
    });
    return side * (Math.max(...borders) + archGap);
  });
  return {
    width: 2 * halfWidth,
    height: 2 * halfHeight,
    centre,
    rx,
    ry,
    blocks: places,
    arches,
  };
}
