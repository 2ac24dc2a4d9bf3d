import { expect, it } from 'vitest';

import { frameDrawing, layer } from './drawing-frame';
import { emptyLabel } from './label-types';

it('puts content under a title, in the middle', () => {
  expect(frameDrawing(emptyLabel, 12, 8, 50.5, 20)).toEqual({
    width: 67,
    height: 36,
    dx: 8,
    dy: 8,
    title: '',
  });
  const title = {
    lines: [[{ text: 'T', style: 0, width: 70 }]],
    widths: [70],
    width: 70,
    height: 24,
    size: 16,
    lineHeight: 24,
  };
  const frame = frameDrawing(title, 12, 8, 50, 20);
  expect(frame).toMatchObject({ width: 86, height: 72, dx: 18, dy: 44 });
  expect(frame.title).toContain(' x="43" y="25.6"');
  expect(layer('a', '')).toBe('');
});
