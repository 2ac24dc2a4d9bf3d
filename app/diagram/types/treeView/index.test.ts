import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { timeGrowth } from '../../engine/test-time-growth';
import type { ParseOptions, RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (body: string, options?: RenderOptions & ParseOptions) =>
  engine.render(`treeView-beta\n${body}`, { measurer: fallbackMeasurer, ...options }).svg;

/** Each row with its depth, its name, and what stands behind it. */
const rowsIn = (svg: string) =>
  Array.from(
    svg.matchAll(/dravik-tree-(dir|file)([^"]*)" data-id="([^"]*)">(.*?)<\/g>/g),
    ([, kind, classes, name, inside = '']) => {
      const x = Number(/class="dravik-label"[^>]* x="([\d.]+)"/.exec(inside)?.[1]);
      const icon = /data-icon="([^"]*)"/.exec(inside)?.[1] ?? '';
      const description = /dravik-tree-description[^>]*>([^<]*)/.exec(inside)?.[1] ?? '';
      return [x, kind, name, classes?.trim(), icon, description].filter(Boolean).join(' ');
    },
  );

it('reads names, folders and what stands behind them', () => {
  const body =
    'title 나무\na/\n  "b c.md" ::: highlight ## 첫 줄 \n  d e##f :::x icon(box) %% 끝\n    g\nh icon()';
  const svg = draw(body);
  expect(rowsIn(svg)).toEqual([
    'dir a',
    '42 file b c.md highlight 첫 줄',
    '42 file d e##f x mermaid-treeview:box',
    '40 file g',
    'file h',
  ]);
  expect(svg.match(/dravik-tree-highlight/g)).toHaveLength(1);
});

it.each([
  ['a/\n├── b/\n│   ├── c\n│   │\n│   └── d e ## f\n└── g', '0 a, 20 b, 40 c, 40 d e, 20 g'],
  ['├─ a\n│\u00a0 └─ b\n│\u00a0 \u00a0 └─ c', '0 a, 20 b, 40 c'],
  ['├── a\n│\t└── b', '0 a, 20 b'],
  [
    '가\n│   나\n│\n├───다\n│       라\n└───마\n        바',
    '0 가, 20 나, 20 다, 40 라, 20 마, 40 바',
  ],
])('reads the tree that programs print: %j', (body, rows) => {
  const found = rowsIn(draw(body)).map((row) =>
    row.replace(/^(\d*) ?(?:dir|file)/, (_, x) => x || '0'),
  );
  expect(found.map((row) => row.replace(/ f$/, '')).join(', ')).toBe(rows);
});

it('gives icons by name and ending', () => {
  const config = {
    treeView: {
      showIcons: true,
      defaultIconPack: 'logos',
      filenameIcons: { 'a.md': 'readme', 'b.md': 'none' },
      extensionIcons: { '.md': 'markdown', ts: 'my:ts' },
    },
  };
  const svg = draw('d/\n a.md\n b.md\n c.MD\n e.ts\n f\n g icon(file)', { config });
  const icons = Array.from(svg.matchAll(/data-icon="([^"]*)"/g), ([, icon]) => icon);
  expect(icons).toEqual([
    'mermaid-treeview:folder',
    'logos:readme',
    'logos:markdown',
    'my:ts',
    'mermaid-treeview:file',
    'mermaid-treeview:file',
  ]);
});

it('wraps names and puts descriptions below them in a narrow place', () => {
  const body = 'a\n b\n  c\n   아주 긴 이름이 있는 파일 ## 그리고 긴 설명도 있다';
  const wide = engine.render(`treeView-beta\n${body}`, { measurer: fallbackMeasurer });
  const narrow = engine.render(`treeView-beta\n${body}`, {
    measurer: fallbackMeasurer,
    maxWidth: 200,
  });
  expect(narrow.width).toBeLessThanOrEqual(200);
  expect(narrow.height).toBeGreaterThan(wide.height);
  expect(narrow.svg).toMatch(/translate\(8,8\).*있는/);
});

it.each([
  ['a\ntitle b', 'Parse error on line 3:\ntitle b\n^\nExpecting a name but found `title b`.'],
  ['a/\n├── b\n│   └──', 'Line 4: Empty node — expected a filename or directory name after the'],
  ['├── a\n  b', 'Line 3: Unexpected indentation without box-drawing characters.'],
  ['a/\n├── b\n│   └── "c', 'Lexical error on line 4. Unrecognized text.\n│   └── "c\n--------^'],
])('%j fails', (body, message) => {
  expect(() => draw(body)).toThrow(message);
});

it('stays quick with long runs of blanks', () => {
  const growth = timeGrowth(3000, (count) => draw(`a${' '.repeat(count)}b${' c'.repeat(count)}`));
  expect(growth).toBeLessThan(9);
});
