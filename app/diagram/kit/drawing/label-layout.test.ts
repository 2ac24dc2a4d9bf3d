import { expect, it } from 'vitest';

import { fallbackMeasurer } from '../../engine/measuring';
import { withIcons, withMath } from '../../engine/render-hooks';
import { StyleBits } from '../../engine/text-style';
import { fitMathLineHeights, labelLine, lineMidY } from './label-lines';
import { layoutLabel } from './label-layout';
import type { LabelLayout } from './label-types';

const { bold, italic, subscript, superscript } = StyleBits;

/** Lines of runs: the text, and the style when there is one. */
const runsOf = ({ lines }: LabelLayout) =>
  lines.map((line) =>
    line.map(({ text, style, icon, math }) => {
      const shown = icon ? `<${icon}>` : math ? `<${math.svg}>` : text;
      return style ? [shown, style] : shown;
    }),
  );

const layout = (text: string, markdown = false, maxWidth = 4000, style = 0) =>
  layoutLabel(text, markdown, fallbackMeasurer, 16, maxWidth, style);

it.each([
  ['A<br/>B', [['A'], ['B']]],
  ['충전</br>자료', [['충전'], ['자료']]],
  ['a<BR >\\n b\nc', [['a'], [], ['b'], ['c']]],
  ['C:\\New', [['C:\\New']]],
  ['  ', [['']]],
  ['<b>x</b> y', [[['x', bold], ' y']]],
  ['<i>x<br>y</i>z', [[['x', italic]], [['y', italic], 'z']]],
  ['<foo>x < y', [['<foo>x < y']]],
  ['<div class="a">x</div>', [['x']]],
  [
    '<sub>a<sup>b</sup>c</sub>',
    [
      [
        ['a', subscript],
        ['b', superscript],
        ['c', subscript],
      ],
    ],
  ],
  ['a &lt;b&gt; \ufb02\u00b0quot\u00b6\u00df', [['a <b> "']]],
  ['**x**', [['**x**']]],
])('reads the markup of %j', (text, lines) => {
  expect(runsOf(layout(text))).toEqual(lines);
});

it.each([
  ['**bold** and *it*', [[['bold', bold], ' and ', ['it', italic]]]],
  ['***both***', [[['both', bold | italic]]]],
  ['__a__ snake_case_word', [[['a', bold], ' snake_case_word']]],
  ['a * b *c', [['a * b *c']]],
  ['**x\ny**', [['**x'], ['y**']]],
  ['  a\r\n    b\n\n  c', [['a'], ['b'], [], ['c']]],
])('reads the emphasis of %j', (text, lines) => {
  expect(runsOf(layout(text, true))).toEqual(lines);
});

it('measures lines and pitches', () => {
  expect(layout('AB')).toMatchObject({
    lineHeight: 24,
    height: 24,
    widths: [21.344],
    width: 21.344,
  });
  expect(layout('A<br/>BB')).toMatchObject({ lineHeight: 21, height: 42, width: 21.344 });
  expect(layout('')).toMatchObject({ height: 0, lines: [] });
  expect(runsOf(layout('**x**', true, 4000, bold))).toEqual([[['x', bold]]]);
});

it.each([
  ['aaaa bbbb cccc', 70, [['aaaa'], ['bbbb'], ['cccc']]],
  ['aaaa\tbbbb', 30, [['aaaa\tbbbb']]],
  ['aaaa<b>bbbb cc</b>', 64, [['aaaa'], [['bbbb cc', bold]]]],
  ['中文「测试」。好', 48, [['中文'], ['「测'], ['试」。'], ['好']]],
  ['한국어 문장을 씁니다', 64, [['한국어'], ['문장을'], ['씁니다']]],
  ['inter\u00adnational', 60, [['inter-'], ['national']]],
  ['inter\u00adnational', 120, [['inter\u00adnational']]],
  ['ab\u200bcd', 20, [['ab\u200b'], ['cd']]],
])('wraps %j at %i', (text, maxWidth, lines) => {
  expect(runsOf(layout(text, false, maxWidth))).toEqual(lines);
});

it('draws known icons and leaves out others with a blank', () => {
  const known = (name: string) => (name === 'fa:fa-user' ? '<g/>' : null);
  withIcons(known, () => {
    expect(runsOf(layout('fa:fa-user Name'))).toEqual([['<fa:fa-user>', ' Name']]);
    expect(layout('fa:fa-user').width).toBe(20);
    expect(runsOf(layout('a fa:fa-no b fab:fa-no'))).toEqual([['a b']]);
  });
  expect(runsOf(layout('fa:fa-user Name'))).toEqual([['Name']]);
});

it('sets formulas and makes room for tall ones', () => {
  const hook = (tex: string) => (tex === 'bad' ? null : { svg: tex, width: 30, height: 40 });
  const label = withMath(hook, () => layout('$$x^2$$ = y<br>$$bad$$ $$<b>$$'));
  expect(runsOf(label)).toEqual([
    ['<x^2>', ' = y'],
    ['$$bad$$ ', '<<b>>'],
  ]);
  expect(label).toMatchObject({ lineHeight: 21, heights: [44, 44], height: 88 });
  expect(lineMidY(label, 1)).toBe(66);
  expect(labelLine(label, 1)).toMatchObject({ height: 44, heights: [44], lines: [label.lines[1]] });
  expect(runsOf(layout('$$x^2$$'))).toEqual([['$$x^2$$']]);

  const plain = layout('a');
  expect(fitMathLineHeights(plain)).toBe(plain);
  expect(fitMathLineHeights({ ...plain, heights: [50], height: 50 })).toEqual(plain);
});
