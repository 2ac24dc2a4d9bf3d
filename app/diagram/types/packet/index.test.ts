import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** Every piece with its left, top and width. */
const piecesIn = (svg: string) =>
  Array.from(
    svg.matchAll(/data-id="([^"]*)"><rect x="([^"]*)" y="([^"]*)" width="([^"]*)"/g),
    ([, id, ...place]) => [id, ...place.map(Number)],
  );
const texts = (svg: string) => Array.from(svg.matchAll(/<text[^>]*>([^<]+)/g), ([, text]) => text);

it('cuts fields at the ends of rows and numbers their bits', () => {
  const { svg, width, height } = draw('packet\n0-15: "가"\n+1: "나"\n17-39: "다"');
  expect(piecesIn(svg)).toEqual([
    ['0-15', 8, 22, 507],
    ['16-16', 520, 22, 27],
    ['17-31', 552, 22, 475],
    ['32-39', 8, 73, 251],
  ]);
  expect([width, height]).toEqual([1035, 113]);
  expect(texts(svg)).toEqual(['가', '나', '다', '다', '0', '15', '16', '17', '31', '32', '39']);
});

it('counts from the right when the order is descending', () => {
  const { svg } = draw(
    '---\nconfig: {packet: {bitOrder: descending, bitsPerRow: 8, paddingX: 0}}\n---\npacket\n0-2: "a"\n3-7: "b"',
  );
  expect(piecesIn(svg)).toEqual([
    ['0-2', 168, 22, 96],
    ['3-7', 8, 22, 160],
  ]);
  expect(texts(svg)).toEqual(['a', 'b', '2', '0', '7', '3']);
});

it('shrinks a label before it cuts it, and leaves it out where nothing fits', () => {
  const label = (bits: number, bitWidth = 32) =>
    /<rect[^>]*>(?:<text([^>]*)>([^<]*))?/
      .exec(
        draw(
          `---\nconfig: {packet: {bitWidth: ${bitWidth}, showBits: false}}\n---\npacket\n+${bits}: "Acknowledgment"`,
        ).svg,
      )
      ?.slice(1);
  expect(label(8)).toEqual([expect.not.stringContaining('font-size'), 'Acknowledgment']);
  expect(label(3)).toEqual([expect.stringContaining('font-size'), 'Acknowledgment']);
  expect(label(1)).toEqual([expect.stringContaining('font-size="8"'), expect.stringMatching(/…$/)]);
  expect(label(1, 8)).toEqual([undefined, undefined]);
});

it('takes shorter rows in a narrow place, where cut fields are whole again first', () => {
  const source = 'packet\n0-7: "a"\n8-39: "b"\n40-63: "c"';
  const ids = (options: RenderOptions) => piecesIn(draw(source, options).svg).map(([id]) => id);
  expect(ids({ maxWidth: 318 })).toEqual(['0-7', '8-15', '16-31', '32-39', '40-47', '48-63']);
  const wide = ['0-7', '8-31', '32-39', '40-63'];
  expect(ids({ maxWidth: 700 })).toEqual(wide);
  expect(ids({ maxWidth: 318, autoDirection: false })).toEqual(wide);
  const flags = 'packet\n0-1: "checksum"\n2: "Acknowledgment"\n3-31: "c"';
  const flagTexts = texts(draw(flags, { maxWidth: 290 }).svg);
  expect(flagTexts).toContain('checksum');
  expect(flagTexts).not.toContain('Acknowledgment');
});

it('ends after 10,000 rows', () => {
  const source = '---\nconfig: {packet: {bitsPerRow: 1, showBits: false}}\n---\npacket\n';
  expect(piecesIn(draw(`${source}0-99999999: "a"\n+1: "b"`).svg)).toHaveLength(10_000);
});

it.each([
  ['packets', 'Lexical error on line 1. Unrecognized text.'],
  ['packet\n"a"', 'Expecting a field, a title, or a line break but found `"a"`.'],
  ['packet\n0-3 "a"', 'Expecting token of type \':\' but found `"a"`.'],
  ['packet\n0: "a" 1: "b"', 'Expecting a line break or the end of input but found `1`.'],
  ['packet\n5-3: "a"', 'Packet block 5 - 3 is invalid. End must be greater than start.'],
  [
    'packet\n0-15: "a"\n20: "b"',
    'Packet block 20 - 20 is not contiguous. It should start from 16.',
  ],
  ['packet\n+0: "a"', 'Packet block 0 is invalid. Cannot have a zero bit field.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
