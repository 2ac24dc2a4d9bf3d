import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import { layoutFishbone } from './fishbone';
import { parseIshikawa } from './parser';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

function fishboneOf(body: string) {
  const [root] = parseIshikawa(`ishikawa\n${body}\n`, undefined).nodes;
  if (!root) throw new Error('There is no effect.');
  return layoutFishbone(root, rememberLabels(fallbackMeasurer), { full: 16, cause: 14 });
}

it('reads lines by their indentation; the first is the effect', () => {
  const { nodes } = parseIshikawa(
    'Ishikawa-BETA 효과\n\n    a\n      b\n        c\n  d\n    e\n',
    'T',
  );
  const tree = nodes.map(({ text, parent }) => `${parent?.text ?? ''}>${text}`);
  expect(tree.join(' ')).toBe('>효과 효과>a a>b b>c 효과>d 효과>e');
});

it('sets categories by twos along the spine, the first above it', () => {
  const { categories, spineStart } = fishboneOf('효과\n a\n b\n c\n  원인 하나');
  const [a, b, c] = categories;
  expect(categories.map(({ isAbove }) => isAbove)).toEqual([true, false, true]);
  expect([a?.x, b?.x]).toEqual([-34, -34]);
  expect(c?.x).toBeLessThan(-34 - 26);
  expect(spineStart).toBe((c?.x ?? 0) - 28);
  // Without causes a bone still rises above the head.
  expect(a?.rise).toBe(24 + 14);
});

it.each([
  ['above', '효과\n A\n  원인\n   가\n   나', ['나 -44', '가 -22']],
  ['below', '효과\n B\n A\n  원인\n   가\n   나', ['가 -44', '나 -22']],
])('hangs causes on a line %s the spine, the first one highest', (_side, body, places) => {
  const { causes = [] } = fishboneOf(body).categories.at(-1) ?? {};
  const [line] = causes.filter(({ node }) => node.depth === 2);
  expect(line?.textEnd).toBe(-71);
  const hanging = causes.filter(({ node }) => node.depth === 3);
  expect(hanging.map(({ node, start }) => `${node.text} ${start}`)).toEqual(places);
});

it('becomes an indented list in a narrow place', () => {
  const source = 'ishikawa\n효과\n 첫째\n  아주 긴 원인이 있으면 여러 줄로 쓴다\n 둘째\n 셋째';
  expect(draw(source).svg).toContain('dravik-ishikawa-spine');
  const list = draw(source, { maxWidth: 200 });
  expect(list.width).toBeLessThanOrEqual(200);
  const kinds = Array.from(list.svg.matchAll(/dravik-ishikawa-(\w+)"/g), ([, kind]) => kind);
  expect(kinds.join(' ')).toBe('head category cause category category');
});

it('draws the title alone when nothing else is there', () => {
  const { svg } = draw('---\ntitle: T\n---\nishikawa\n%% later\n%% more');
  expect(svg).toMatch(/>T<.*<\/text><\/svg>$/);
});

it.each([
  ['ishikawa', "Expecting 'SPACELINE', 'SPACELIST', 'TEXT', got 'EOF'"],
  ['ishikawa\na\nishikawa', "Expecting 'SPACELINE', 'SPACELIST', 'TEXT', got 'ISHIKAWA'"],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
