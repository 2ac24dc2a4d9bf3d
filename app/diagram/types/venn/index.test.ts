import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string) => engine.render(source, { measurer: fallbackMeasurer }).svg;

/** What stands in each region, by its sets. */
const regionsIn = (svg: string) =>
  Object.fromEntries(
    Array.from(
      svg.matchAll(/dravik-venn-region" data-id="([^"]*)">(.*?)<\/g>/g),
      ([, sets = '', content = '']) => [
        sets,
        Array.from(content.matchAll(/>([^<>]+)</g), ([, text]) => text).join(', '),
      ],
    ),
  );

it('puts labels and texts into their regions', () => {
  const svg = draw(
    'venn-beta\ntitle "내 할 일"; more\nset b["비"]: 12\n  text note1\n\n  Text 7\nset "a 1"\ntext b note2["둘"]\n' +
      '  text b note3\nunion b, "a 1" [둘 다]\n  text "같이"\ntext b, c lost',
  );
  expect(regionsIn(svg)).toEqual({
    b: '비, note1, 7, 둘, note3',
    'a 1': 'a 1',
    'a 1|b': '둘 다, 같이',
  });
  expect(svg).toMatch(/dravik-title"[^>]*><tspan[^>]*>내 할 일</);
});

it('paints sets and overlaps as their styles say', () => {
  const svg = draw(
    'venn-beta\nset a\nset b\nunion a, b["둘"]\nstyle b, a fill: #000, stroke-width: 2px\n' +
      'style a fill: rgb(1, 2, 3)\nstyle a stroke: "#fff"',
  );
  expect(svg).toMatch(/data-id="a" [^>]*style="fill:rgb\(1, 2, 3\);stroke:#fff;"/);
  expect(svg).toMatch(
    /dravik-venn-overlap" data-id="a\|b" [^>]*style="fill:#000;stroke-width:2px;"/,
  );
  expect(svg).toMatch(/fill="var\(--dravik-fg-on-dark,#fff\)"[^>]*>둘</);
  expect(draw('venn-beta\nset a\nset b\nstyle a, b fill: red')).not.toContain('venn-overlap');
});

it('sets the labels of a set inside another one and of their union apart', () => {
  const svg = draw('venn-beta\nset a: 50\nset b: 9\nunion a, b["둘"]: 9');
  const heightOf = (text: string) => Number(new RegExp(`y="([^"]*)"[^>]*>${text}<`).exec(svg)?.[1]);
  expect(Math.abs(heightOf('b') - heightOf('둘'))).toBeGreaterThan(14);
});

const statements = "'EOF', 'NEWLINE', 'TITLE', 'SET', 'UNION', 'TEXT', 'INDENT_TEXT', 'STYLE'";

it.each([
  ['venn-beta-2', "Expecting 'VENN', got 'IDENTIFIER'"],
  ['venn-beta\nset-a', `Expecting ${statements}, got 'IDENTIFIER'`],
  ['venn-beta\nset 1', "Expecting 'IDENTIFIER', 'STRING', got 'NUMERIC'"],
  ['venn-beta\nset a: b', "Expecting 'NUMERIC', got 'IDENTIFIER'"],
  ['venn-beta\nset a\ntext a', "Expecting 'NUMERIC', 'IDENTIFIER', 'STRING', got 'NEWLINE'"],
  ['venn-beta\nstyle a fill', "Expecting 'COLON', got 'NEWLINE'"],
  [
    'venn-beta\nstyle a fill:',
    "Expecting 'NUMERIC', 'IDENTIFIER', 'STRING', 'HEXCOLOR', 'RGBCOLOR', 'RGBACOLOR', got 'NEWLINE'",
  ],
  ['venn-beta\nset a[]', 'Lexical error on line 2. Unrecognized text.\nset a[]\n-----^'],
  ['venn-beta\nset a["b]', 'Lexical error on line 2.'],
  ['venn-beta\nset a\nunion a', 'union requires multiple identifiers'],
  ['venn-beta\nset a\nunion a, c, b\nset b', 'unknown set identifier: c, b'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
