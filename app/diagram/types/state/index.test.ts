import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { toStateGraph } from './graph';
import { StateModel } from './model';
import { parseStateDiagram } from './parser';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(`stateDiagram-v2\n${source}`, { measurer: fallbackMeasurer, ...options });

function graphOf(source: string) {
  const model = new StateModel();
  parseStateDiagram(`stateDiagram-v2\n${source}\n`, model);
  const { nodes, edges } = toStateGraph(model);
  const idOf = (index: number) => nodes[index]?.id ?? '';
  return {
    nodes: new Map(nodes.map((node) => [node.id, { ...node, parent: idOf(node.parent) }])),
    edges: edges.map(({ id, src, dst, label }) => [id, idOf(src), idOf(dst), label]),
  };
}

/** Where a state stands. */
function placeOf(svg: string, id: string) {
  const [, x, y] =
    new RegExp(`data-id="${id}" transform="translate\\(([^,]*),([^)]*)`).exec(svg) ?? [];
  return { x: Number(x), y: Number(y) };
}

describe('statements', () => {
  it('make a start and an end of what they stand in', () => {
    const { nodes, edges } = graphOf(
      '[*] --> A\nA --> B : 간다\nB --> [*]\nstate P {\n[*] --> C\n}',
    );
    expect([...nodes.keys()]).toEqual(['root_start', 'A', 'B', 'root_end', 'P', 'P_start', 'C']);
    expect(edges).toEqual([
      ['edge0', 'root_start', 'A', ''],
      ['edge1', 'A', 'B', '간다'],
      ['edge2', 'B', 'root_end', ''],
      ['edge3', 'P_start', 'C', ''],
    ]);
    expect(nodes.get('C')).toMatchObject({ parent: 'P' });
  });

  it('describe states: the first description is the name, the others stand below', () => {
    const { nodes } = graphOf(
      'A : 하나\nA : 둘\nstate "긴 이름" as W\nstate "묶음" as P {\nstate x <<fork>>\nstate y [[choice]]\n}\nstate 홀로\nB;',
    );
    expect(nodes.get('A')).toMatchObject({ label: '하나', lines: ['둘'] });
    expect(nodes.get('W')).toMatchObject({ label: '긴 이름', kind: 'state' });
    expect(nodes.get('P')).toMatchObject({ label: '묶음', kind: 'composite' });
    expect(nodes.get('x')).toMatchObject({ kind: 'fork', parent: 'P' });
    expect(nodes.get('y')).toMatchObject({ kind: 'choice' });
    expect([nodes.has('홀로'), nodes.has('B')]).toEqual([true, true]);
  });

  it('part a composite state into regions', () => {
    const { nodes } = graphOf('state P {\nA --> B\n--\ndirection LR\n[*] --> C\n}');
    expect(nodes.get('A')?.parent).toBe('divider-id-1');
    expect(nodes.get('divider-id-2_start')?.parent).toBe('divider-id-2');
    expect(nodes.get('divider-id-2')).toMatchObject({ parent: 'P', direction: 'LR' });
  });

  it('style states at any depth, of any name', () => {
    const { nodes } = graphOf(
      'classDef 뜨거움 fill:#fdd,stroke:red\nclassDef default color:#111\nstate P {\nA:::뜨거움 --> B\nstyle B fill:#def;\n}\n' +
        'class 주문, B 뜨거움\n주문 --> P',
    );
    expect(nodes.get('A')?.declarations).toEqual(
      expect.arrayContaining(['fill:#fdd', 'stroke:red']),
    );
    expect(nodes.get('B')?.declarations.at(-1)).toBe('fill:#def');
    expect(nodes.get('주문')?.declarations).toContain('fill:#fdd');
    expect(nodes.get('주문')?.declarations).toContain('color:#111');
    expect(nodes.get('P')?.declarations).toEqual([]);
  });

  it('put notes beside their state', () => {
    const { nodes, edges } = graphOf(
      'note LEFT OF A : 시각 10:30\nnote right of A\n한 줄\n두 줄\nend note\nnote "떠 있는" as N',
    );
    expect([...nodes.values()].map(({ label }) => label)).toEqual([
      'A',
      '시각 10:30',
      '한 줄\n두 줄',
    ]);
    expect(edges.map(([, from, to]) => [from, to])).toEqual([
      ['A----note-0', 'A'],
      ['A', 'A----note-1'],
    ]);
  });

  const statements = "'NL', 'ID', 'HIDE_EMPTY', 'scale', 'COMPOSIT_STATE', 'STATE_DESCR'";
  it.each([
    ['A --> B\n}', `Expecting '$end', ${statements}`],
    ['state P {\nA', `Expecting 'STRUCT_STOP', ${statements}`],
    ['A -> B', "got 'INVALID'"],
    ['state P {\nA -> B\n}', 'Lexical error on line 3. Unrecognized text.\nA -> B\n--^'],
    ['A -->', "Expecting 'ID', 'EDGE_STATE', got 'NL'"],
    ['note right of A\n끝이 없다', 'Lexical error on line 2.'],
    ['state Foo Bar {\n}', 'Error: State name must be a single word. Found: "Foo Bar {"'],
    ['결제 대기 --> 결제 완료', 'line 2:\n결제 대기 --> 결제 완료\n'],
    ['A --> B C', 'State name must be a single word. Found: "B C"'],
    ['state P {\nA --> B\n결제 대기\n}', 'Found: "결제 대기"'],
    ['state 결제 대기', 'Found: "결제 대기"'],
    ['state "가" as P {\nA\n}\nP : 나', 'Remove the additional description for node [P]'],
  ])('%j fails', (source, message) => {
    expect(() => draw(source)).toThrow(message);
  });
});

it('draws signs for starts, ends, choices and forks', () => {
  const { svg } = draw(
    'state f <<fork>>\nstate c <<choice>>\n[*] --> f\nf --> A\nf --> B\nf --> c\nA --> [*]',
  );
  expect(svg).toContain('<circle r="7" fill="var(--_l)"/>');
  expect(svg).toContain('<circle r="8.5"');
  expect(svg).toContain('<rect x="-68" y="-4" width="136" height="8" rx="2"');
  expect(svg).toContain('<polygon points="0,-15 15,0 0,15 -15,0"');
});

it('draws a line between two regions of one state', () => {
  const { svg } = draw('state 실행 {\n준비 --> 처리\n--\n기록 --> 저장\n}');
  expect(svg.match(/class="dravik-state-composite|class="dravik-cluster /g)).toHaveLength(1);
  const [line = '', ...others] = svg.match(/<path class="dravik-divider" d="[^"]*"/g) ?? [];
  expect(others).toEqual([]);
  const x = Number(/d="M([^,]*),/.exec(line)?.[1]);
  const [left, right] = [placeOf(svg, '준비').x, placeOf(svg, '기록').x].toSorted((a, b) => a - b);
  expect(x).toBeGreaterThan(left ?? NaN);
  expect(x).toBeLessThan(right ?? NaN);
});

it('keeps a note on the level of its state, on the side that it names', () => {
  const { svg } = draw('A --> B\nnote left of A : 왼쪽\nnote right of B : 오른쪽');
  const [left, right] = [placeOf(svg, 'A----note-1'), placeOf(svg, 'B----note-2')];
  const [a, b] = [placeOf(svg, 'A'), placeOf(svg, 'B')];
  expect([left.y, right.y]).toEqual([a.y, b.y]);
  expect(left.x).toBeLessThan(a.x);
  expect(right.x).toBeGreaterThan(b.x);
});

it('leads transitions between a composite state and its content to the border', () => {
  const { svg } = draw('state P {\nA --> B\n}\nP --> A\nB --> P');
  const [, top = '', height = ''] =
    /<rect [^>]*y="([^"]*)"[^>]*height="([^"]*)" rx="10"/.exec(svg) ?? [];
  const ends = Array.from(
    svg.matchAll(/<path d="M[^,]*,([^LC]*)[^"]*?,([\d.]+)"/g),
    ([, from, to]) => [Number(from), Number(to)],
  );
  const bottom = Number(top) + Number(height);
  const titleBand = 36;
  expect(ends).toContainEqual([Number(top) + titleBand, placeOf(svg, 'A').y - 22 - 7]);
  expect(ends).toContainEqual([placeOf(svg, 'B').y + 22, bottom - 7]);
});

it('draws a model again without changing it, and links to where a click leads', () => {
  const model = engine.parse(
    'stateDiagram\nstate P {\nA --> A : 다시\nA --> A\n}\nP --> P\nclick A "https://vesk.app" "열기"\n',
  );
  const first = engine.render(model, { measurer: fallbackMeasurer });
  expect(engine.render(model, { measurer: fallbackMeasurer })).toEqual(first);
  expect(first.links).toEqual([{ id: 'A', href: 'https://vesk.app/', internal: false }]);
  expect(first.svg).toContain('<title>열기</title>');
});
