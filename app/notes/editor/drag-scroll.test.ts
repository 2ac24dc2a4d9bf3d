import { describe, expect, it } from 'vitest';

import { helpAt } from './drag-scroll';

describe('helpAt', () => {
  const box = { left: 100, right: 500, top: 40, bottom: 640 };

  it.each([
    ['well inside', 300, 300, null],
    ['10 px into the lower edge', 300, 622, { x: 300, y: 622, speed: 72 }],
    ['10 px into the upper edge', 300, 58, { x: 300, y: 58, speed: -72 }],
    ['far below', 300, 2000, { x: 300, y: 632, speed: 480 }],
    ['beside the text', 20, 300, { x: 108, y: 300, speed: 0 }],
  ])('%s', (_place, x, y, expected) => {
    expect(helpAt(x, y, box)).toEqual(expected);
  });
});
