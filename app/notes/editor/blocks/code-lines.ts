import { syntaxTree } from '@codemirror/language';
import type { EditorState, Line } from '@codemirror/state';

import { contentStart } from '../lists/list-items';
import { codeAt } from '../markdown';

/** Whether a line would open or close code, wherever it stands. */
export const looksLikeFence = (text: string): boolean =>
  /^(?:`{3}|~{3})/.test(text.slice(contentStart(text)));

/** Whether the line opens or closes a block of code, a drawing, or a comment of several lines. */
export function isFence(state: EditorState, { from, text }: Line): boolean {
  const { name, parent } = syntaxTree(state).resolveInner(from + contentStart(text), 1);
  if (name === 'CommentBlock') return text.includes('<!--') !== text.includes('-->');
  return name === 'CodeMark' && parent?.name === 'FencedCode';
}

export interface Lines {
  /** The numbers of the first and the last line. */
  readonly first: number;
  readonly last: number;
}

/** The fenced block around a line, or the comment of several lines, as a whole. */
export function codeLines(state: EditorState, number: number): Lines | null {
  const { to } = state.doc.line(number);
  const node = codeAt(state, to) ?? syntaxTree(state).resolveInner(to, -1);
  const [first, last] = [state.doc.lineAt(node.from).number, state.doc.lineAt(node.to).number];
  const isBlock = node.name === 'FencedCode' || (node.name === 'CommentBlock' && first < last);
  return isBlock ? { first, last } : null;
}

/** Where a line of code begins behind the signs of its quote or item; the start of any other line, and of one with a first fence. */
export function codeStart(state: EditorState, { from, to, text }: Line): number {
  const code = codeAt(state, to);
  if (!code || code.from >= from) return from;
  const signs = code.from - state.doc.lineAt(code.from).from;
  return from + Math.min(signs, text.search(/[^\s>]|$/));
}

export function selectedLines({ doc, selection }: EditorState): Lines {
  const { from, to, empty } = selection.main;
  return { first: doc.lineAt(from).number, last: doc.lineAt(empty ? to : to - 1).number };
}

/** The selected lines with the whole of each block of code that they would tear; null amid the lines of one. */
export function wholeSelected(state: EditorState): Lines | null {
  const { first, last } = selectedLines(state);
  const [upper, lower] = [codeLines(state, first), codeLines(state, last)];
  const isEdge = [first, last].some((number) => isFence(state, state.doc.line(number)));
  if (upper && last <= upper.last && !isEdge) return null;
  return { first: upper?.first ?? first, last: lower?.last ?? last };
}

/** Whether a place is amid the backticks of a fence. Alone it may be signs that are just being written. */
export function isAmidFence(state: EditorState, head: number): boolean {
  const line = state.doc.lineAt(head);
  const [before, behind] = [state.sliceDoc(line.from, head), state.sliceDoc(head, line.to)];
  const isAmid = /[`~]$/.test(before) && /^[`~]/.test(behind) && isFence(state, line);
  return isAmid && codeAt(state, line.to)?.getChildren('CodeMark').length === 2;
}
