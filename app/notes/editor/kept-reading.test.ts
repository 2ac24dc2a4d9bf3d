import { ensureSyntaxTree } from '@codemirror/language';
import { EditorState, type Text } from '@codemirror/state';
import type { Tree } from '@lezer/common';
import { expect, it } from 'vitest';

import { scrollMarkdown } from './markdown';

const written = [
  '글이 있다',
  '   이어서',
  '# 제목',
  '- 항목',
  '  - [/] 안쪽 #집',
  '1. 하나',
  '\t\t- [ ] 깊이',
  '> 인용',
  '> - 목록',
  '```',
  '~~~',
  '---',
  '    네 칸',
  '<!-- 말',
  '-->',
  '<div>',
  '[a]: http://x "열린',
  '**굵은',
  '말**',
  '[[노트]]',
];

function draw(seed: number): (below: number) => number {
  let value = seed;
  return (below) => {
    value = (value * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return Math.floor((value / 2 ** 32) * below);
  };
}

function nodes(tree: Tree): string[] {
  const found: string[] = [];
  tree.iterate({ enter: ({ name, from, to }) => void found.push(`${name} ${from} ${to}`) });
  return found;
}

const freshTree = (text: Text): Tree => scrollMarkdown.parser.parse(text.toString());

it('reads a scroll without blank lines after each change as it would read it anew', () => {
  for (let seed = 1; seed <= 150; seed++) {
    const next = draw(seed);
    const anyLine = () => written[next(written.length)] ?? '';
    const doc = Array.from({ length: 150 }, anyLine).join('\n');
    let state = EditorState.create({ doc, extensions: scrollMarkdown });
    ensureSyntaxTree(state, doc.length, 1e6);
    for (let step = 0; step < 5; step++) {
      const line = state.doc.line(1 + next(state.doc.lines));
      const changes = [
        { from: line.to, insert: `\n${anyLine()}` },
        { from: line.from, to: line.to, insert: anyLine() },
        { from: line.from, to: Math.min(line.to + 1, state.doc.length) },
        { from: line.from + next(line.length + 1), insert: '- >#`'[next(5)] ?? '' },
      ][next(4)];
      state = state.update({ changes }).state;
      const tree = ensureSyntaxTree(state, state.doc.length, 1e6);
      expect(tree && nodes(tree), `seed ${seed}, step ${step}`).toEqual(
        nodes(freshTree(state.doc)),
      );
    }
  }
});
