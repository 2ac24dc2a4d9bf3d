import { expect, it } from 'vitest';

import { StyleBits } from '../../engine/text-style';
import { cssClassSuffix, withRoundedCorners } from './style-attributes';
import { compileNodeStyles, compileStyles, emptyStyle } from './style-compiler';
import { seriesColor } from './theme-variables';

it('turns declarations into attributes', () => {
  expect(
    compileStyles(['fill:red', ' Stroke : #333 ', 'stroke-width:4px', 'fill: blue !important']),
  ).toMatchObject({
    shape: ' style="fill:blue;stroke:#333;stroke-width:4px;"',
    line: ' style="stroke:#333;stroke-width:4px;"',
    text: '',
    stroke: '#333',
  });
  expect(
    compileStyles([
      'color:red',
      'font-weight:700',
      'font-style:italic',
      'font-size:14px',
      'opacity:.5',
    ]),
  ).toMatchObject({
    shape: ' style="opacity:.5;"',
    text: ' style="fill:red;font-weight:700;font-style:italic;font-size:14px;opacity:.5;"',
    bits: StyleBits.bold | StyleBits.italic,
    fontSize: 14,
  });
});

it('writes only fonts whose texts can be measured', () => {
  expect(compileStyles(['font-size:3em', 'font-family:Consolas, monospace'], 14)).toMatchObject({
    text: ' style="font-size:42px;font-family:var(--_fm);"',
    bits: StyleBits.monospace,
    fontSize: 42,
  });
  const unknown = ['font-size:300px', 'font-size:large', 'font-family:"a"', 'letter-spacing:4px'];
  expect(compileStyles(unknown)).toBe(emptyStyle);
});

it.each([
  'fill:url(#x)',
  'fill:URL (#x)',
  'fill:red;stroke:blue',
  'color:expression (x)',
  'fill:java\u0000script:x',
  'fill:\\75rl(x)',
  'fill:/**/red',
  'fill:</style>',
  'position:fixed',
  'fill:',
  ':red',
  'red',
])('leaves out %j', (declaration) => {
  expect(compileStyles([declaration])).toBe(emptyStyle);
});

it('helps with attributes', () => {
  expect(withRoundedCorners(' fill="red"')).toBe(' fill="red" style="rx:var(--_r)"');
  expect(withRoundedCorners(' style="fill:red"')).toBe(' style="rx:var(--_r);fill:red"');
  expect(cssClassSuffix('a b!c')).toBe(' a b c');
  expect(cssClassSuffix('!!')).toBe('');
  expect([9, -7].map(seriesColor)).toEqual(Array(2).fill('var(--dravik-series-2,#f58518)'));
});

it('lets a host keep the ink of nodes without a fill readable', () => {
  const ink =
    'oklch(from #333 clamp(var(--dravik-darkest-ink,0),l,var(--dravik-lightest-ink,1)) c h)';
  expect(compileNodeStyles(['color:#333', 'fill:none']).text).toBe(` style="fill:${ink};"`);
  expect(compileNodeStyles(['color:#333', 'fill:#eee']).text).toBe(' style="fill:#333;"');
});
