import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

it.each([
  ['info', ['Dravik v1.13.0']],
  ['info showInfo\ntitle 내  판\naccTitle: 판', ['내 판', 'Dravik v1.13.0']],
  ['---\ntitle: 위\n---\ninfo\n\ntitle', ['위', 'Dravik v1.13.0']],
])('%j names the engine', (source, texts) => {
  const { svg } = engine.render(source);
  expect(Array.from(svg.matchAll(/<t(?:ext|span)[^>]*>([^<]+)/g), ([, text]) => text)).toEqual(
    texts,
  );
});

it.each([
  ['info showInfo info', 'Expecting a title or the end of input but found `info`.'],
  ['info title a\nshowInfo', 'Expecting a title or the end of input but found `showInfo`.'],
])('%j fails', (source, message) => {
  expect(() => engine.render(source)).toThrow(message);
});
