import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { timeGrowth } from '../../engine/test-time-growth';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { toUseCaseGraph } from './layout-model';
import { lexUseCase } from './lexer';
import { parseUseCase } from './parser';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(`usecase-beta\n${source}`, { measurer: fallbackMeasurer, ...options });

const parse = (source: string) => parseUseCase(`usecase-beta\n${source}\n`, undefined);

describe('statements', () => {
  it('declare elements, and make a use case of every unknown end', () => {
    const { actors, useCases, systemBoundaries } = parse(
      'actor a, b("둘"):::hot\n"아침 일" --> c\nsystemBoundary s("앱")@{ type: package }\n' +
        '  d[네모 상자] <<핵심>>\n  "`**굵게**`"\nend\na --> d\nb --> d2(새 일)',
    );
    expect([...actors.values()]).toMatchObject([
      { id: 'a', label: { text: 'a' }, type: 'normal', parentId: undefined },
      { id: 'b', label: { text: '둘' }, classes: ['hot'] },
    ]);
    expect([...useCases.values()]).toMatchObject([
      { id: '아침_일', label: { text: '아침 일', type: 'text' }, shape: 'ellipse' },
      { id: 'c' },
      { id: 'd', label: { text: '네모 상자' }, shape: 'rect', stereotype: '핵심', parentId: 's' },
      { id: '__굵게__', label: { text: '**굵게**', type: 'markdown' }, parentId: 's' },
      { id: 'd2', label: { text: '새 일' } },
    ]);
    expect([...systemBoundaries.values()]).toMatchObject([{ type: 'package' }]);
  });

  it.each([
    ['a --> b', { type: 'association', arrowType: 0, minlen: 1, label: undefined }],
    ['a ----> b', { arrowType: 0, minlen: 3 }],
    ['a<--b', { arrowType: 1, minlen: 1 }],
    ['a <-- 두 번, 12.5% --- b', { arrowType: 1, minlen: 2, label: { text: '두 번, 12.5%' } }],
    ['a -- b', { arrowType: 2 }],
    ['a -- "말" --> b', { arrowType: 0, label: { text: '말', type: 'text' } }],
    ['a -- 말 --o b', { arrowType: 3, label: { text: '말' } }],
    ['a --x b', { arrowType: 4 }],
    ['a o-- 말 -- b', { arrowType: 5, label: { text: '말' } }],
    ['a x-- b', { arrowType: 6, label: undefined }],
    ['a --|> b', { type: 'generalization' }],
    ['a ..> : Include b', { type: 'include', label: { text: 'include' } }],
    ['a e1@--> b\ne1@{ animation: slow, animate: false }', { id: 'e1', animation: 'slow' }],
  ])('%s', (source, relationship) => {
    expect(parse(source).relationships).toMatchObject([relationship]);
  });

  it('set styles, of which commas in values are written with a backslash', () => {
    const { classDefs, actors, relationships } = parse(
      'classDef x,default stroke-dasharray:5\\,5,fill:#f00\nactor a\na e@--> b\nclass a,e x\nstyle a stroke-width:1.5px',
    );
    expect([...classDefs]).toEqual([
      ['x', ['stroke-dasharray:5,5', 'fill:#f00']],
      ['default', ['stroke-dasharray:5,5', 'fill:#f00']],
    ]);
    expect(actors.get('a')).toMatchObject({ classes: ['x'], styles: ['stroke-width:1.5px'] });
    expect(relationships).toMatchObject([{ classes: ['x'] }]);
  });
});

describe('a table', () => {
  const rowsOf = (json: string) =>
    toUseCaseGraph(parse(`json t @${json}`)).nodes.flatMap(({ rows = [] }) =>
      rows.map(({ key, value }) => `${key}=${value}`),
    );

  it('has a row for each value, in the order of the source', () => {
    expect(rowsOf('{"b": 1, "2": "x", "1": null, "b": -0.0}')).toEqual(['b=0', '2=x', '1=null']);
    expect(rowsOf('{"a": {"b": [1e21, true], "c": [{"d": []}, 2]}, "e": {}}')).toEqual([
      'a.b=1e+21',
      '=true',
      'a.c[0].d=[]',
      'a.c[1]=2',
      'e={}',
    ]);
    expect(rowsOf('{}')).toEqual(['={}']);
  });

  it.each([
    ['{"a": 1,}', 'key in quotes expected (line 2, column 17)'],
    ["{'a': 1}", 'key in quotes expected (line 2, column 10)'],
    ['{"a":\n 01}', '"," or "}" expected (line 3, column 3)'],
    ['{"a": "#quot;\\x"}', 'end of the quoted text expected (line 2, column 23)'],
    ['{"a": tru}', 'true expected (line 2, column 18)'],
  ])('%s fails', (json, message) => {
    expect(() => draw(`json t @${json}`)).toThrow(`Invalid JSON: ${message}`);
  });
});

describe('a source fails', () => {
  it.each([
    [
      'a "b',
      'unexpected character: ->"<- at offset: 15, skipped 1 characters. at line 2, column 3 [15,16)',
    ],
    ['a <<\nb', 'unexpected character: ->\n<- at offset: 17, skipped 1 characters.'],
    ['a-b --> c', 'Redundant input, expecting EOF but found: a-b at line 2, column 1 [13,16)'],
    [
      'systemBoundary s\nactor a\n',
      "Expecting token of type --> END <-- but found --> '' <-- at line 4",
    ],
    ['systemBoundary s\na --> b\nend', "1. [NEWLINE]\n  2. [EOF]\nbut found: '-->'"],
    ['a --> b-c', "3. [MARKDOWN_STRING]\nbut found: 'b-c'"],
    ['package a', "79. [MARKDOWN_STRING, METADATA_START, RBRACE]\nbut found: 'package'"],
    ['a) b', '24. [IDENTIFIER, LPAREN]'],
    ['a@{ type: x\n\n\n}', "1. [IDENTIFIER]\n  2. [PLAIN_STRING]\nbut found: '}'"],
    ['style a fill:', '<[WORD] ,[PLAIN_STRING] ,[NUMBER]'],
  ])('%j: syntax', (source, message) => {
    expect(() => draw(source)).toThrow(message);
  });

  it.each([
    [
      'actor a\na(x)',
      "ID 'a' is declared as both actor and usecase at line 3, column 1 [21,22); previous declaration at line 2, column 7 [19,20)",
    ],
    [
      '"a b"\n"a-b"',
      '(label "a-b"); previous declaration at line 2, column 2 [14,17) (label "a b")',
    ],
    ['a(x)\na', "ID 'a' has conflicting labels"],
    ['a(x)\na[x]', "Use case 'a' has conflicting shapes"],
    [
      'systemBoundary s\na\nend\nsystemBoundary t\na\nend',
      "Element 'a' belongs to more than one system boundary at line 5, column 16",
    ],
    [
      'actor a@{ type: hollow }\nactor a@{ type: awesome }',
      "Actor 'a' has conflicting type metadata",
    ],
    ['actor a@{ business: 1 }', "Metadata property 'business' is invalid for actor 'a'"],
    ['actor a@{ icon: x }\na@{ type: hollow }', "Actor 'a' cannot combine icon with type 'hollow'"],
    ['a:::x --> b', "Relationship endpoint 'a' uses ::: without declaring the node"],
    ['systemBoundary s\nend\na --> s', "Relationship target 's' cannot be boundary"],
    ['actor a\na ..> : include b', 'include relationship requires use-case endpoints'],
    [
      'actor a\na --|> b',
      'Generalization requires actor-to-actor or use-case-to-use-case endpoints',
    ],
    ['json t @{}\na --o t', "JSON relationship 'a' to 't' permits only point"],
    ['x@{ icon: y }', "Metadata target 'x' is unresolved (metadata implies actor)"],
    ['note for x hi', "Note target 'x' is unresolved"],
    ['a --> b\nstyle edge fill:red', "Class/style target 'edge' is unresolved or anonymous"],
  ])('%j: meaning', (source, message) => {
    expect(() => draw(source)).toThrow(message);
  });

  it('in time, when it names more styles than can be copied', () => {
    const names = Array.from({ length: 4000 }, (_, index) => index.toString(36)).join(',');
    expect(() => parse(`actor ${names}\nclass ${names} ${names}`)).toThrow(
      'Use-case diagram applies too many style declarations.',
    );
  });
});

it('reads stereotypes as long as their line in linear time', () => {
  expect(timeGrowth(2000, (n) => lexUseCase('<<b>>'.repeat(n)))).toBeLessThan(10);
});

describe('the drawing', () => {
  const pathOf = (svg: string, id: string) =>
    new RegExp(`data-id="${id}"[^>]*><path d="([^"]*)"`).exec(svg)?.[1] ?? '';

  it('leads lines to the middle of a figure, and spreads them on the outline of an ellipse', () => {
    const { svg } = draw('actor a\na --> b\nc --> b\nd --> b');
    const [, x = '', y = ''] =
      /data-id="a" transform="translate\(([\d.]+),([\d.]+)\)/.exec(svg) ?? [];
    const [, startX = '', startY = ''] = /^M([\d.]+),([\d.]+)/.exec(pathOf(svg, 'edge-0')) ?? [];
    expect(Number(startX) - Number(x)).toBeCloseTo(23);
    // The name and its gap stand below the figure: half of them are above the middle of both.
    expect(Number(startY) - Number(y)).toBeCloseTo(-15);
    const ends = [0, 1, 2]
      .map((index) => Number(pathOf(svg, `edge-${index}`).split(',').at(-1)))
      .toSorted((one, other) => one - other);
    expect(ends.map((y) => y - (ends[0] ?? 0))).toEqual([0, 14, 28]);
  });

  it('tells relationships apart', () => {
    const { svg } = draw(
      'a ..> : include b\na --|> c\nnote for a hi\na e@--> a\ne@{ animate: true }',
    );
    expect(svg).toMatch(/class="dravik-edge dravik-include"[^>]*><path [^>]*dasharray="5 4"/);
    expect(svg).toMatch(
      /dravik-generalization"[^>]*><path [^>]*\/><path class="dravik-marker" d="[^"]*Z" fill="var\(--_bg\)"/,
    );
    expect(svg).toMatch(/dravik-note"[^>]*><path [^>]*dasharray="2 3"\/><\/g>/);
    expect(svg).toMatch(/dravik-association edge-animation-fast"[^>]*><path [^>]*dasharray="9 5"/);
    expect(svg).toContain('«include»');
  });

  it('shows plain labels as they are written', () => {
    expect(draw('a("<b>x</b> \\\\")').svg).toContain('&lt;b&gt;x&lt;/b&gt; \\\\');
    expect(draw('"`**x**`"').svg).toContain('font-weight="var(--_w)"');
  });

  it('turns a wide diagram only where it is narrow, and only if it runs sideways', () => {
    const row = 'a(첫째 일) --> b(둘째 일)\nb --> c(셋째 일)\nc --> d(넷째 일)';
    const natural = draw(row);
    expect(natural.width).toBeGreaterThan(natural.height);
    const narrow = draw(row, { maxWidth: 200 });
    expect(narrow.height).toBeGreaterThan(narrow.width);
    expect(draw(row, { maxWidth: 200, autoDirection: false }).width).toBeGreaterThan(200);
  });
});
