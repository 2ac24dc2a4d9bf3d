import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

/** In how many quotes a line stands. */
export const quotesOf = (line: string): number =>
  (/^[\s>]*/.exec(line)?.[0] ?? '').split('>').length - 1;

/** A line without the signs of so many quotes. */
export const unquoted = (line: string, quotes: number): string =>
  line.replace(new RegExp(`^(?:\\s*>[ \\t]?){0,${quotes}}`), '');

/** What is copied from behind the signs of a quote on comes without those of its other lines. */
export const quotedLines: Extension = EditorView.clipboardOutputFilter.of((text, state) => {
  const { from, empty } = state.selection.main;
  const line = state.doc.lineAt(from);
  const quotes = quotesOf(state.sliceDoc(line.from, from));
  // With nothing selected the whole line is copied.
  if (quotes === 0 || empty) return text;
  const [first = '', ...others] = text.split(state.lineBreak);
  const end = others.findIndex((other) => quotesOf(other) < quotes);
  const own = [first, ...others.slice(0, end < 0 ? others.length : end)];
  const rest = end < 0 ? [] : others.slice(end);
  return [...own.map((each) => unquoted(each, quotes)), ...rest].join(state.lineBreak);
});
