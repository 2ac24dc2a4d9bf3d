import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

interface DrawnBox {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

interface DrawnBlock extends DrawnBox {
  readonly classes: string;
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

/** The grounds of the edges' labels. */
const labelsIn = (svg: string): readonly DrawnBox[] =>
  Array.from(
    svg.matchAll(
      /<g class="dravik-edge-label"[^>]*><rect x="(.*?)" y="(.*?)" width="(.*?)" height="(.*?)"/g,
    ),
    ([, ...numbers]) => {
      const [left = 0, top = 0, w = 0, h = 0] = numbers.map(Number);
      return { x: left + w / 2, y: top + h / 2, w, h };
    },
  );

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

const overlap = (one: DrawnBox, other: DrawnBox) =>
  Math.abs(one.x - other.x) < (one.w + other.w) / 2 &&
  Math.abs(one.y - other.y) < (one.h + other.h) / 2;

it.each([
  ['cross', 'columns 2\na b\nc d\na -- "가나" --> d\nb -- "다라마" --> c', '124 168'],
  ['leave one block', 'columns 3\na b c d\nd -- "가라" --> b\nd -- "마가하아" --> c', '240 124'],
  ['turn side by side', 'columns 2\na b c:2 d e\nd --> b\nb -- "가" --> d', '165 300'],
])('lays no label on another or on a block where edges %s', (_, source, size) => {
  const drawn = draw(`block\n${source}`);
  const labels = labelsIn(drawn.svg);
  const boxes = [...labels, ...Object.values(blocksIn(drawn.svg))];
  expect(labels.flatMap((label) => boxes.filter((box) => overlap(label, box)))).toEqual(labels);
  expect(`${drawn.width} ${drawn.height}`).toBe(size);
});

it('begins and ends many parallel edges on their blocks', () => {
  const { svg } = draw(`block\ncolumns 2\na b\nc d${'\na --> d'.repeat(8)}`);
  const { a } = blocksIn(svg);
  const starts = Object.values(edgesIn(svg)).map((path) => /M([\d.]+),([\d.]+)/.exec(path) ?? []);
  expect(
    starts.filter(([, x, y]) => a && overlap(a, { x: Number(x), y: Number(y), w: 1, h: 1 })),
  ).toHaveLength(8);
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
