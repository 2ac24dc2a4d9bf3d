import {
  type ChangeSpec,
  EditorSelection,
  type EditorState,
  type Extension,
  type Line,
  Prec,
  type SelectionRange,
  type StateCommand,
} from '@codemirror/state';
import { keymap } from '@codemirror/view';

import { isBlank } from '~/grammar/lines';
import { withBox } from '~/grammar/list-lines';
import type { UiIconId } from '~/ui/icon-drawings';

import { readItem, wordsStart } from './list-items';
import { smallestChange } from '~/base/text-change';

type RangeEdit = (range: SelectionRange) => { range: SelectionRange; changes: ChangeSpec };

/** Edits the text at every selection range. */
const editRanges =
  (editIn: (state: EditorState) => RangeEdit): StateCommand =>
  ({ state, dispatch }) => {
    if (state.readOnly) return false;
    const edit = state.changeByRange(editIn(state));
    dispatch(state.update(edit, { scrollIntoView: true, userEvent: 'input.format' }));
    return true;
  };

/**
 * Whether the characters at both sides of a text hold the mark. Two stars are bold and not italic, though
 * there is a star at each side.
 */
const isMarked = (mark: string, before: string, after: string): boolean =>
  before.includes(mark) &&
  after.includes(mark) &&
  !(mark === '*' && before.length === 2 && after.length >= 2);

/** Puts the mark around the selection, or takes it away. */
function toggleMark(mark: string): StateCommand {
  const size = mark.length;
  const atStart = new RegExp(`^[${mark}]*`);
  const atEnd = new RegExp(`[${mark}]*$`);
  const run = (pattern: RegExp, text: string) => pattern.exec(text)?.[0] ?? '';
  return editRanges((state) => ({ from, to }) => {
    const before = run(atEnd, state.sliceDoc(Math.max(0, from - 3), from));
    const after = run(atStart, state.sliceDoc(to, to + 3));
    if (isMarked(mark, before, after)) {
      const changes = [
        { from: from - size, to: from },
        { from: to, to: to + size },
      ];
      return { changes, range: EditorSelection.range(from - size, to - size) };
    }
    const text = state.sliceDoc(from, to);
    if (text.length >= 2 * size && isMarked(mark, run(atStart, text), run(atEnd, text))) {
      const changes = [
        { from, to: from + size },
        { from: to - size, to },
      ];
      return { changes, range: EditorSelection.range(from, to - 2 * size) };
    }
    const changes = [
      { from, insert: mark },
      { from: to, insert: mark },
    ];
    return { changes, range: EditorSelection.range(from + size, to + size) };
  });
}

/** Makes a link of the selection and puts the cursor where the other half of it is missing. */
const insertLink = editRanges((state) => ({ from, to }) => {
  const text = state.sliceDoc(from, to);
  const isAddress = /^(?:https?:\/\/|www\.)\S*$/i.test(text);
  const insert = isAddress ? `[](${text})` : `[${text}]()`;
  const cursor = isAddress || text === '' ? 1 : insert.length - 1;
  return { changes: { from, to, insert }, range: EditorSelection.cursor(from + cursor) };
});

function selectedLines({ doc, selection }: EditorState): readonly Line[] {
  const lines = new Map<number, Line>();
  for (const { from, to } of selection.ranges) {
    const last = doc.lineAt(to).number;
    for (let number = doc.lineAt(from).number; number <= last; number++) {
      lines.set(number, doc.line(number));
    }
  }
  return [...lines.values()];
}

/**
 * Rewrites the selected lines behind their indentation. `plan` sees them all first. Blank lines between
 * paragraphs stay blank, unless `withBlank` says otherwise.
 */
const editLines =
  (plan: (lines: readonly string[]) => (line: string) => string, withBlank = false): StateCommand =>
  ({ state, dispatch }) => {
    if (state.readOnly) return false;
    const selected = selectedLines(state);
    const written = selected.filter(({ text }) => !isBlank(text));
    const lines = withBlank || written.length === 0 ? selected : written;
    const rewrite = plan(lines.map(({ text }) => text.trimStart()));
    const changes = state.changes(
      lines.map(({ from: start, text }) => {
        const indent = text.length - text.trimStart().length;
        const { from, to, insert } = smallestChange(
          text.slice(indent),
          rewrite(text.slice(indent)),
        );
        return { from: start + indent + from, to: start + indent + to, insert };
      }),
    );
    if (!changes.empty) {
      // A cursor at the start of a line stays with the words, behind what is put before them.
      const selection = state.selection.map(changes, 1);
      const spec = { changes, selection, scrollIntoView: true, userEvent: 'input.format' };
      dispatch(state.update(spec));
    }
    return true;
  };

const headingPrefix = /^#{1,6}[ \t]+/;
const quotePrefix = /^>[ \t]?/;

const isTask = (line: string): boolean => (readItem(line)?.status ?? null) !== null;
/** The line without its marker and box, if it has any. */
const plainWords = (line: string): string => line.slice(wordsStart(line));

const without = (prefix: RegExp) => (line: string) => line.replace(prefix, '');

const cycleHeading = editLines(([first = '']) => {
  const level = headingPrefix.exec(first)?.[0].trimEnd().length ?? 0;
  const prefix = level >= 3 ? '' : `${'#'.repeat(level + 1)} `;
  return (line) => prefix + line.replace(headingPrefix, '');
});

const toggleList = editLines((lines) => {
  if (lines.every((line) => readItem(line)?.status === null)) return plainWords;
  return (line) => (readItem(line)?.status === null ? line : `- ${plainWords(line)}`);
});

const toggleTask = editLines((lines) => {
  if (lines.every(isTask)) return plainWords;
  return (line) => {
    if (isTask(line)) return line;
    const item = readItem(line);
    const isNumbered = item !== null && /^\d/.test(item.marker);
    return item && !isNumbered ? withBox(line, item, 'todo') : `- [ ] ${plainWords(line)}`;
  };
});

const toggleQuote = editLines(
  (lines) =>
    lines.every((line) => quotePrefix.test(line)) ? without(quotePrefix) : (line) => `> ${line}`,
  true,
);

export interface FormatAction {
  readonly icon: UiIconId;
  readonly title: string;
  readonly run: StateCommand;
}

const bold = toggleMark('**');
const italic = toggleMark('*');
const strike = toggleMark('~~');

/** What the format bar can do to the text. */
export const formatGroups: readonly (readonly FormatAction[])[] = [
  [
    { icon: 'bold', title: '굵게 (Ctrl B)', run: bold },
    { icon: 'italic', title: '기울임 (Ctrl I)', run: italic },
    { icon: 'strike', title: '취소선 (Ctrl Shift X)', run: strike },
    { icon: 'highlight', title: '형광펜', run: toggleMark('==') },
    { icon: 'code', title: '코드', run: toggleMark('`') },
  ],
  [
    { icon: 'heading', title: '제목 (누를 때마다 # → ## → ### → 없음)', run: cycleHeading },
    { icon: 'list', title: '목록', run: toggleList },
    { icon: 'task', title: '할 일', run: toggleTask },
    { icon: 'quote', title: '인용', run: toggleQuote },
    { icon: 'link', title: '링크', run: insertLink },
  ],
];

export const formatKeys: Extension = Prec.high(
  keymap.of([
    { key: 'Mod-b', run: bold },
    { key: 'Mod-i', run: italic },
    { key: 'Mod-Shift-x', run: strike },
  ]),
);
