import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

interface DrawnBlock {
  readonly classes: string;
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly label: string;
}

/** The blocks by their ids; those that aren't rectangles have no size. */
function blocksIn(svg: string): Readonly<Record<string, DrawnBlock>> {
  const nodes = svg.matchAll(
    /<g class="dravik-node ([^"]*)" data-id="([^"]*)" transform="translate\(([^,]*),([^)]*)\)">(.*?)<\/g>/g,
  );
  return Object.fromEntries(
    Array.from(nodes, ([, classes = '', id = '', x, y, content = '']) => {
      const [, w, h] = /<rect[^>]* width="([^"]*)" height="([^"]*)"/.exec(content) ?? [];
      const label = /<text[^>]*>([^<]*)/.exec(content)?.[1] ?? '';
      return [id, { classes, x: Number(x), y: Number(y), w: Number(w), h: Number(h), label }];
    }),
  );
}

const edgesIn = (svg: string) =>
  Object.fromEntries(
    Array.from(
      svg.matchAll(/<g class="dravik-edge" data-id="([^"]*)"[^>]*><path d="([^"]*)"/g),
      ([, id = '', d = '']) => [id, d],
    ),
  );

it('shares the width out among equal columns, row by row', () => {
  const { svg } = draw('block\ncolumns 3\na:2 b:2\nspace c d');
  const { a, b, c, d } = blocksIn(svg);
  // The second block gets what is left of its row.
  expect([a?.w, b?.w, c?.w, d?.w]).toEqual([108, 48, 48, 48]);
  expect([c?.x, d?.x]).toEqual([92, b?.x]);
  expect(c?.y).toBe((a?.y ?? 0) + (a?.h ?? 0) + 12);
  // Only columns in use count.
  expect(blocksIn(draw('block\ncolumns 9\na b').svg)).toMatchObject({ a: { w: 48 }, b: { w: 48 } });
});

it('nests containers, which share the height of their row', () => {
  const { svg } = draw('block\na\nblock:g["묶음"]\ncolumns 1\nb\nc\nend\nblock\nd\nend');
  const { a, b, c, d } = blocksIn(svg);
  expect(a?.h).toBe((d?.h ?? 0) + 24);
  expect(b?.x).toBe(c?.x);
  expect(svg).toContain('<g class="dravik-cluster" data-id="g">');
  expect(svg).toContain('<g class="dravik-cluster" data-id="id-2">');
  expect(svg).toContain('>묶음<');
});

it('gives a block its shape, label, class and style, wherever they are written', () => {
  const { svg } = draw(
    'block\nclass 가 뜨거움\n가 --> 나\n가["하나"]\n나(("둘"))\nclassDef 뜨거움 fill:#f00,color:#fff\n' +
      'style 나 stroke:#0f0;stroke-width:3px;\n가',
  );
  expect(blocksIn(svg)).toMatchObject({
    가: { classes: 'dravik-shape-rect', label: '하나' },
    나: { classes: 'dravik-shape-circle', label: '둘' },
  });
  expect(svg).toContain('fill:#f00;');
  expect(svg).toContain('stroke:#0f0;stroke-width:3px;');
});

it.each([
  ['["b"]', 'rect'],
  ['("b")', 'rounded'],
  ['>"b"]', 'odd'],
  ['{"b"}', 'diam'],
  ['{{"b"}}', 'hex'],
  ['(["b"])', 'stadium'],
  ['[["b"]]', 'fr-rect'],
  ['[("b")]', 'cyl'],
  ['((("b")))', 'dbl-circ'],
  ['[/"b"/]', 'lean-r'],
  ['[\\"b"\\]', 'lean-l'],
  ['[/"b"\\]', 'trap-b'],
  ['[\\"b"/]', 'trap-t'],
  ['<["b"]>(x, up)', 'block-arrow'],
])('draws a%s as %s', (brackets, shape) => {
  const { a } = blocksIn(draw(`block\na${brackets}`).svg);
  expect(a).toMatchObject({ classes: `dravik-shape-${shape}`, label: 'b' });
});

it('draws arrows with a head on every side that they point to', () => {
  const points = (directions: string) =>
    /points="([^"]*)"/.exec(draw(`block\na<[" "]>(${directions})`).svg)?.[1];
  expect(points('right')).toBe('-15,-7 1,-7 1,-14 15,0 1,14 1,7 -15,7');
  expect(points('up, down')?.split(' ')).toHaveLength(10);
  expect(points('right, up')?.split(' ')).toHaveLength(10);
});

it('leads an edge straight, around a corner, or past the blocks between its ends', () => {
  const paths = edgesIn(
    draw('block\ncolumns 3\na b c\nspace:3\nd space e\na --> b\na --- c\na --> b\nb --- e').svg,
  );
  expect(Object.keys(paths)).toEqual(['1-a-b', '1-a-c', '2-a-b', '1-b-e']);
  expect(paths['1-a-b']).toMatch(/^M[\d.]+,([\d.]+)L[\d.]+,\1$/);
  expect(paths['1-a-c']?.match(/Q/g)).toHaveLength(2);
  expect(paths['1-b-e']?.match(/Q/g)).toHaveLength(1);
  const around = edgesIn(draw('block\ncolumns 2\na b c:2 d e\na --> e').svg);
  expect(around['1-a-e']?.match(/Q/g)).toHaveLength(4);
});

it('gives edges between different blocks lanes of their own', () => {
  const { svg } = draw('block-beta\ncolumns 4\na b c d\na --> c\nc --> a\nb --> d');
  const depths = Object.values(edgesIn(svg)).map((path) =>
    Math.max(...Array.from(path.matchAll(/,([\d.]+)/g), ([, y]) => Number(y))),
  );
  expect(new Set(depths).size).toBe(3);
});

it('widens the grid where a label has no room', () => {
  const gapIn = (edge: string) => {
    const { a, b } = blocksIn(draw(`block\na b\n${edge}`).svg);
    return (b?.x ?? 0) - (a?.x ?? 0) - (a?.w ?? 0);
  };
  expect(gapIn('')).toBe(12);
  expect(gapIn('a --> b')).toBe(20);
  expect(gapIn('a -- "분실물 신고" --> b')).toBeGreaterThan(80);
});

const statements =
  "'NODE_ID', 'COLUMNS', 'SPACE_BLOCK', 'BLOCK_DIAGRAM_KEY', 'id-block', 'classDef', 'class', 'style'";

it.each([
  ['block', `Expecting ${statements}, got 'EOF'`],
  ['block\naccTitle: a', `Expecting ${statements}, got 'acc_title'`],
  ['block\na\naccTitle: a', `Expecting ${statements}, 'EOF', got 'acc_title'`],
  ['block\nblock\na', `Expecting ${statements}, 'end', got 'EOF'`],
  ['block\nblock\nend', `Expecting ${statements}, got 'end'`],
  ['block\na[]', "Expecting 'STR', got 'NODE_DEND'"],
  ['block\na["b', "Expecting 'NODE_DEND', got 'STR'"],
  ['block\na[ "b"]', 'Lexical error on line 2. Unrecognized text.'],
  ['block\na<["b"]>()', "Expecting 'DIR', got 'BLOCK_ARROW_END'"],
  ['block\na --> b:2', `Expecting ${statements}, 'EOF', got 'SIZE'`],
  ['block\nclassDef a-b fill:#f00', 'Lexical error on line 2.'],
  ['block\ncolumns 0\na', 'Columns must be an integer !== 0.'],
  ['block\nspace:600 space:401', 'A block diagram can hold at most 1000 space blocks.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
