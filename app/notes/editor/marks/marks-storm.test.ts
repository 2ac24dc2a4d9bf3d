import { history, insertNewlineAndIndent, undo } from '@codemirror/commands';
import { ensureSyntaxTree, syntaxTree } from '@codemirror/language';
import { EditorSelection, EditorState, type StateCommand } from '@codemirror/state';
import { expect, test } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import { beforeSyllable } from '../before-syllable';
import { copiedText } from '../blocks/returned-text';
import { formatGroups } from '../format-commands';
import { continueList, joinAbove, joinBelow, removePrefix } from '../lists/list-keys';
import { scrollMarkdown } from '../markdown';
import { copiedPairs } from './half-marks';
import { keptMarks } from './kept-marks';

// `STORM_RUNS=100000 npx vitest run marks-storm` goes on longer, `STORM_SEED=17 STORM_RUNS=1` repeats one gesture.
const firstSeed = Number(process.env.STORM_SEED ?? 1);
const runs = Number(process.env.STORM_RUNS ?? 500);

function open(doc: string, from: number, to: number): EditorState {
  const state = EditorState.create({
    doc,
    selection: EditorSelection.single(from, to),
    extensions: [history(), scrollMarkdown, keptMarks, copiedPairs],
  });
  return withAllRead(state);
}

/** Busy machines need longer than the kit waits. */
function withAllRead(state: EditorState): EditorState {
  ensureSyntaxTree(state, state.doc.length, 10_000);
  return state.update({}).state;
}

/** What the user sees: the text without the marks that the grammar reads. */
function see(state: EditorState): { readonly text: string; placeOf(at: number): number } {
  const hidden: { readonly from: number; readonly to: number }[] = [];
  syntaxTree(withAllRead(state)).iterate({
    enter({ name, from, to, node }) {
      if (/^(?:Emphasis|Strikethrough|Highlight|Code)Mark$/.test(name)) hidden.push({ from, to });
      const [opening, closing, address] = name === 'Link' ? node.getChildren('LinkMark') : [];
      if (opening && closing && address) hidden.push(opening, { from: closing.from, to });
    },
  });
  const placeOf = (place: number) =>
    hidden.reduce((at, { from, to }) => at - Math.max(0, Math.min(to, place) - from), place);
  const changes = state.changes(hidden);
  return { text: changes.apply(state.doc).toString(), placeOf };
}

function write(state: EditorState, text: string, userEvent: string): EditorState {
  return state.update(state.replaceSelection(text), { userEvent }).state;
}

function press(state: EditorState, ...commands: readonly StateCommand[]): EditorState {
  let now = state;
  commands.some((run) => run({ state: now, dispatch: (tr) => (now = tr.state) }));
  return now;
}

function remove(state: EditorState, step: -1 | 1): EditorState {
  const { main } = state.selection;
  if (!main.empty) return write(state, '', 'delete.selection');
  const [from, to] = [Math.min(main.head, main.head + step), Math.max(main.head, main.head + step)];
  if (from < 0 || to > state.doc.length) return state;
  return state.update({ changes: { from, to }, userEvent: 'delete' }).state;
}

const gestures: Readonly<Record<string, (state: EditorState) => EditorState>> = {
  write: (state) => write(state, '힣', 'input.type'),
  'delete and write': (state) => write(remove(state, -1), '힣', 'input.type'),
  compose: (state) =>
    write(state.update(beforeSyllable(state) ?? {}).state, '힣', 'input.type.compose'),
  Enter: (state) => press(state, continueList, insertNewlineAndIndent),
  'Enter and write': (state) =>
    write(press(state, continueList, insertNewlineAndIndent), '힣', 'input.type'),
  Backspace(state) {
    const after = press(state, removePrefix, joinAbove);
    return after === state ? remove(state, -1) : after;
  },
  Delete(state) {
    const after = press(state, joinBelow);
    return after === state ? remove(state, 1) : after;
  },
  'cut and paste': (state) =>
    write(write(state, '', 'delete.cut'), copiedText(state), 'input.paste'),
  ...Object.fromEntries(
    (['bold', 'highlight', 'code'] as const).map((icon) => {
      const action = formatGroups.flat().find((each) => each.icon === icon);
      return [
        icon,
        (state) => (action && !state.selection.main.empty ? press(state, action.run) : state),
      ];
    }),
  ),
};

/** A scroll in which each letter occurs once, and whose marks stand beside and within each other. */
function drawText(random: (below: number) => number): string {
  let letter = 0xac00;
  // What is pasted where two pieces of code met is code as well.
  let hasCode = false;
  const pick = <Each>(list: readonly [Each, ...Each[]]): Each =>
    list[random(list.length)] ?? list[0];
  const word = () =>
    Array.from({ length: 1 + random(3) }, () => String.fromCharCode(letter++)).join('');
  const phrase = (within: string): string => {
    const mark = pick(['**', '**', '~~', '==', '_', '`', '[']);
    if (within.includes(mark) || (mark === '`' && hasCode)) return word();
    const words = `${word()}${pick(['', ' '])}`;
    hasCode ||= mark === '`';
    if (mark === '`') return `\`${words}${word()}\``;
    const marked = words + (random(3) === 0 ? phrase(within + mark) : word());
    return mark === '[' ? `[${marked}](u)` : mark + marked + mark;
  };
  const line = () =>
    pick(['', '- ', '1. ', '- [ ] ', '> ', '## ']) +
    Array.from({ length: 3 }, () =>
      pick([word, () => phrase(''), () => phrase('') + word()])(),
    ).join(' ');
  return `${line()}${pick(['\n', '\n\n'])}${line()}`;
}

/** Blanks beside a line break go with it or stay, as the marks beside them let the kit see them. */
const words = (text: string): string => text.replace(/ +/g, '');

test('whatever the user does, no mark is left alone, and the words are those of a text without marks', () => {
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    const draw = mulberry32(seed);
    const random = (below: number) => Math.floor(draw() * below);
    const doc = drawText(random);
    const places = [...doc.matchAll(/(?<=[가-힣])|(?=[가-힣])/g)].map(({ index }) => index);
    const ends = [0, 1].map(() => places[random(places.length)] ?? 0).sort((a, b) => a - b);
    const [from = 0, to = 0] = random(3) === 0 ? [ends[0], ends[0]] : ends;
    const before = open(doc, from, to);
    const { text, placeOf } = see(before);
    // Right beside a letter underscores are none.
    if (text.includes('_')) continue;
    const plain = open(text, placeOf(from), placeOf(to));
    // What is done to marks alone is meant for them.
    const isBesideMark = /[*~=_`[\]()]/.test(doc.slice(Math.max(0, from - 1), from + 1));
    if (from === to ? isBesideMark : placeOf(from) === placeOf(to)) continue;
    for (const [name, gesture] of Object.entries(gestures)) {
      const after = gesture(before);
      const what = `STORM_SEED=${seed}: ${name} in ${doc.slice(0, from)}‹${doc.slice(from, to)}›${doc.slice(to)}`;
      expect(words(see(after).text), what).toBe(words(see(gesture(plain)).text));
      if (name.includes('and') || after.doc.eq(before.doc)) continue;
      expect(press(after, undo).doc.toString(), `${what}, undone`).toBe(doc);
    }
  }
});
