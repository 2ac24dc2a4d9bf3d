import { describe, expect, test } from 'vitest';

import { inkOnDark } from '../engine/colours';
import { edgePath } from './edge-path';
import { edgeInkInGroup, enclosingGroup, recolorMarkers } from './group-ink';

const navy = ' style="fill:navy;"';
const outer = { box: [0, 0, 400, 400], shape: ' style="fill:white;"' } as const;
const inner = { box: [100, 100, 300, 300], shape: navy } as const;

describe('an edge', () => {
  test.each([
    ['inside both groups belongs to the smaller', 'M150,120L150,280', inner],
    ['that crosses a border belongs to none', 'M150,120L150,350', ''],
    ['elsewhere has no group', 'M500,0L500,90', undefined],
    ['along a border stays outside', 'M0.3,10L0.3,90', undefined],
    ['that only bends into a group crosses it', 'M-20,50C140,50 140,90 -20,90', ''],
  ])('%s', (_, d, group) => {
    expect(enclosingGroup(d, [], [outer, inner])).toBe(group);
  });

  test('takes the ink that reads on its group, unless it has a colour', () => {
    const { d, tokens } = edgePath([150, 120, 0, 150, 280, 0]);
    expect(edgeInkInGroup(d, [], [inner], '', tokens)).toBe(inkOnDark);
    expect(edgeInkInGroup(d, [], [inner], ' style="stroke:red;"')).toBe('');
  });

  test('shows its hollow markers in the fill of the group', () => {
    expect(recolorMarkers('<path fill="var(--_bg)"/>', inner)).toBe('<path fill="navy"/>');
  });
});
