import { expect, it } from 'vitest';

import type { DiagramLink } from '../../engine/type-module';
import { allowedImage, allowedLink, isSafeLink, linkRelAttr, wrapLink } from './safe-links';
import { sanitizeSourceUrl, sanitizeUrl } from '../keeping/url-cleaning';

const layers = (count: number) => `&#38;${'#38;'.repeat(count - 1)}`;

it.each([
  ['javascript:alert(1)', 'about:blank'],
  [' JAVASCRIPT:x', 'about:blank'],
  ['java&#115;cript:x', 'about:blank'],
  ['jav&#x61;script:x', 'javscript:x'],
  ['java\tscript:x', 'about:blank'],
  ['java&NewLine;script:x', 'about:blank'],
  ['javascript%3Ax', 'about:blank'],
  ['java\\nscript&colon;x', 'about:blank'],
  ['data:text/html,x', 'about:blank'],
  ['', 'about:blank'],
  ['./a%20b', './a%20b'],
  ['HTTPS://Example.COM', 'https://example.com/'],
  ['https://example.com:8/A b', 'https://example.com:8/A b'],
  ['mailto:a@b.c', 'mailto:a@b.c'],
  ['노트', '노트'],
  [layers(31), '&'],
  [layers(33), 'about:blank'],
])('cleans %j', (url, cleaned) => {
  expect(sanitizeUrl(url)).toBe(cleaned);
});

it.each([
  ['javscript:x', {}, false],
  ['//example.com', {}, false],
  ['/\\example.com', {}, false],
  ['%2f/example.com', {}, false],
  ['ftp://example.com', {}, false],
  ['ftp://example.com', { linkSchemes: ['ftp'] }, true],
  ['https://example.com', { linkSchemes: ['ftp'] }, false],
  ['tel:1', {}, true],
  ['a/b', {}, true],
  ['a/b', { links: false }, false],
])('lets a link lead to %s with %j: %s', (url, options, isAllowed) => {
  expect(allowedLink(url, options)).toBe(isAllowed ? url : undefined);
  expect(isSafeLink(url, options)).toBe(isAllowed);
});

it('wraps content in a link only when it may lead there', () => {
  const links: DiagramLink[] = [];
  const url = sanitizeSourceUrl('https://a.b/?x=1&amp;y="');
  expect(wrapLink('<g/>', url, 'A', links, {}, ' target="_top"')).toBe(
    '<a href="https://a.b/?x=1&amp;y=%22" target="_top" rel="noopener"><g/></a>',
  );
  expect(links).toEqual([{ id: 'A', href: 'https://a.b/?x=1&y=%22', internal: false }]);
  expect(wrapLink('<g/>', url, 'A', links, { links: false })).toBe('<g/>');
  expect(links).toHaveLength(1);
  expect(linkRelAttr({ linkRel: '' })).toBe('');
  expect(allowedImage('data:image/png,x', {})).toBeUndefined();
  expect(allowedImage('a.png', {})).toBe('a.png');
});
