import { expect, it } from 'vitest';

import { decodeEntities, entityPlaceholder, restoreEntityEscapes } from './entities';
import { escapeSourceText, escapeXml, svgNum } from './svg-text';

it.each([
  [0, '0'],
  [0.004, '0'],
  [-0.004, '0'],
  [0.005, '0.01'],
  [1.5, '1.5'],
  [0.05, '0.05'],
  [12.999, '13'],
  [-2.25, '-2.25'],
  [10.1, '10.1'],
  [1e9, '1000000000'],
  [-Infinity, '-Infinity'],
])('svgNum writes %d as %s', (value, text) => {
  expect(svgNum(value)).toBe(text);
});

it('escapeXml escapes markup and drops what no document may hold', () => {
  expect(escapeXml(`<a b="c">&'\t\n`)).toBe(`&lt;a b=&quot;c&quot;&gt;&amp;'\t\n`);
  expect(escapeXml('a\x07b\ud83d\ude00\x85\uffff\ud83d')).toBe('ab😀\x85');
});

it.each([
  [entityPlaceholder('quot') + 'a' + entityPlaceholder('35'), '"a#', '#quot;a#35;'],
  ['&amp;lt; &#x1F600;&#9829;', '&lt; 😀♥', '&amp;lt; &#x1F600;&#9829;'],
  ['&#0;&#xD800;&#9999999999;&nothing;&constructor;', undefined, undefined],
  ['\ufb02\u00b0quot', undefined, undefined],
])('decodes %j', (text, decoded = text, restored = text) => {
  expect(decodeEntities(text)).toBe(decoded);
  expect(restoreEntityEscapes(text)).toBe(restored);
});

it('writes source text with its escapes decoded once', () => {
  expect(escapeSourceText(`${entityPlaceholder('lt')}b&gt; &amp;amp;`)).toBe('&lt;b&gt; &amp;amp;');
});
