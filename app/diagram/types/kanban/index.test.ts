import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { ParseOptions, RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions & ParseOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** Where the columns stand, and how large they are. */
const columnsOf = (svg: string) =>
  Array.from(
    svg.matchAll(/dravik-column"[^>]*\(([^)]*)\)"><rect x="0" y="0" width="(\d+)" height="(\d+)"/g),
    ([, place, width, height]) => `${place} ${width}×${height}`,
  );

const columns = (count: number) =>
  `kanban\n${Array.from({ length: count }, (_, index) => `칸${index}`).join('\n')}`;

it('makes columns of the outermost lines and cards of all others', () => {
  const { svg } = draw('kanban\n  할 일\n    a\n        b\n      c[끝]\n  끝냄\n d');
  expect(Array.from(svg.matchAll(/data-id="([^"]*)"/g), ([, id]) => id)).toEqual(
    '할 일,a,b,c,끝냄,d'.split(','),
  );
  expect(Array.from(svg.matchAll(/dravik-count[^>]*>(\d)/g), ([, count]) => count)).toEqual([
    '3',
    '1',
  ]);
});

it.each([
  [3, 640, ['0,0 200×48', '212,0 200×48', '424,0 200×48']],
  [3, 200, ['0,0 184×48', '0,60 184×48', '0,120 184×48']],
  [4, 650, ['0,0 311×48', '323,0 311×48', '0,60 311×48', '323,60 311×48']],
  [2, 30, ['0,0 80×48', '0,60 80×48']],
])('stands %d columns in a place %d wide', (count, maxWidth, places) => {
  expect(columnsOf(draw(columns(count), { maxWidth }).svg)).toEqual(places);
});

it('keeps columns as wide as they are set, within reason', () => {
  const widthAt = (sectionWidth: unknown) =>
    columnsOf(draw(columns(1), { config: { kanban: { sectionWidth } } }).svg)[0]?.slice(4, -3);
  expect([190, 5, 9000, 0, '300'].map(widthAt)).toEqual(['190', '80', '2000', '200', '200']);
});

it('shows who does a card, how urgent it is, and leads to its ticket', () => {
  const source =
    "kanban\n할 일\n  a[일]@{ ticket: 42, assigned: 유나, priority: 'Very High' }\n  :::now\n  b@{ label: '둘', ticket: 7 }";
  const plain = draw(source);
  expect(plain.svg).toMatch(
    /dravik-card dravik-priority-very-high now".*stroke="var\(--dravik-crit/,
  );
  expect(plain.svg).toMatch(
    /dravik-ticket" fill="var\(--_m\)"[^>]*>42<.*dravik-assigned[^>]*>유나</,
  );
  expect(plain.links).toEqual([]);

  const at = (ticketBaseUrl: string) => draw(source, { config: { kanban: { ticketBaseUrl } } });
  const { svg, links } = at('https://example.com/#TICKET#');
  expect(links.map(({ id, href }) => `${id} ${href}`)).toEqual([
    'a https://example.com/42',
    'b https://example.com/7',
  ]);
  expect(svg).toContain('<a href="https://example.com/42" target="_blank" rel="noopener"><text');
  expect(at('javascript:#TICKET#').svg).toBe(plain.svg);
});

it('puts the assignee below a ticket that leaves no room', () => {
  const heightWith = (ticket: string) =>
    draw(`kanban\nA\n a@{ ticket: '${ticket}', assigned: 'Anna-Lena' }`).height;
  expect(heightWith('WEB-1000, 1001') - heightWith('WEB-1000')).toBe(21);
});

it.each([
  ['kanban\n  A\n b\n  C', 'Items without section detected, found section ("b")'],
  ['kanban\nA@{ shape: Rounded }', 'No such shape: Rounded. Shape names should be lowercase.'],
  ['kanban\nA@{ shape: [ }', 'Metadata of "A" is not valid YAML. '],
  ['kanban', "got 'EOF'"],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
