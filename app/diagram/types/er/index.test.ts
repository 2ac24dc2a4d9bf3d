import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { ErModel } from './model';
import { parseErDiagram } from './parser';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(`erDiagram\n${source}`, { measurer: fallbackMeasurer, ...options });

function parse(source: string): ErModel {
  const model = new ErModel();
  parseErDiagram(`erDiagram\n${source}\n`, model);
  return model;
}

/** The middle and the size of an entity's table. */
function tableOf(svg: string, name: string) {
  const element = svg.slice(svg.indexOf(`data-id="${name}" transform`));
  const [, x, y] = /translate\(([^,]*),([^)]*)\)/.exec(element) ?? [];
  const [, w, h] = /<rect [^>]*width="([^"]*)" height="([^"]*)"/.exec(element) ?? [];
  return { x: Number(x), y: Number(y), w: Number(w), h: Number(h) };
}

/** The first and the last point of each relationship. */
const endsIn = (svg: string) =>
  Array.from(svg.matchAll(/class="dravik-edge [^>]*><path d="M([^"]*)"/g), ([, d = '']) => {
    const numbers = d.match(/-?[\d.]+/g)?.map(Number) ?? [];
    return { start: numbers.slice(0, 2), end: numbers.slice(-2) };
  });

describe('relationships', () => {
  it.each([
    ['A ||--o{ B : x', 'only_one', 'zero_or_more', true],
    ['A }|..|| B : x', 'one_or_more', 'only_one', false],
    ['A |o.-}o B : x', 'zero_or_one', 'zero_or_more', false],
    ['A u--|{ B : x', 'md_parent', 'one_or_more', true],
    ['A one or more to zero or many B : x', 'one_or_more', 'zero_or_more', true],
    ['A many(1) optionally to many(0) B : x', 'one_or_more', 'zero_or_more', false],
    ['A 1+--0+ B : x', 'one_or_more', 'zero_or_more', true],
    ['A only one to 1 B : x', 'only_one', 'only_one', true],
    ['A only one to 1 주문 : x', 'only_one', 'only_one', true],
  ])('%s', (source, startCardinality, endCardinality, isIdentifying) => {
    const { relationships } = parse(source);
    expect(relationships).toMatchObject([{ startCardinality, endCardinality, isIdentifying }]);
  });

  it('have a label of one word, unless it is quoted', () => {
    const { relationships, entities } = parse('A ||--|| B : 낸다 모두\nA ||--|| B : "모두 낸다"');
    expect(relationships.map(({ label }) => label)).toEqual(['낸다', '모두 낸다']);
    expect([...entities.keys()]).toEqual(['A', 'B', '모두']);
  });
});

describe('entities', () => {
  it('have attributes with types of many forms, keys and comments', () => {
    const { entities } = parse(
      'A {\n  string[] 이름 PK, FK "별점 1~5"\n  decimal(10,2)? 값\n  Map~int, text~ 표 "1~5 또는 9~10" `긴 이름` `pk`\n}',
    );
    expect(entities.get('A')?.attributes).toEqual([
      { type: 'string[]', name: '이름', keys: ['PK', 'FK'], comment: '별점 1~5' },
      { type: 'decimal(10,2)?', name: '값', keys: [], comment: '' },
      { type: 'Map~int, text~', name: '표', keys: [], comment: '1~5 또는 9~10' },
      { type: '긴 이름', name: 'pk', keys: [], comment: '' },
    ]);
  });

  it('keep their first alias and take the styles of statements after them', () => {
    const { entities } = parse(
      'class A 이른\nA["하나"]:::뜨거움\nA["둘"]\nclass A,B 늦은\nstyle A fill:#fdd,stroke-dasharray:5 5;',
    );
    expect([...entities.values()]).toMatchObject([
      {
        alias: '하나',
        cssClasses: ['default', '뜨거움', '늦은'],
        styles: ['fill:#fdd', 'stroke-dasharray:55'],
      },
    ]);
  });

  it('lie in the innermost subgraph that names them; texts move nobody', () => {
    const { subgraphs, direction } = parse(
      'direction LR\nsubgraph 밖 [바깥 쪽]\n  accTitle: C\n  A\n  subgraph 안\n    direction BT\n    A ||--|| B : x\n  end\nend\nC',
    );
    expect(direction).toBe('LR');
    expect(subgraphs).toMatchObject([
      { id: '안', title: '안', members: ['A', 'B'], direction: 'BT' },
      { id: '밖', title: '바깥 쪽', members: ['안'], direction: undefined },
    ]);
  });
});

const statements =
  "'EOF', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'SUBGRAPH', 'direction_tb', " +
  "'direction_bt', 'direction_rl', 'direction_lr', 'CLASSDEF', 'CLASS', 'STYLE', 'UNICODE_TEXT', 'NUM', " +
  "'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE', got ";

it.each([
  ['end', `Expecting ${statements}'END'`],
  ['subgraph A\nB', `Expecting 'END', ${statements}'EOF'`],
  ['subgraph A B', "Expecting 'EOF', 'NEWLINE', 'SEMI', got 'UNICODE_TEXT'"],
  ['A ||--o{ B', "Expecting 'COLON', got 'NEWLINE'"],
  ['A || B : x', "Expecting 'NON_IDENTIFYING', 'IDENTIFYING', got 'UNICODE_TEXT'"],
  ['A { int PK }', "Expecting 'ATTRIBUTE_WORD', '?', got 'ATTRIBUTE_KEY'"],
  ['A { int a', "Expecting 'ATTRIBUTE_WORD', got '$end'"],
  ['A;', `Expecting ${statements}';'`],
  ['classDef a stroke-width:1.5px', 'Lexical error on line 2. Unrecognized text.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});

describe('a drawing', () => {
  it('has the sign for many at the side of the many, on the border of the table', () => {
    const { svg } = draw('A ||--o{ B : x');
    const [a, b] = [tableOf(svg, 'A'), tableOf(svg, 'B')];
    expect(endsIn(svg)).toEqual([{ start: [a.x, a.y + a.h / 2], end: [b.x, b.y - b.h / 2] }]);
    const circle = Number(/<circle [^>]*cy="([^"]*)"/.exec(svg)?.[1]);
    expect(circle).toBe(b.y - b.h / 2 - 14);
  });

  it('keeps the ends on one side apart, and off its corners', () => {
    const { svg } = draw(Array.from({ length: 8 }, (_, at) => `A ||--|| B${at} : x`).join('\n'));
    const a = tableOf(svg, 'A');
    const xs = endsIn(svg).map(({ start: [x = 0] }) => x);
    expect(Math.min(...xs)).toBeCloseTo(a.x - a.w / 2 + 14, 1);
    expect(Math.max(...xs)).toBeCloseTo(a.x + a.w / 2 - 14, 1);
    expect(new Set(xs).size).toBe(8);
  });

  it('leads a relationship back to its table beside the flow, with its label beyond it', () => {
    const source = '고객 ||--o{ 주문 : 낸다\n주문 ||--o{ 주문 : 잇는다';
    const labelOf = (svg: string) => {
      const [, x, y] = /x="([^"]*)" y="([^"]*)"[^>]*>잇는다/.exec(svg) ?? [];
      return { x: Number(x), y: Number(y) };
    };
    const upright = draw(source).svg;
    const table = tableOf(upright, '주문');
    const [, loop] = endsIn(upright);
    expect(loop?.start[0]).toBe(table.x + table.w / 2);
    expect(labelOf(upright).x).toBeGreaterThan(table.x + table.w / 2 + 45);

    const sideways = draw(`direction LR\n${source}`).svg;
    const below = tableOf(sideways, '주문');
    expect(endsIn(sideways)[1]?.start[1]).toBe(below.y + below.h / 2);
    expect(labelOf(sideways).y).toBeGreaterThan(below.y + below.h / 2 + 45);
  });

  it('leads relationships to a subgraph, of whose name no table is drawn', () => {
    const { svg } = draw('가게 ||--|| 손님 : x\nsubgraph 가게\n물건\nend');
    expect(svg.match(/class="dravik-node /g)).toHaveLength(2);
    expect(endsIn(svg)).toHaveLength(1);
  });

  it('shows generic types with brackets, and takes no room for empty columns', () => {
    const bare = draw('A {\nList~int~ a\n}');
    expect(bare.svg).toContain('>List&lt;int&gt;</');
    expect(tableOf(draw('A').svg, 'A')).toMatchObject({ w: 96, h: 48 });
    const column = (source: string) => tableOf(draw(source).svg, 'A').w;
    const long = 'A {\nvarchar(2000000000) something';
    expect(column(`${long} PK\n}`) - column(`${long}\n}`)).toBeCloseTo(
      16 + fallbackMeasurer.width('PK', 12, 0),
    );
  });

  it('puts comments below names where the place is narrow', () => {
    const source = 'A {\nvarchar(255) email "로그인할 때 쓴다"\n}';
    const xOf = (svg: string, kind: string) =>
      new RegExp(`class="dravik-er-${kind}"[^>]* x="([^"]*)"`).exec(svg)?.[1];
    const wide = draw(source).svg;
    expect(xOf(wide, 'comment')).not.toBe(xOf(wide, 'name'));
    const narrow = draw(source, { maxWidth: 150 }).svg;
    expect(xOf(narrow, 'comment')).toBe(xOf(narrow, 'name'));
  });
});
