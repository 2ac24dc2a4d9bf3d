import { describe, expect, test } from 'vitest';

import { inkOnDark, inkOnLight } from '../engine/colours';
import { edgePath } from './edge-path';
import { entersGroup, inksAlong, recolorMarkers } from './group-ink';
import { testRoute } from './test-route';

const navy = ' style="fill:navy;"';
const outer = { box: [0, 0, 400, 400], shape: ' style="fill:white;"' } as const;
const inner = { box: [100, 100, 300, 300], shape: navy } as const;

describe('an edge', () => {
  test.each([
    ['inside them', 'M150,120L150,280', true],
    ['that crosses a border', 'M150,120L150,450', true],
    ['elsewhere', 'M500,0L500,90', false],
    ['along a border', 'M0.3,10L0.3,90', false],
    ['that only bends into one', 'M-20,50C140,50 140,90 -20,90', true],
  ])('%s comes over groups or not', (_, d, enters) => {
    expect(entersGroup(d, [], [outer, inner])).toBe(enters);
  });

  test('takes the ink that reads on each group on its way', () => {
    const { tokens } = edgePath(testRoute([150, -20, 0, 150, 350, 0]));
    expect(inksAlong(tokens, [outer, inner])).toEqual({
      stretches: [
        { d: 'M150,-20L150,0', ink: undefined, start: 0 },
        { d: 'M150,0L150,100', ink: inkOnLight, start: 20 },
        { d: 'M150,100L150,300', ink: inkOnDark, start: 120 },
        { d: 'M150,300L150,350', ink: inkOnLight, start: 320 },
      ],
      isUnclear: false,
    });
    const unknown = { ...inner, shape: ' style="fill:var(--x);"' };
    expect(inksAlong(tokens, [unknown])).toMatchObject({ stretches: [{}], isUnclear: true });
  });

  test('shows its hollow markers in the fill of the group', () => {
    expect(recolorMarkers('<path fill="var(--_bg)"/>', inner)).toBe('<path fill="navy"/>');
  });
});
