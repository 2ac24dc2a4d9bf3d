import { expect, it } from 'vitest';

import { cssClassSuffix, withRoundedCorners } from './style-attributes';
import { compileStyles, emptyStyle } from './style-compiler';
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
    bold: true,
    italic: true,
    fontSize: 14,
  });
  expect(compileStyles(['font-size:300px']).fontSize).toBeUndefined();
  expect(compileStyles(['font-size:1em']).fontSize).toBeUndefined();
  expect(compileStyles(['font-family:"a"']).text).toBe(' style="font-family:&quot;a&quot;;"');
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
