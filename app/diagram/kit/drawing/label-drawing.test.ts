import { expect, it } from 'vitest';

import { StyleBits } from '../../engine/text-style';
import { drawLabel } from './label-drawing';
import type { LabelLayout, LabelRun } from './label-types';

const run = (text: string, style = 0, more: Partial<LabelRun> = {}): LabelRun => ({
  text,
  style,
  width: 10,
  ...more,
});

const label = (lines: LabelRun[][], heights?: number[]): LabelLayout => ({
  lines,
  widths: lines.map((line) => line.length * 10),
  width: 20,
  height: heights ? heights.reduce((sum, height) => sum + height) : lines.length * 20,
  size: 10,
  lineHeight: 20,
  ...(heights && { heights }),
});

const { bold, italic, subscript } = StyleBits;
const icon = { icon: 'fa:fa-"x"' };
const svg = { width: 10, height: 30, svg: '<g/>' };
const html = { width: 10, height: 30, html: '<b/>' };

it.each([
  [label([]), '', ''],
  [
    label([[run('a<b')]]),
    ' class="c"',
    '<text class="c" x="50" y="53.5" text-anchor="middle">a&lt;b</text>',
  ],
  [
    label([[run('a', bold)], [], [run('b', bold | italic), run('c', bold | subscript)]]),
    '',
    '<text font-weight="var(--_w)" text-anchor="middle" xml:space="preserve">' +
      '<tspan x="50" y="33.5">a</tspan><tspan x="50" y="53.5"> </tspan>' +
      '<tspan x="50" y="73.5" font-style="italic">b</tspan>' +
      '<tspan baseline-shift="sub" font-size="smaller">c</tspan></text>',
  ],
  [
    label([[run('a'), run('', 0, icon)]]),
    ' fill="red"',
    '<text fill="red" text-anchor="middle" xml:space="preserve"><tspan x="40" y="53.5" text-anchor="start">a</tspan></text>' +
      '<svg class="dravik-icon" data-icon="fa:fa-&quot;x&quot;" x="50" y="44.5" width="11" height="11"' +
      ' viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round"' +
      ' stroke-linejoin="round" color="red"><path/></svg>',
  ],
  [
    label([[run('', 0, { math: svg })]], [40]),
    ' fill="red" style="opacity:0.5;fill:blue"',
    '<text fill="red" style="opacity:0.5;fill:blue" text-anchor="middle" xml:space="preserve"></text>' +
      '<svg class="dravik-math" x="45" y="35" width="10" height="30" overflow="visible" color="blue" opacity="0.5"><g/></svg>',
  ],
  [
    label([[run('', 0, { math: html })]], [40]),
    ' fill="none" stroke="var(--_bg)"',
    '<text fill="none" stroke="var(--_bg)" text-anchor="middle" xml:space="preserve"></text>' +
      '<rect x="45" y="35" width="10" height="30" rx="2" fill="var(--_bg)"/>',
  ],
])('draws label %#', (layout, attrs, drawn) => {
  expect(drawLabel(layout, 50, 50, attrs, () => '<path/>')).toBe(drawn);
});
