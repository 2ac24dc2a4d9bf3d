import { expect, test } from 'vitest';

import { casingFor } from './casings';

test.each([
  ['', false, '<path d="M0,0"/>'],
  ['', true, '<g stroke-width="6.5"><path d="M0,0"/></g>'],
  [' style="stroke-width:2px;"', false, '<g stroke-width="6"><path d="M0,0"/></g>'],
  [
    ' style="stroke-width:0.2em;opacity:0.5;"',
    false,
    '<g style="stroke-width:calc(0.2em + 4px);opacity:0.5;"><path d="M0,0"/></g>',
  ],
  [' style="stroke:none;"', false, ''],
])('the casing of an edge with "%s" (thick: %s)', (style, thick, casing) => {
  expect(casingFor('M0,0', '', style, thick)).toBe(casing);
});
