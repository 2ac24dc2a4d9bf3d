import { expect, it } from 'vitest';

import type { DiagramLink } from '../../engine/type-module';
import { authorClasses, nodeElement } from './node-element';
import { clickable, internalLink } from './node-links';

it('draws a node that can be clicked', () => {
  const links: DiagramLink[] = [];
  const click = { id: 'A', link: 'https://a.b/', linkTarget: '_top', tooltip: 'a<b' };
  const content = clickable('<rect/>', click, links, {});
  expect(content).toBe(
    '<a href="https://a.b/" target="_top" rel="noopener"><title>a&lt;b</title><rect/></a>',
  );
  expect(nodeElement(`x${authorClasses('default hot')}`, '"', 1.5, 2, content)).toContain(
    '<g class="dravik-node x hot" data-id="&quot;" transform="translate(1.5,2)"><a',
  );

  const label = internalLink('<text/>', '노트 "a"', 'B', links, {});
  expect(label).toMatch(
    /^<a class="internal-link" href="노트 &quot;a&quot;" rel="noopener" data-href="노트/,
  );
  expect(internalLink('<text/>', 'javascript:x', 'C', links, {})).toBe(
    '<a class="internal-link" data-href="javascript:x"><text/></a>',
  );
  expect(links.map(({ href, internal }) => [href, internal])).toEqual([
    ['https://a.b/', false],
    ['노트 "a"', true],
    ['javascript:x', true],
  ]);
  expect(internalLink('<text/>', 'x', 'D', links, { links: false })).toBe('<text/>');
});
