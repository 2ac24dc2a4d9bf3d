import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { parseEventModel } from './parser';
import { buildEventModel, dedentData } from './story';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(`eventmodeling\n${source}`, { measurer: fallbackMeasurer, ...options });

function parse(source: string) {
  const text = `eventmodeling ${source}\n`;
  return buildEventModel(parseEventModel(text), text, '앞머리');
}

describe('frames', () => {
  it('lie in a lane for each namespace, behind the lane without one', () => {
    const { lanes, boxes } = parse(
      'title 가게\ntf 01 ui 가게.장바구니\ntf 02 cmd 창고.담기 tf 03 command 담기\nrf 04 evt a.b.c\ntf 05 pcr 가게.알림',
    );
    expect(lanes).toEqual([
      { index: 1, label: 'UI/A: 가게' },
      { index: 100, label: 'Command/Read Model' },
      { index: 101, label: 'C/RM: 창고' },
      { index: 200, label: 'Events' },
    ]);
    expect(boxes.map(({ name }) => name)).toEqual(['장바구니', '담기', '담기', 'a.b.c', '알림']);
  });

  it.each([
    ['tf 01 ui a tf 02 cmd b tf 03 cmd c', ['01-02', '01-03']],
    ['tf 01 ui a rf 02 cmd b tf 03 ui c', ['02-03']],
    ['tf 01 ui a tf 02 ui b', []],
    ['tf 01 ui a tf 02 evt b ->> 09 ->> 02 ->> 01', ['01-02', '02-02']],
  ])('%s: %j', (source, expected) => {
    const { relations } = parse(source);
    expect(relations.map(({ source: from, target }) => `${from.id}-${target.id}`)).toEqual(
      expected,
    );
  });

  it('show the data that stands beside them or in a block', () => {
    const { boxes, notes, specifications } = parse(
      'tf 01 cmd a `json` {b: {c: 1}} tf 02 evt d "x" // e\ntf 03 evt f [[g]] "y"\ndata g {\n\n    h\n      i\n\n}\n' +
        'data g {\n  j\n}\nnote 02 `md` {\n  k\n}\n/* l\n*/ gwt 03 given evt m ui n then cmd o',
    );
    expect(boxes.map(({ data }) => data)).toEqual(['b: {c: 1}', 'x', 'h\n  i']);
    expect(notes).toEqual([{ frame: '02', text: 'k' }]);
    expect(specifications).toEqual([{ frame: '03', given: ['m', 'n'], when: [], outcome: ['o'] }]);
    expect(['"a {b} c"', '}{', "''", '"x }"'].map(dedentData)).toEqual(['b', '', '', 'x }']);
  });
});

it.each([
  ['tf 01 ui a\n\ntf 01 ui b', 'Duplicate event modeling frame ID "01" on line 4'],
  ['tf 1234 ui a', 'Expecting an entity type but found `4`.'],
  ['tf a', "Expecting token of type 'EM_FID' but found `a`."],
  ['tf 1 ui event', "Expecting token of type 'EM_ID' but found `event`."],
  ['tf 1 ui a `b` "c"', 'Expecting a data type but found `b`.'],
  ['data a "b"', 'Expecting token of type \'EM_DATA_BLOCK\' but found `"b"`.'],
  ['gwt 1 given then', 'Expecting an entity type but found `then`.'],
  ['events', 'Expecting a frame, an entity, a data block, a note, or a specification but found'],
  ['data a {\nb', 'Lexical error on line 2. Unrecognized text.\ndata a {\n-------^'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});

describe('the drawing', () => {
  const pathOf = (svg: string, id: string) =>
    new RegExp(`data-id="${id}"><path d="([^"]*)"`).exec(svg)?.[1];

  it('begins each box under the one before, and leads a line straight down', () => {
    const { svg } = draw('tf 1 ui a\ntf 2 cmd b\ntf 3 evt c');
    const lefts = Array.from(svg.matchAll(/dravik-card[^>]*><rect x="([\d.]+)"/g), ([, x]) =>
      Number(x),
    );
    expect(lefts.map((left) => left - (lefts[0] ?? 0))).toEqual([0, 48, 96]);
    expect(pathOf(svg, '1-2')).toMatch(/^M([\d.]+),[\d.]+L\1,[\d.]+$/);
  });

  it('leads a line around the boxes that stand in its way', () => {
    const { svg } = draw('tf 1 evt a\ntf 2 evt b\ntf 3 evt c ->> 1');
    // Up, over the second box and down again.
    expect(pathOf(svg, '1-3')).toMatch(/^M[\d.,]+L[\d.,]+Q.*L.*Q.*L[\d.,]+$/);
    expect(draw('tf 1 evt a\ntf 2 evt b ->> 2').svg).not.toContain('dravik-edge');
  });

  it('stacks the frames in a narrow place, long lines beside them', () => {
    const frames = [1, 2, 3, 4, 5, 6, 7].map((id) => `tf ${id} evt name${id}`);
    const trackOf = (svg: string, id: string) => /Q([\d.]+),/.exec(pathOf(svg, id) ?? '')?.[1];
    const linked = (...lines: readonly [id: number, from: number][]) => {
      const source = frames.map((frame, index) => {
        const from = lines.find(([id]) => id === index + 1)?.[1];
        return from === undefined ? frame : `${frame} ->> ${from}`;
      });
      const { svg, width } = draw(source.join('\n'), { maxWidth: 300 });
      expect(width).toBe(300);
      return lines.map(([id, from]) => trackOf(svg, `${from}-${id}`));
    };
    const [first, second] = linked([4, 1], [7, 5]);
    expect(first).toBe(second);
    const [outer, inner] = linked([4, 1], [6, 2]);
    expect(Number(inner) - Number(outer)).toBe(8);
  });
});
