import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (lines: readonly string[], options?: RenderOptions) =>
  engine.render(['C4Context', ...lines].join('\n'), { measurer: fallbackMeasurer, ...options });

/** Its middle and size. */
interface Box {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

const numbers = (texts: readonly string[] = []) => texts.map(Number);
const size = 'width="(.*?)" height="(.*?)"';

function shapeBox(svg: string, id: string): Box {
  const pattern = `data-id="${id}" transform="translate\\((.*?),(.*?)\\)">(?:<a [^>]*>)?<rect x=".*?" y=".*?" ${size}`;
  const [x = NaN, y = NaN, w = 0, h = 0] = numbers(new RegExp(pattern).exec(svg)?.slice(1));
  return { x, y, w, h };
}

function boxAfter(svg: string, text: string): Box {
  const part = svg.slice(svg.indexOf(text));
  const found = new RegExp(`<rect x="(.*?)" y="(.*?)" ${size}`).exec(part)?.slice(1);
  const [left = NaN, top = NaN, w = 0, h = 0] = numbers(found);
  return { x: left + w / 2, y: top + h / 2, w, h };
}

const labelBox = (svg: string, id: string) => boxAfter(svg, `dravik-edge-label" data-id="${id}"`);
const pathOf = (svg: string, id: string) =>
  new RegExp(`dravik-edge" data-id="${id}".*? d="(.*?)"`).exec(svg)?.[1] ?? '';
const pointsOf = (svg: string, id: string) =>
  Array.from(pathOf(svg, id).matchAll(/(-?[\d.]+),(-?[\d.]+)/g), ([, x, y]) => ({
    x: Number(x),
    y: Number(y),
  }));

const overlap = (one: Box, other: Box) =>
  Math.abs(one.x - other.x) < (one.w + other.w) / 2 &&
  Math.abs(one.y - other.y) < (one.h + other.h) / 2;

const row = ['a', 'b', 'c'].map((id) => `System(${id}, "시스템 ${id}")`);

describe('relations', () => {
  it('go around a shape in their way, and their labels stay clear of it', () => {
    const { svg } = draw([...row, 'Rel(a, c, "건너뛴다")', 'Rel(c, a, "돌아온다")']);
    const middle = shapeBox(svg, 'b');
    const there = pointsOf(svg, 'a-c').map(({ y }) => y);
    const back = pointsOf(svg, 'c-a').map(({ y }) => y);
    expect(Math.min(...there)).toBe(middle.y - middle.h / 2 - 20);
    expect(Math.max(...back)).toBe(middle.y + middle.h / 2 + 20);
    for (const id of ['a-c', 'c-a']) {
      expect(overlap(labelBox(svg, id), middle)).toBe(false);
    }
  });

  it('run beside those of the other direction', () => {
    const { svg } = draw([...row, 'Rel(a, b, "묻는다")', 'Rel(b, a, "답한다")']);
    const [there, back] = ['a-b', 'b-a'].map((id) => pointsOf(svg, id)[0]?.y ?? NaN);
    expect(Math.abs((there ?? 0) - (back ?? 0))).toBe(14);
    expect(overlap(labelBox(svg, 'a-b'), labelBox(svg, 'b-a'))).toBe(false);
  });

  it('have their heads where they point', () => {
    const heads = (word: string) =>
      draw([...row, `${word}(a, b, "x")`]).svg.split('dravik-marker"').length - 1;
    expect([heads('Rel'), heads('Rel_Back'), heads('BiRel')]).toEqual([1, 1, 2]);
  });

  it('pass no shape in a crowd', () => {
    const ids = Array.from({ length: 12 }, (_, index) => `s${index}`);
    const lines = ids.map((id) => `System(${id}, "${id}")`);
    const pairs = ids.flatMap((from, index) => {
      const to = ids[(index * 5 + 7) % ids.length] ?? from;
      return from === to ? [] : [[from, to] as const];
    });
    const { svg } = draw([...lines, ...pairs.map(([from, to]) => `Rel(${from}, ${to}, "")`)]);
    for (const [from, to] of pairs) {
      const points = pointsOf(svg, `${from}-${to}`);
      const others = ids.filter((id) => id !== from && id !== to).map((id) => shapeBox(svg, id));
      for (const [index, end] of points.entries()) {
        const start = points[index - 1] ?? end;
        const steps = Array.from({ length: 21 }, (_, step) => step / 20);
        const onShape = steps.some((share) => {
          const x = start.x + (end.x - start.x) * share;
          const y = start.y + (end.y - start.y) * share;
          return others.some((box) => overlap(box, { x, y, w: 0, h: 0 }));
        });
        expect(onShape, `${from}-${to}`).toBe(false);
      }
    }
  });

  it('count in dynamic diagrams', () => {
    const { svg } = engine.render(
      ['C4Dynamic', ...row, 'Rel(a, b, "묻는다")', 'Rel(b, c, "적는다")'].join('\n'),
    );
    expect(svg).toContain('>1: 묻는다<');
    expect(svg).toContain('>2: 적는다<');
  });

  it('take no more than a colour from the author', () => {
    const { svg } = draw([
      ...row,
      'Rel(a, b, "x")',
      'UpdateRelStyle(a, b, "red", "url(https://a.example)")',
    ]);
    expect(svg).not.toContain('url(');
  });

  it('need something at both ends', () => {
    expect(() => draw([...row, 'Rel(a, d, "x")'])).toThrow(
      'C4 rel "a" -> "d" references an unknown shape or boundary',
    );
  });
});

describe('boundaries', () => {
  const lines = [
    'Enterprise_Boundary(밖, "회사") {',
    '  System(a, "하나")',
    '  System_Boundary(안, "가게") {',
    '    System_Ext(b, "둘", $link="https://a.example/")',
    '  }',
    '}',
  ];

  it('hold what lies in them', () => {
    const { svg, links } = draw(lines);
    const [outer, inner] = [boxAfter(svg, 'data-id="밖"'), boxAfter(svg, 'data-id="안"')];
    expect(inner.x - inner.w / 2).toBe(outer.x - outer.w / 2 + 28);
    expect(inner.y + inner.h / 2).toBe(outer.y + outer.h / 2 - 28);
    const [a, b] = [shapeBox(svg, 'a'), shapeBox(svg, 'b')];
    expect([overlap(inner, b), overlap(inner, a)]).toEqual([true, false]);
    expect(inner.y - inner.h / 2).toBe(a.y + a.h / 2 + 48);
    expect(links).toEqual([{ id: 'b', href: 'https://a.example/', internal: false }]);
  });

  it('stand as many in a row as the author wants, and as fit', () => {
    const rowsOf = (more: readonly string[], options?: RenderOptions) => {
      const { svg } = draw([...row, ...more], options);
      return new Set(['a', 'b', 'c'].map((id) => shapeBox(svg, id).y)).size;
    };
    expect(rowsOf([])).toBe(1);
    expect(rowsOf(['UpdateLayoutConfig("2")'])).toBe(2);
    expect(rowsOf([], { maxWidth: 300 })).toBe(2);
    expect(rowsOf([], { maxWidth: 200 })).toBe(3);
  });
});
