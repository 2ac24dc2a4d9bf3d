import { expect, it } from 'vitest';

import { fallbackMeasurer } from '../../engine/measuring';
import type { TextMeasurer } from '../../engine/text-style';
import { timeGrowth } from '../../engine/test-time-growth';
import { rewrapAtSigns, rewrapByChars } from './character-wrapping';
import { layoutLabel } from './label-layout';
import type { LabelLayout } from './label-types';
import { drawLeftLabel } from './left-labels';
import { layoutPlainLabel, layoutPlainLabelHardWrap } from './plain-labels';
import { wrapPlainText } from './plain-wrapping';
import { fitTextWidth } from './text-fitting';

/** Every character is as wide as the font is high. */
const square: TextMeasurer = { width: (text, size) => Array.from(text).length * size };

const textsOf = ({ lines }: LabelLayout) =>
  lines.map((line) => line.map(({ text }) => text).join(''));

it('shows markup as text in plain labels', () => {
  const plain = (text: string) => textsOf(layoutPlainLabel(text, square, 10, 1000));
  expect(plain('a<b>c</b>')).toEqual(['a<b>c</b>']);
  expect(plain('x<br>fa:fa-user')).toEqual(['x', 'fa:fa-user']);
});

it.each([
  ['aa bbbbbbb c', ['aa', 'bbbb', 'bbb', 'c']],
  ['aa bb', ['aa', 'bb']],
  ['&amp;&amp;&amp;&amp;x', ['&&&&', 'x']],
  ['aaa\\nbbb 😀😀😀😀😀', ['aaa', 'bbb', '😀😀😀😀', '😀']],
])('breaks the long words of %j', (text, lines) => {
  expect(textsOf(layoutPlainLabelHardWrap(text, square, 10, 40))).toEqual(lines);
});

it.each([
  ['', []],
  ['a\n\nb', ['a', '', 'b']],
  ['aaa bbb', ['aaa', 'bbb']],
  ['aaaaaa b', ['aaaa', 'aa b']],
  ['a bb  ccc<b>', ['a bb', 'ccc<', 'b>']],
  ['   a', ['   a']],
])('wraps the plain text %j', (text, lines) => {
  const label = wrapPlainText(text, square, 10, 40);
  expect(textsOf(label)).toEqual(lines);
  expect(label).toMatchObject({ lineHeight: 15, height: lines.length * 15 });
});

it('breaks lines that stayed too wide between characters', () => {
  const label = layoutLabel('ab<b>cdefg</b><br>h', false, square, 10, 40);
  const broken = rewrapByChars(label, square, 40);
  expect(textsOf(broken)).toEqual(['ab', 'cdef', 'g', 'h']);
  expect(broken).toMatchObject({ width: 40, height: 52 });
  expect(rewrapByChars(broken, square, 40)).toBe(broken);
});

it.each([
  ['PlayerViewModel', 130, ['PlayerView', 'Model']],
  ['PlayerViewModel', 100, ['PlayerView', 'Model']],
  ['PlayerViewModel', 50, ['Playe', 'rView', 'Model']],
  ['HTTPServer', 60, ['HTTP', 'Server']],
  ['사용자Service', 80, ['사용자', 'Service']],
  ['book.kr/orders/recent', 130, ['book.kr/', 'orders/recent']],
])('breaks %s in %i px before a word', (name, maxWidth, lines) => {
  const label = layoutLabel(name, false, square, 10, maxWidth);
  expect(textsOf(rewrapByChars(label, square, maxWidth))).toEqual(lines);
});

it.each([
  ['/v1/sessions/otp', ['/v1/sessions/', 'otp']],
  ['validate(user_names)', ['validate(', 'user_names)']],
  ['2026-11-04T12:00', ['2026-11-04T12:00']],
  ['short', ['short']],
])('breaks the name %s behind its signs', (text, lines) => {
  const label = layoutLabel(text, false, square, 10, 130);
  expect(textsOf(rewrapAtSigns(label, square, 130))).toEqual(lines);
});

it('breaks characters without a width quickly', () => {
  const growth = timeGrowth(5000, (count) => {
    const text = `abcdefgh${'\u200b'.repeat(count)}`;
    return rewrapByChars(layoutLabel(text, false, fallbackMeasurer, 10, 40), fallbackMeasurer, 40);
  });
  expect(growth).toBeLessThan(9);
});

it.each([
  ['abcd', 40, { text: 'abcd', size: 10, width: 40 }],
  ['abcd', 33, { text: 'abcd', size: 8, width: 32 }],
  ['abcd efgh', 36, { text: 'abcd…', size: 6, width: 30 }],
  ['abcd', 11, undefined],
  ['', 40, undefined],
])('fits %j into %i', (text, maxWidth, fitted) => {
  expect(fitTextWidth(text, maxWidth, 10, 6, square)).toEqual(fitted);
});

it('draws a label from its left edge', () => {
  const label = layoutLabel('<b>a&amp;</b><br><b>b<i>c</i></b>', false, fallbackMeasurer, 10, 400);
  expect(drawLeftLabel(label, 5, 0, ' class="x"')).toBe(
    '<text class="x" font-weight="var(--_w)" x="5" y="10" text-anchor="start" xml:space="preserve">a&amp;</text>' +
      '<text class="x" font-weight="var(--_w)" x="5" y="23" text-anchor="start" xml:space="preserve">' +
      'b<tspan font-style="italic">c</tspan></text>',
  );
});
