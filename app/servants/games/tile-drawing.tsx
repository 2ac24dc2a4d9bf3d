import type { ReactNode } from 'react';

import type { TileId } from '~/guild/games/game-records';
import { isRedFive, kindNumber, kindSuit, tileKind } from '~/guild/games/mahjong/tiles';

import { brushLetter } from './brush-letters';

const drawn = new Map<string, ReactNode>();

/**
 * What is painted on a tile of 50 × 68: a number over the sign of its suit, or one letter. What has no class takes the
 * suit's colour.
 */
export function tileDrawing(tile: TileId): ReactNode {
  const kind = tileKind(tile);
  const key = `${kind}${isRedFive(tile) ? ' red' : ''}`;
  if (!drawn.has(key)) {
    const number = kindNumber(kind);
    const suit = kindSuit(kind);
    drawn.set(
      key,
      <>
        {suit === 'z' && honourDrawing(number)}
        {suit === 'm' && (
          <>
            {letter(`${number}m`, 1.15, 10.5, 4, 29)}
            <g className="vk-tile-red">{letter('man', 1.2, 8.5, 31, 33)}</g>
          </>
        )}
        {(suit === 'p' || suit === 's') && letter(`${number}`, 1.3, 18.6, 4.6, 20)}
        {suit === 'p' && (number === 1 ? flower : circles(number))}
        {suit === 's' && (number === 1 ? bird : bamboos(number))}
        {/* A red five is not told by its colour alone. */}
        {isRedFive(tile) && <circle cx="43" cy="8.2" r="2.9" />}
      </>,
    );
  }
  return drawn.get(key);
}

/** The White dragon has no letter. */
function honourDrawing(number: number): ReactNode {
  const name = ['east', 'south', 'west', 'north', null, 'green', 'red'][number - 1];
  return name ? letter(name, 1.12, 5.5, 14.5, 39) : whiteFrame;
}

const letter = (name: string, heavy: number, x: number, y: number, size: number): ReactNode => (
  <path transform={`translate(${x} ${y}) scale(${size / 100})`} d={brushLetter(name, heavy)} />
);

/** Where the suit's signs lie, below the number. */
const field = { left: 5, top: 28.5, width: 40, height: 35.5 };

/** For each number of circles their size and their places, as shares of the field. */
const circlePlaces: readonly (readonly [size: number, places: string])[] = [
  [0.235, '50 20, 50 80'],
  [0.215, '14 14, 50 50, 86 86'],
  [0.225, '20 20, 80 20, 20 80, 80 80'],
  [0.19, '14 14, 86 14, 50 50, 14 86, 86 86'],
  [0.19, '22 8, 78 8, 22 50, 78 50, 22 92, 78 92'],
  [0.165, '10 4, 50 16, 90 28, 22 62, 78 62, 22 96, 78 96'],
  [0.155, '22 0, 78 0, 22 33.3, 78 33.3, 22 66.7, 78 66.7, 22 100, 78 100'],
  [0.185, '6 6, 50 6, 94 6, 6 50, 50 50, 94 50, 6 94, 50 94, 94 94'],
];

/** Discs with a ring left bare. */
function circles(number: number): ReactNode {
  const [size, places] = circlePlaces[number - 2] ?? [0, ''];
  const { left, top, width, height } = field;
  const r = height * size;
  return places.split(', ').map((place) => {
    const [x = 0, y = 0] = place.split(' ').map((share) => Number(share) / 100);
    const centre = { cx: left + r + x * (width - 2 * r), cy: top + r + y * (height - 2 * r) };
    return (
      <g key={place}>
        <circle {...centre} r={r} />
        <circle className="vk-tile-bare" {...centre} r={r * 0.56} strokeWidth={r * 0.24} />
      </g>
    );
  });
}

/** The one of circles: eight flames around an ember. */
const flower = (
  <>
    <circle className="vk-tile-ring" cx="25" cy="46.2" r="16.5" strokeWidth="2.5" />
    {[0, 45, 90, 135, 180, 225, 270, 315].map((turn) => (
      <path
        key={turn}
        transform={`rotate(${turn} 25 46.2)`}
        d="M25 32c4.3 3.2 4.3 6.4 0 9.2-4.3-2.8-4.3-6 0-9.2z"
      />
    ))}
    <circle className="vk-tile-red" cx="25" cy="46.2" r="3.5" />
  </>
);

interface Stalks {
  readonly count: number;
  /** The middle of the row, as a share of the field's height. */
  readonly at: number;
  readonly length: number;
  readonly thick: number;
  /** In thirds of the field's width. */
  readonly apart: number;
  readonly red?: true;
}

const half = field.height / 2 - 1;
const third = field.height / 3 - 0.8;
const row = (count: number, at: number, length: number, thick: number, apart = 1): Stalks => ({
  count,
  at,
  length,
  thick,
  apart,
});

const bambooRows: Readonly<Partial<Record<number, readonly Stalks[]>>> = {
  2: [row(1, 1 / 4, half, 8), row(1, 3 / 4, half, 8)],
  3: [row(1, 1 / 4, half, 8), row(2, 3 / 4, half, 8, 1.2)],
  4: [row(2, 1 / 4, half, 7.5, 1.5), row(2, 3 / 4, half, 7.5, 1.5)],
  5: [
    row(2, 1 / 4, half, 6.4, 2.1),
    row(2, 3 / 4, half, 6.4, 2.1),
    { ...row(1, 1 / 2, half, 6.4), red: true },
  ],
  6: [row(3, 1 / 4, half, 6.6, 1.05), row(3, 3 / 4, half, 6.6, 1.05)],
  7: [
    { ...row(1, 1 / 6, third, 7), red: true },
    row(3, 1 / 2, third, 7, 1.05),
    row(3, 5 / 6, third, 7, 1.05),
  ],
  9: [1, 3, 5].map((sixths) => row(3, sixths / 6, third, 7, 1.05)),
};

/** Rows of stalks; eight are two slopes between posts. */
function bamboos(number: number): ReactNode {
  const middle = field.left + field.width / 2;
  if (number === 8) {
    return [
      { at: 1 / 4, turn: 24 },
      { at: 3 / 4, turn: -24 },
    ].flatMap(({ at, turn }) =>
      [
        [-0.41, 0],
        [-0.17, turn],
        [0.17, -turn],
        [0.41, 0],
      ].map(([x = 0, lean]) => (
        <path
          key={`${at} ${x}`}
          {...stalk(middle + x * field.width, field.top + field.height * at, half, 5.4, lean)}
        />
      )),
    );
  }
  return bambooRows[number]?.map(({ count, at, length, thick, apart, red }) => (
    <g key={at} className={red && 'vk-tile-red'}>
      {Array.from({ length: count }, (_, index) => {
        const x = middle + ((index - (count - 1) / 2) * field.width * apart) / 3;
        return <path key={x} {...stalk(x, field.top + field.height * at, length, thick)} />;
      })}
    </g>
  ));
}

/** A stalk of two joints around its middle. */
function stalk(x: number, y: number, length: number, thick: number, lean = 0) {
  const joint = (way: 1 | -1) => {
    const end = length / 2 - 0.4;
    const waist = (length / 2 - 2.4) / 2;
    return [
      `M${x - thick * 0.36} ${y + way * end}`,
      `q${thick * 0.36} ${way * 0.9} ${thick * 0.72} 0`,
      `l${-thick * 0.02} ${-way * waist} ${thick * 0.16} ${-way * waist}`,
      `q${-thick / 2} ${way * -0.9} ${-thick} 0`,
      `l${thick * 0.14} ${way * waist}z`,
    ].join('');
  };
  return { d: joint(-1) + joint(1), transform: lean ? `rotate(${lean} ${x} ${y})` : undefined };
}

/** The one of bamboos. */
const bird = (
  <g transform="translate(8 29.2)">
    <path d="M7.2 9.4c.6-3.9 3.5-6.2 7-6 3.2.2 5.3 2.3 5.9 5.2.5 2.5 1.9 4.7 4 6.9 2.7 2.8 5.6 6.3 7.4 11.2-3.1-2.2-5.6-3.2-8.2-3.6-1.3 1.1-2.9 1.7-4.7 1.8-6.3.3-11.2-4-11.7-10.3-.1-1.5.1-2.9.5-4.1l-4.8-.6z" />
    <path className="vk-tile-bare" strokeWidth="1.5" d="M12.1 14.3c1.2 4 4.6 6.6 9.2 7" />
    <circle className="vk-tile-eye" cx="12.7" cy="8.2" r="1.4" />
    <path
      className="vk-tile-ring"
      strokeWidth="1.7"
      d="M15.6 24.6v5.6M19.8 24v6.2M5 30.8c7.4-1.5 16-1.3 25.6.6"
    />
  </g>
);

const whiteFrame = (
  <>
    <path
      className="vk-tile-frame"
      strokeWidth="2.2"
      d="M11.5 13.5c8.7-.7 18-.8 27 0 .6 13.5.6 27.5 0 41-9 .8-18.3.7-27 0-.6-13.5-.6-27.5 0-41z"
    />
    <path
      className="vk-tile-frame"
      strokeWidth="1.2"
      d="M16 18.2c6-.4 12-.4 18 0 .3 10.5.3 21 0 31.6-6 .4-12 .4-18 0-.3-10.6-.3-21.1 0-31.6z"
    />
  </>
);
