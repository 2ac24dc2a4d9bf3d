import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { RequirementModel } from './model';
import { parseRequirementDiagram } from './parser';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(`requirementDiagram\n${source}`, { measurer: fallbackMeasurer, ...options });

function parse(source: string): RequirementModel {
  const model = new RequirementModel();
  parseRequirementDiagram(`requirementDiagram\n${source}\n`, model);
  return model;
}

const boxes = (...names: readonly string[]) =>
  names.map((name) => `requirement ${name} {\n}\n`).join('');

describe('statements', () => {
  it('make boxes of which the first definition and the first value of a field count', () => {
    const { requirements, elements } = parse(
      'functionalRequirement "빠르다" {\nid: 1.2 (a)\nrisk: HIGH\nrisk: low\nverifyMethod: Test\n\n}\n' +
        'requirement "빠르다" {\ntext: slow\n}\nelement 2nd one {\ndocRef: "a-b.md"\n}',
    );
    expect([...requirements.values()]).toMatchObject([
      {
        name: '빠르다',
        kind: 'Functional Requirement',
        fields: [
          ['ID', '1.2 (a)'],
          ['Text', ''],
          ['Risk', 'High'],
          ['Verification', 'Test'],
        ],
      },
    ]);
    expect([...elements.values()]).toMatchObject([
      {
        name: '2nd one',
        kind: 'Element',
        fields: [
          ['Type', ''],
          ['Doc Ref', 'a-b.md'],
        ],
      },
    ]);
  });

  it('relate boxes in both directions', () => {
    const { relations } = parse('a - contains -> b\na <- Traces - "나"');
    expect(relations).toEqual([
      { kind: 'contains', start: 'a', end: 'b' },
      { kind: 'traces', start: '나', end: 'a' },
    ]);
  });

  it('style boxes by classes, whether these are defined before or after', () => {
    const { requirements } = parse(
      'classDef default opacity:1\nclassDef hot fill:#fdd\nrequirement a:::hot {\n}\nrequirement b {\n}\nb:::cold\n' +
        'classDef cold fill:#ddf,stroke-dasharray:5 5\nstyle b,none,a stroke:#333',
    );
    expect([...requirements.values()].map(({ styles }) => styles)).toEqual([
      ['opacity:1', 'fill:#fdd'],
      ['opacity:1', 'fill:#ddf', 'stroke-dasharray:55', 'stroke:#333'],
    ]);
  });

  it('are a direction wherever one is named', () => {
    expect(parse('requirement in the direction LR {').direction).toBe('LR');
  });

  const start =
    "Expecting 'NEWLINE', 'EOF', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'direction_tb', " +
    "'direction_bt', 'direction_rl', 'direction_lr', 'REQUIREMENT', 'FUNCTIONAL_REQUIREMENT', " +
    "'INTERFACE_REQUIREMENT', 'PERFORMANCE_REQUIREMENT', 'PHYSICAL_REQUIREMENT', 'DESIGN_CONSTRAINT', 'ELEMENT', " +
    "'CLASSDEF', 'CLASS', 'STYLE', 'unqString', 'qString', got ";
  it.each([
    ['title 제목', `${start}'title'`],
    ['requirement test one {\n}', "Expecting 'qString', 'unqString', got 'VERIFY_TEST'"],
    ['requirement a\n', "Expecting 'STRUCT_START', 'STYLE_SEPARATOR', got 'NEWLINE'"],
    ['requirement a {\nid: a-b\n}', "Expecting 'NEWLINE', got 'LINE'"],
    [
      'requirement a {\nrisk: none\n}',
      "Expecting 'LOW_RISK', 'MED_RISK', 'HIGH_RISK', got 'unqString'",
    ],
    ['element a {\nid: 1\n}', "Expecting 'TYPE', 'DOCREF', 'NEWLINE', 'STRUCT_STOP', got 'ID'"],
    ['a b', "Expecting 'STYLE_SEPARATOR', 'END_ARROW_L', 'LINE', got 'NEWLINE'"],
    [
      'a - likes -> b',
      "Expecting 'CONTAINS', 'COPIES', 'DERIVES', 'SATISFIES', 'VERIFIES', 'REFINES', 'TRACES', got",
    ],
    ['requirement 주문 {\n}', 'Lexical error on line 2. Unrecognized text.'],
  ])('%j fails', (source, message) => {
    expect(() => draw(source)).toThrow(message);
  });
});

describe('a drawing', () => {
  it('has the crossed circle at the whole, an open arrow at what is meant, and nothing for unknown names', () => {
    const { svg } = draw(`${boxes('a', 'b')}a - contains -> b\nb - traces -> a\na - refines -> c`);
    const places = Array.from(svg.matchAll(/translate\([^,]*,([^)]*)\)/g), ([, y]) => Number(y));
    const [a = 0, b = 0] = places;
    expect(a).toBeLessThan(b);
    const circle = Number(/<circle [^>]*cy="([^"]*)"/.exec(svg)?.[1]);
    const half = Number(/<rect [^>]*height="([^"]*)" fill="var\(--_s\)"/.exec(svg)?.[1]) / 2;
    expect(circle).toBe(a + half + 6);
    expect(svg.match(/dravik-relationship-/g)).toHaveLength(2);
  });

  it('puts values below their keys where the place is narrow', () => {
    const source = 'requirement a {\ntext: what has to be done by everybody here every day\n}';
    const xOf = (svg: string, kind: string) =>
      new RegExp(`class="dravik-${kind}"[^>]* x="([^"]*)"`).exec(svg)?.[1];
    const wide = draw(source).svg;
    expect(xOf(wide, 'value')).not.toBe(xOf(wide, 'field'));
    const narrow = draw(source, { maxWidth: 150 }).svg;
    expect(xOf(narrow, 'value')).toBe(xOf(narrow, 'field'));
  });
});
