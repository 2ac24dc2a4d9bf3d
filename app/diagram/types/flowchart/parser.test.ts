import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { DravikError } from '../../engine/dravik-error';
import type { ParseOptions } from '../../engine/type-module';
import { typeModule } from './index';
import { FlowchartModel } from './model';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

function parse(source: string, options?: ParseOptions): FlowchartModel {
  const model = engine.parse(source, options);
  if (!(model instanceof FlowchartModel)) throw new TypeError('No flowchart.');
  return model;
}

const parseBody = (body: string, options?: ParseOptions) => parse(`flowchart TB\n${body}`, options);

function failureOf(source: string, options?: ParseOptions): DravikError {
  try {
    parse(source, options);
  } catch (error) {
    if (error instanceof DravikError) return error;
    throw error;
  }
  throw new Error('It did not fail.');
}

describe('headers', () => {
  it.each([
    ['graph', 'TB'],
    ['flowchart LR;', 'LR'],
    ['flowchart-elk RL', 'RL'],
    ['graph >', 'LR'],
    ['graph <', 'RL'],
    ['graph ^', 'BT'],
    ['graph v', 'TB'],
    ['graph TD  ', 'TB'],
    ['graph BR', 'BR'],
  ])('%s runs %s', (header, direction) => {
    const model = parse(`${header}\nA-->B`);
    expect(model.direction).toBe(direction);
    expect(model.edges).toHaveLength(1);
  });
});

describe('nodes', () => {
  it.each([
    ['A', undefined, 'A', 'text'],
    ['A[시작 하기]', 'square', '시작 하기', 'text'],
    ['A("a@b (c)")', 'round', 'a@b (c)', 'string'],
    ['A(["`**굵게**`"])', 'stadium', '**굵게**', 'markdown'],
    ['A((a))', 'circle', 'a', 'text'],
    ['A(((a)))', 'doublecircle', 'a', 'text'],
    ['A(-a-b-)', 'ellipse', 'a-b', 'text'],
    ['A[[a]]', 'subroutine', 'a', 'text'],
    ['A[(a)]', 'cylinder', 'a', 'text'],
    ['A{a}', 'diamond', 'a', 'text'],
    ['A{{a}}', 'hexagon', 'a', 'text'],
    ['A>a]', 'odd', 'a', 'text'],
    ['A[/a/]', 'lean_right', 'a', 'text'],
    ['A[/a/b\\]', 'trapezoid', 'a/b', 'text'],
    ['A[\\a\\]', 'lean_left', 'a', 'text'],
    ['A[\\a/]', 'inv_trapezoid', 'a', 'text'],
    ['A[|key:value|a]', 'rect', 'a', 'text'],
    ['A@{ shape: circle, label: "a\n  b" }  \n\n', 'circle', 'a<br/>b', 'markdown'],
    ['A@{\n  shape: doc\n  label: a\n  labelType: string\n}', 'doc', 'a', 'string'],
    ['A@{ icon: "fa:user" }', undefined, '', 'text'],
    ['A[a]@{ img: "a.png" }', 'square', 'a', 'text'],
    ['A[a]:::x\nA{b}\nA', 'diamond', 'b', 'text'],
  ])('%s', (written, type, text, labelType) => {
    const vertex = parseBody(written).nodes.get('A');
    expect(vertex).toMatchObject({ text, labelType });
    expect(vertex?.type).toBe(type);
  });

  it('keep names that mean something to programs', () => {
    const { nodes, classes } = parseBody(
      '__proto__ --> constructor:::toString\nclassDef __proto__ fill:red',
    );
    expect([...nodes.keys()]).toEqual(['__proto__', 'constructor']);
    expect([...classes.keys()]).toEqual(['__proto__']);
  });
});

describe('links', () => {
  it.each([
    ['---', 'arrow_open', 'normal', 1, ''],
    ['--->', 'arrow_point', 'normal', 2, ''],
    ['--x', 'arrow_cross', 'normal', 1, ''],
    ['--o', 'arrow_circle', 'normal', 1, ''],
    ['<-->', 'double_arrow_point', 'normal', 1, ''],
    ['x--x', 'double_arrow_cross', 'normal', 1, ''],
    ['o--o', 'double_arrow_circle', 'normal', 1, ''],
    ['<---', 'arrow_open', 'normal', 2, ''],
    ['===', 'arrow_open', 'thick', 1, ''],
    ['==>', 'arrow_point', 'thick', 1, ''],
    ['-.-', 'arrow_open', 'dotted', 1, ''],
    ['-..->', 'arrow_point', 'dotted', 2, ''],
    ['~~~', 'arrow_open', 'invisible', 1, ''],
    ['------------->', 'arrow_point', 'normal', 10, ''],
    ['-->|가 나|', 'arrow_point', 'normal', 1, '가 나'],
    ['-- 가-나 -->', 'arrow_point', 'normal', 1, '가-나'],
    ['== "a -- b" ==>', 'arrow_point', 'thick', 1, 'a -- b'],
    ['-. a x .->', 'arrow_point', 'dotted', 1, 'a x'],
    ['<-- a -->', 'double_arrow_point', 'normal', 1, 'a'],
    ['<-- a ---', 'INVALID', 'INVALID', 1, 'a'],
    ['x-- a -->', 'INVALID', 'INVALID', 1, 'a'],
  ])('%s', (written, type, stroke, length, text) => {
    expect(parseBody(`A ${written} B`).edges).toMatchObject([{ type, stroke, length, text }]);
  });

  it('may stand at the end of a line or at the beginning of the next', () => {
    expect(parseBody('A-->\nB\n  --> C').edges).toHaveLength(2);
  });

  it('join every node of one group to every node of the next, and are named in order', () => {
    const ids = (body: string) => parseBody(body).edges.map(({ id }) => id);
    expect(ids('A & B e1@--> C & D')).toEqual(['L_A_C_0', 'L_A_D_0', 'e1', 'L_B_D_0']);
    expect(ids('A-->B-->A-->B')).toEqual(['L_A_B_0', 'L_B_A_0', 'L_A_B_2']);
    expect(ids('A e1@--> B\nA e1@--> C')).toEqual(['e1', 'L_A_C_0']);
  });

  it.each(['-->', '-- 글 -->', '-->|글|'])('%s with an id takes settings by it', (link) => {
    const { edges, nodes } = parseBody(`A e1@${link} B\ne1@{ curve: linear }`);
    expect(edges).toMatchObject([{ id: 'e1', interpolate: 'linear' }]);
    expect([...nodes.keys()]).toEqual(['A', 'B']);
  });

  it('take styles by their number', () => {
    const { edges, defaultEdgeStyle } = parseBody(
      'A-->B-->C-->D\nlinkStyle 0,1 stroke:red\nlinkStyle 2 interpolate basis fill:blue\n' +
        'linkStyle default interpolate linear stroke:#123,stroke-width:2px\nD-->E',
    );
    expect(edges.map(({ style }) => style)).toEqual([
      ['stroke:red', 'fill:none'],
      ['stroke:red', 'fill:none'],
      ['fill:blue'],
      undefined,
    ]);
    expect(edges.map(({ interpolate }) => interpolate)).toEqual([
      undefined,
      undefined,
      'basis',
      'linear',
    ]);
    expect(defaultEdgeStyle).toEqual(['stroke:#123', 'stroke-width:2px']);
  });
});

describe('subgraphs', () => {
  const groupsOf = (body: string, options?: ParseOptions) =>
    parseBody(body, options).subgraphs.map(({ id, title, nodes, dir }) => [id, title, nodes, dir]);

  it.each([
    ['subgraph 가\nA\nend', '가', '가'],
    ['subgraph s1[가 나]\nA\nend', 's1', '가 나'],
    ['subgraph 가 나\nA\nend', 'subGraph0', '가 나'],
    ['subgraph 가 \nA\nend', '가', '가'],
    ['subgraph 서버[제목] \nA\nend', '서버', '제목'],
    ['subgraph\nA\nend', 'subGraph0', ''],
  ])('%j', (body, id, title) => {
    expect(groupsOf(body)).toEqual([[id, title, ['A'], undefined]]);
  });

  it('hold what no inner one has, and merge under one id', () => {
    expect(
      groupsOf(
        'subgraph out\nA\nsubgraph in\ndirection LR\nA-->B\ndirection BT\nend\nC\nend\n' +
          'subgraph in\nC & D\nend\ndirection RL',
      ),
    ).toEqual([
      ['in', 'in', ['A', 'B', 'D'], 'BT'],
      ['out', 'out', ['in', 'C'], undefined],
    ]);
  });

  it('take the direction of the diagram only when the configuration says so', () => {
    const config = { flowchart: { inheritDir: true } };
    expect(groupsOf('subgraph a\nA\nend', { config })).toEqual([['a', 'a', ['A'], 'TB']]);
  });
});

describe('clicks', () => {
  it.each([
    ['click A "https://vesk.app" "도움말" _blank', 'https://vesk.app/', '_blank', '도움말'],
    ['click A href "mailto:a@b.c" _self', 'mailto:a@b.c', '_self', undefined],
    ['click A "java#115;cript:alert(1)"', 'about:blank', undefined, undefined],
    ['click A call run(1, 2) "도움말"', undefined, undefined, '도움말'],
    ['click A run', undefined, undefined, undefined],
  ])('%s', (statement, link, linkTarget, tooltip) => {
    const { nodes, tooltips } = parseBody(`A\n${statement}`);
    const vertex = nodes.get('A');
    expect([vertex?.link, vertex?.linkTarget, tooltips.get('A')]).toEqual([
      link,
      linkTarget,
      tooltip,
    ]);
    expect(vertex?.classes).toEqual(['clickable']);
  });
});

describe('failures', () => {
  const statement =
    "'SEMI', 'NEWLINE', 'SPACE', 'EOF', 'subgraph', 'acc_title', 'acc_descr', " +
    "'acc_descr_multiline_value', 'STYLE', 'LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'NODE_STRING'";
  const nodeText = "'UNICODE_TEXT', 'TEXT', 'TAGSTART', 'TAGEND', 'STR', 'MD_STR'";
  const moreText = "'UNICODE_TEXT', 'TEXT', 'TAGSTART'";

  // The bar shows the place that the error names.
  it.each([
    ['¦graphs', "'GRAPH', 'SPACE', 'NEWLINE'", 'NODE_STRING'],
    ['graph"¦a"', "'DIR', 'NODIR'", 'STR'],
    ['graph LR ¦A', "'NEWLINE', 'SPACE'", 'NODE_STRING'],
    ['graph LR¦-', "'SEMI', 'NEWLINE', 'SPACE'", 'NODE_STRING'],
    ['graph\n¦end', statement, 'end'],
    ['graph\n¦A[a@b]', statement, 'LINK_ID'],
    ['graph\nsubgraph A\nB¦', "'end'", '$end'],
    ['graph\nsubgraph¦-A', "'SPACE', 'SEMI', 'NEWLINE', 'EOF'", 'NODE_STRING'],
    ['graph\nsubgraph ¦[a]', "'NODE_STRING', 'STR', 'MD_STR'", 'SQS'],
    ['graph\nsubgraph a[b]¦ c', "'SEMI', 'NEWLINE', 'EOF', 'SQS'", 'SPACE'],
    ['graph\nA ¦B', "'SEMI', 'NEWLINE', 'EOF'", 'NODE_STRING'],
    ['graph\nA &¦B', "'SPACE'", 'NODE_STRING'],
    ['graph\nA@{shape: doc}  \n\nA@{shape: doc} ¦B', "'AMP'", 'NODE_STRING'],
    ['graph\nA[¦]', nodeText, 'SQE'],
    ['graph\nA[a¦(b)]', `'SQE', ${moreText}`, 'PS'],
    ['graph\nA((a)¦ b', "'PE'", 'TEXT'],
    ['graph\nA{{a}¦ b', "'DIAMOND_STOP'", 'TEXT'],
    ['graph\nA[/a¦(b)/]', `'INVTRAPEND', 'TRAPEND', ${moreText}`, 'PS'],
    ['graph\nA[|¦:b|c]', "'NODE_STRING'", 'COLON'],
    ['graph\nA[|a¦|b]', "'COLON'", 'PIPE'],
    ['graph\nA:::¦-->B', "'NODE_STRING'", 'LINK'],
    ['graph\nA e1@¦B', "'LINK', 'START_LINK'", 'NODE_STRING'],
    ['graph\nA-->|a¦]', `'PIPE', ${moreText}`, 'SQE'],
    ['graph\nA-- ¦-->B', "'EDGE_TEXT', 'STR', 'MD_STR'", 'LINK'],
    ['graph\nA--"a" "¦b"-->B', "'LINK', 'EDGE_TEXT'", 'STR'],
    ['graph\nstyle¦-A', "'SPACE'", 'NODE_STRING'],
    ['graph\nstyle A fill:a,¦(', "'NODE_STRING', 'NUM', 'COLON', 'BRKT'", 'PS'],
    ['graph\nlinkStyle ¦a', "'NUM', 'DEFAULT'", 'NODE_STRING'],
    ['graph\nlinkStyle 0,¦ 1 stroke:red', "'NUM'", 'SPACE'],
    ['graph\nclick A href ¦x', "'STR'", 'NODE_STRING'],
    ['graph\nclick A "a" ¦x', "'STR', 'LINK_TARGET'", 'NODE_STRING'],
    ['graph\nclick A "a" "b" ¦x', "'LINK_TARGET'", 'NODE_STRING'],
  ])('%j', (marked, expected, found) => {
    const [before = ''] = marked.split('¦');
    const { message, line, column } = failureOf(marked.replace('¦', ''));
    expect(message.split('\n').at(-1)).toBe(`Expecting ${expected}, got '${found}'`);
    expect([line, column]).toEqual([
      before.split('\n').length,
      before.length - before.lastIndexOf('\n'),
    ]);
  });

  it.each([
    ['graph¦ A --> B'],
    ['graph\nA -- a ¦-- b --> B'],
    ['graph\nA ¦= B'],
    ['graph\nA(-a¦] b'],
    ['graph\nA@{ shape: ¦^ }'],
  ])('%j can’t be read at all', (marked) => {
    const [before = ''] = marked.split('¦');
    const { message, line, column } = failureOf(marked.replace('¦', ''));
    expect(message).toMatch(`Lexical error on line ${line}. Unrecognized text.`);
    expect(column).toBe(before.length - before.lastIndexOf('\n'));
  });

  it.each([
    ['A@{ shape: Circle }', 'semantic', 'No such shape: Circle. Shape names should be lowercase.'],
    ['A@{ shape: blob }', 'semantic', 'No such shape: blob.'],
    ['A@{ shape: [ }', 'syntax', /^Metadata of "A" is not valid YAML\. YAML: /],
    ['linkStyle 0 a:b', 'semantic', /^The index 0 for linkStyle is out of bounds\..* 0 and -1\./],
    ['A & B --> C & D', 'limit', 'Edge limit exceeded. The limit is 3.'],
    [
      `classDef ${'a,'.repeat(9000)}a ${'b:c,'.repeat(7000)}b:c`,
      'limit',
      'Flowchart applies too many style declarations.',
    ],
  ])('%.40s has no meaning', (body, code, message) => {
    const failure = failureOf(`graph\n${body}`, { maxEdges: 3 });
    expect(failure).toMatchObject({ code, type: 'flowchart' });
    expect(failure.message).toMatch(message);
  });
});
