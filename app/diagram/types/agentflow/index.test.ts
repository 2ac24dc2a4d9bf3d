import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { DravikError } from '../../engine/dravik-error';
import { fallbackMeasurer } from '../../engine/measuring';
import type { ParseOptions, RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { withoutLineCommas } from './metadata';
import { AgentflowModel } from './model';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

function parse(body: string, options?: ParseOptions): AgentflowModel {
  const model = engine.parse(`agentflow-beta\n${body}`, options);
  if (!(model instanceof AgentflowModel)) throw new TypeError('No agent workflow.');
  return model;
}

const draw = (body: string, options?: RenderOptions) =>
  engine.render(`agentflow-beta\n${body}`, { measurer: fallbackMeasurer, ...options });

/** The kind and the shape in which each node is drawn. */
const looksIn = (svg: string) =>
  Object.fromEntries(
    Array.from(
      svg.matchAll(
        /class="dravik-node dravik-shape-([\w-]+)(?: dravik-kind-(\w+))?[^>]*data-id="([^"]*)"/g,
      ),
      ([, shape, kind, id]) => [id, `${kind} ${shape}`],
    ),
  );

describe('links', () => {
  it.each([
    ['A --> B', 'sequence', 1],
    ['A ---x B', 'failure', 2],
    ['A -..- B', 'reference', 2],
    ['A -- 말 --> B', 'sequence', 1],
    ['A -->|말| B', 'sequence', 1],
    ['A\n  --> B', 'sequence', 1],
  ])('%j', (source, meaning, length) => {
    expect(parse(source).edges).toMatchObject([{ start: 'A', end: 'B', length }]);
    expect(draw(source).svg).toContain(`dravik-edge-${meaning}"`);
  });
});

it('knows the kind of a node by its brackets or its data, and draws it in the shape of its kind', () => {
  const { svg } = draw(
    'a\nb(둥글게)\nc([물약])\nd[(통)]\ne[[도구]]\nf[/넣기/]\ng{갈림}\nh{{하기}}\ni@{ shape: refdoc }\nj@{ shape: tool }\n' +
      'k@{ shape: diam }\nconnector l\nflow m [접기]@{ view: collapsed }\nend',
  );
  expect(looksIn(svg)).toEqual({
    a: 'task rounded',
    b: 'task rounded',
    c: 'task rounded',
    d: 'task rounded',
    e: 'tool fr-rect',
    f: 'input lean-r',
    g: 'decision diam',
    h: 'action hex',
    i: 'refdoc lin-doc',
    j: 'tool fr-rect',
    k: 'task rounded',
    l: 'connector rounded',
    m: 'undefined collapsed',
  });
});

describe('flows', () => {
  const flowsIn = (body: string) =>
    parse(body).subgraphs.map(({ id, title, nodes }) => [id, title, nodes]);

  it('hold what the innermost of them names, but nothing global', () => {
    expect(
      flowsIn(
        'flow 밖 것 %% 두 낱말\nA\nflow\nB & C\nend\nB\nend %% 끝\nglobal\nC --> D\nend\nflow 셋\nD\nend',
      ),
    ).toEqual([
      ['subGraph0', '', ['B']],
      ['밖 것', '', ['A', 'subGraph0']],
      ['셋', '', []],
    ]);
  });

  it('go on when they are opened again', () => {
    expect(flowsIn('flow a [하나]\nA\nend\nflow a\nB\nend\nflow a [둘]\nend')).toEqual([
      ['a', '둘', ['A', 'B']],
    ]);
  });

  it('that lie in each other end with the last one around', () => {
    expect(flowsIn('flow a\nb\nend\nflow b\na\nend')).toEqual([
      ['a', '', []],
      ['b', '', ['a']],
    ]);
  });

  it('stand for what they hold when they are collapsed', () => {
    const { svg } = draw(
      'flow f@{ view: collapsed }\nflow g\nA --> B\nend\nB --> B\nend\nC --> A\nC --> B',
    );
    expect(Object.keys(looksIn(svg))).toEqual(['f', 'C']);
    expect(svg.match(/class="dravik-edge /g)).toHaveLength(3);
  });
});

const statementEnd = "'COMMENT', 'SEMI', 'NEWLINE', 'EOF'";
it.each<[body: string, message: string, code?: string, place?: string]>([
  ['A --- B', "got '"],
  ['A -.-> B', "Expecting 'NODE_STRING', got 'TAGEND'", 'syntax', '2:6'],
  ['A ==> B', 'Lexical error on line 2.'],
  ['A[5%]', 'Lexical error on line 2.'],
  ['A B', `Expecting ${statementEnd}, got 'NODE_STRING'`],
  ['global A', `Expecting ${statementEnd}, got`],
  ['flow a [b] c', `Expecting ${statementEnd}, 'SHAPE_DATA', got 'SPACE'`, 'syntax', '2:11'],
  ['flow a\nA %% b\n%% c', "Expecting 'end', got '$end'", 'syntax', '3:2'],
  ['end', "'CLICK', 'NODE_STRING', got 'end'"],
  ['A@{ shape: Tool }', 'No such shape: Tool. Shape names should be lowercase.', 'semantic', '2:2'],
  ['A@{ shape: nothing }', 'No such shape: nothing.', 'semantic', '2:2'],
  ['A@{\n  shape:\n    a: 1\n}', 'No such shape: {"a":1}.', 'semantic', '2:2'],
  ['A\nB@{ shape: [ }', 'Metadata of "B" is not valid YAML. ', 'syntax', '3:2'],
])('%j fails', (body, message, code = 'syntax', place) => {
  const failure = (() => {
    try {
      return parse(body);
    } catch (error) {
      return error;
    }
  })();
  if (!(failure instanceof DravikError)) throw new Error('It did not fail.');
  expect(failure.message).toContain(message);
  expect(failure.code).toBe(code);
  if (place) expect(`${failure.line}:${failure.column}`).toBe(place);
});

it('stops at the limit of edges', () => {
  expect(() => parse('A --> B & C & D', { maxEdges: 2 })).toThrow(
    'Edge limit exceeded. The limit is 2.',
  );
});

it('forgives commas at the ends of lines of data', () => {
  expect(parse('A@{\n  shape: tool,\n  label: "말, 말",\n}').nodes.get('A')).toMatchObject({
    text: '말, 말',
    type: 'subroutine',
  });
  const kept = 'a: "b,\nc,"\nd: [1,\n2]\ne: |\n  f,\n\n  g,\n';
  expect(withoutLineCommas(`${kept}h: 1, # i,\nj: 2 ,  `)).toBe(`${kept}h: 1 # i,\nj: 2   `);
});

it('leads an edge between a flow and its content straight to the border, past other nodes', () => {
  const lineOf = (svg: string) => {
    const d = /data-id="L_A_f_0"[^>]*><path d="([^"]*)"/.exec(svg)?.[1] ?? '';
    const [x = 0, y = 0, toX = 0, toY = 0] = d.match(/-?[\d.]+/g)?.map(Number) ?? [];
    return [Math.sign(Math.round(toX - x)), Math.sign(Math.round(toY - y))];
  };
  expect(lineOf(draw('flow f\nA\nend\nA --> f').svg)).toEqual([0, 1]);
  expect(lineOf(draw('flow f\nA --> B\nend\nA --> f').svg)).toEqual([-1, 0]);
});
