import {
  copyLineDown,
  copyLineUp,
  history,
  indentLess,
  indentMore,
  insertNewlineAndIndent,
  undo,
} from '@codemirror/commands';
import { ensureSyntaxTree } from '@codemirror/language';
import { EditorSelection, EditorState, type StateCommand } from '@codemirror/state';
import { expect, test } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import { beforeSyllable } from '../before-syllable';
import { addLineBelow, moveLinesDown, moveLinesUp } from '../lists/line-moves';
import {
  copyCodeDown,
  copyCodeUp,
  dedentCode,
  dedentItems,
  indentCode,
  indentItems,
} from '../lists/list-indent';
import {
  continueList,
  joinAbove,
  joinBelow,
  removePrefix,
  removePrefixOn,
} from '../lists/list-keys';
import { listNumbers } from '../lists/list-numbers';
import { scrollMarkdown } from '../markdown';
import { copiedPairs } from '../marks/half-marks';
import { keptMarks } from '../marks/kept-marks';
import { keptBlocks } from './kept-blocks';
import { copiedText } from './returned-text';

// `STORM_RUNS=100000 npx vitest run blocks-storm` goes on longer, `STORM_SEED=17 STORM_RUNS=1` repeats one gesture.
const firstSeed = Number(process.env.STORM_SEED ?? 1);
const runs = Number(process.env.STORM_RUNS ?? 2000);

const blocks = [
  '가나 **다라 마바** 사',
  '- [ ] **가나**\n  - [/] 다라 ==마 **바** 사==\n    마바',
  '- 가나 [다라](u)\n\t- **다라**\n\t\t- `마바`',
  '1. *가나*\n   - 다라\n2. ~~마바~~',
  '> **가나\n> 마**\n> - 다라',
  '# 가나 **다**',
  '| **가** | 나 |\n| - | - |',
  '```js\n- **가나**\n# 다라\n```',
  '~~~\n가나\n\n  다라\n~~~',
  '- **가나**\n  ```\n  다라\n  ```',
  '> ```\n> 가나\n> ```',
  '> 1. 가나\n> 2. 다라\n>    - [ ] 마바',
  '> - 가나\n>   ```\n>   다라\n>   ```',
  '---',
  '<!-- 가나 -->',
  '<!--\n가나\n-->',
] as const;

const write = (state: EditorState, text: string, userEvent: string): EditorState =>
  state.update(state.replaceSelection(text), { userEvent }).state;

const press =
  (...commands: readonly StateCommand[]) =>
  (state: EditorState): EditorState => {
    let now = state;
    commands.some((run) => run({ state: now, dispatch: (tr) => (now = tr.state) }));
    return now;
  };

const compose = (state: EditorState): EditorState =>
  write(state.update(beforeSyllable(state) ?? {}).state, '힣', 'input.type.compose');

/** What a key takes away when none of the commands wants it. */
const remove =
  (step: -1 | 1, ...commands: readonly StateCommand[]) =>
  (state: EditorState): EditorState => {
    const after = press(...commands)(state);
    const { from, to, empty } = state.selection.main;
    if (after !== state || !empty) return after === state ? write(state, '', 'delete') : after;
    const changes = { from: Math.max(0, from + Math.min(step, 0)), to: to + Math.max(step, 0) };
    return state.update({ changes, userEvent: 'delete' }).state;
  };

const cutAndPaste = (state: EditorState): EditorState =>
  write(write(state, '', 'delete.cut'), copiedText(state), 'input.paste');

/** Moves the selected text to another place with the pointer, or puts a copy there. */
const drag =
  (userEvent: 'move.drop' | 'input.drop') =>
  (state: EditorState, place: number): EditorState => {
    const { from, to } = state.selection.main;
    if (place >= from && place <= to) return state;
    const changes = state.changes([
      userEvent === 'move.drop' ? { from, to } : [],
      { from: place, insert: copiedText(state) },
    ]);
    const selection = { anchor: changes.mapPos(place, -1), head: changes.mapPos(place, 1) };
    return state.update({ changes, selection, userEvent }).state;
  };

const gestures: readonly (readonly [string, (state: EditorState, place: number) => EditorState])[] =
  [
    ['write', (state) => write(state, '힣', 'input.type')],
    ['write a blank', (state) => write(state, ' ', 'input.type')],
    ['delete', (state) => write(state, '', 'delete.selection')],
    ['compose', compose],
    ['Backspace', remove(-1, removePrefix, joinAbove)],
    ['Delete', remove(1, removePrefixOn, joinBelow)],
    ['cut and paste', cutAndPaste],
    ['paste items', (state) => write(state, '- [ ] 힣\n- 힣', 'input.paste')],
    ['paste code', (state) => write(state, '```\n힣\n```', 'input.paste')],
    ['drag', drag('move.drop')],
    ['drag with Ctrl', drag('input.drop')],
    ['Enter', press(continueList, insertNewlineAndIndent)],
    ['Ctrl+Enter', press(addLineBelow)],
    ['up', press(moveLinesUp)],
    ['down', press(moveLinesDown)],
    ['copy up', press(copyCodeUp, copyLineUp)],
    ['copy down', press(copyCodeDown, copyLineDown)],
    ['Tab', press(indentItems, indentCode, indentMore)],
    ['Shift+Tab', press(dedentItems, dedentCode, indentLess)],
  ];

const lettersOf = (text: string): string => text.replace(/[^가-힣]/g, '');

test('whatever the user does above, no other word goes, the last ones stay text, and undoing brings all back', () => {
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    const draw = mulberry32(seed);
    const random = (below: number) => Math.floor(draw() * below);
    const pick = <Each>(list: readonly Each[]) => list[random(list.length)];
    const above = `${pick(blocks)}${pick(['\n', '\n\n'])}${pick(blocks)}`;
    const doc = `${above}\n\n글\n\n끝말`;
    const [from = 0, to = 0] = [random(above.length + 1), random(above.length + 1)].sort(
      (a, b) => a - b,
    );
    const opened = EditorState.create({
      doc,
      selection: EditorSelection.single(from, random(3) === 0 ? from : to),
      extensions: [history(), scrollMarkdown, listNumbers, keptMarks, copiedPairs, keptBlocks],
    });
    // Busy machines need longer than the kit waits.
    ensureSyntaxTree(opened, doc.length, 10_000);
    const state = opened.update({}).state;
    // Who changes a fence itself means it.
    const { main } = state.selection;
    const beside = (at: number) => doc.slice(Math.max(0, at - 1), at + 1);
    const line = state.doc.lineAt(main.from);
    const isWithinFence = /[`~]|-->/.test(line.text) && main.to <= line.to + 1;
    const [name, act] = pick(gestures) ?? ['', press()];
    const isWithinMark =
      [main.from, main.to].some((at) => /[`~][^\n]/.test(beside(at))) ||
      /<!-*$/.test(doc.slice(0, main.from));
    const isEndAlone = /^\s*-+>?\s*$/.test(doc.slice(main.from, main.to));
    if (isWithinFence || isWithinMark || isEndAlone) continue;
    const place = random(above.length + 1);
    const after = act(state, place);
    const shown = `${doc.slice(0, main.from)}‹${doc.slice(main.from, main.to)}›${doc.slice(main.to)}`;
    const what = `seed ${seed}, ${name} (${place}) in ${JSON.stringify(shown)}`;
    expect(after.doc.toString().endsWith('\n끝말'), what).toBe(true);
    const tree = ensureSyntaxTree(after, after.doc.length, 10_000);
    expect(tree?.resolveInner(after.doc.length, -1).name, what).toBe('Paragraph');
    const [left = '', selected = '', right = ''] = [
      doc.slice(0, main.from),
      doc.slice(main.from, main.to),
      doc.slice(main.to),
    ].map(lettersOf);
    const isMoved = /up|down/.test(name) || (main.empty && /Backspace|Delete/.test(name));
    const kept = new RegExp(`^${left}(?:힣|${selected})*${right}$`);
    const letters = lettersOf(after.doc.toString());
    if (name.startsWith('drag')) {
      const rest = name === 'drag' ? left + right : left + selected + right;
      const places = Array.from(
        { length: rest.length + 1 },
        (_, at) => rest.slice(0, at) + selected + rest.slice(at),
      );
      expect([left + selected + right, ...places], what).toContain(letters);
    } else if (!isMoved) expect(letters, what).toMatch(kept);
    let now = after;
    while (undo({ state: now, dispatch: (tr) => (now = tr.state) }));
    expect(now.doc.toString(), what).toBe(doc);
  }
});
