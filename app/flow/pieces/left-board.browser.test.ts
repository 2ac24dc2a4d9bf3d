import { expect, test } from 'vitest';

import { testBand, testNode } from '../playing/test-band';

test('Flow opens although the board that was left can’t be read; one without nodes comes back', async () => {
  localStorage.setItem(
    'vesk-flow-left-v1',
    JSON.stringify({ 집: '{"nodes"', 밭: '{"nodes": []}' }),
  );
  const { keepLeftBoard } = await import('./left-board');
  const { band } = testBand({ nodes: [testNode(1)] });
  const page = new AbortController();
  keepLeftBoard(band, '집', page.signal);
  expect(band.song.get().nodes).toHaveLength(1);
  keepLeftBoard(band, '밭', page.signal);
  expect(band.song.get().nodes).toEqual([]);
  page.abort();
});
