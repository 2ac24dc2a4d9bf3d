import { expect, test } from 'vitest';

import { testBand, testNode } from '../playing/test-band';
import type { PickedInstrument } from '../tables/instrument-names';
import { applyPicks } from './instrument-edits';

test.each<[picked: PickedInstrument[], lead: string]>([
  [['saw', 'harp'], 'harp'],
  [['saw', 'glitch'], 'sax'],
])('with %j, a melody is played on the %s', (inst, lead) => {
  const { band } = testBand({
    inst,
    nodes: [
      testNode(1),
      ...Array.from({ length: 8 }, (_, place) =>
        testNode(place + 2, { inst: 'sax', sing: 'lead' }),
      ),
      testNode(10, { inst: 'drum', sing: 'drums' }),
      testNode(11, { inst: 'glitch', part: 'filter' }),
    ],
  });
  applyPicks(band);
  const [loop, ...players] = band.song.get().nodes.map((node) => node.inst);
  expect(inst).toContain(loop);
  expect(players).toEqual([...Array.from({ length: 8 }, () => lead), 'drum', 'glitch']);
});
