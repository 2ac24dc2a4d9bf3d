import { invertedEffects, redo, undo } from '@codemirror/commands';
import { StateEffect, type Text, Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { textChanges } from '~/base/text-change';

import { type Step, withoutStep } from './without-step';

/** On a step that can be undone. All that came later was written by others. */
const noted = StateEffect.define<Step<Text>>();

/** What a text became that an undone or repeated step had left. */
const mended = new WeakMap<Text, Text>();

/** From which text the user wrote on alone until another one. */
const begun = new WeakMap<Text, Text>();

/** What the user did in one step, the last part first: others wrote between these. */
function partsOf(tr: Transaction): readonly Step<Text>[] {
  const parts: Step<Text>[] = [];
  for (const effect of tr.effects) {
    if (!effect.is(noted)) continue;
    const part = effect.value;
    const next = parts.at(-1);
    const isTyped = part.isTyped && next?.isTyped === true;
    if (next?.before !== part.after) parts.push(part);
    else parts.splice(-1, 1, { ...part, after: next.after, isTyped });
  }
  return parts;
}

/**
 * Mends the text after a step was undone or repeated, if nobody has changed it since. Of which nothing was left is no step:
 * the next one follows.
 */
export function mendUndone(view: EditorView, tr: Transaction): void {
  const { startState, newDoc } = tr;
  const parts = partsOf(tr);
  // Nobody else wrote anything since.
  const isAlone = parts.every(({ after }) => after === startState.doc);
  if (isAlone || view.state.doc !== newDoc) return;
  let text: string | null = startState.doc.toString();
  for (const { before, after, isTyped, shared } of parts) {
    if (text === null) break;
    const step = {
      before: before.toString(),
      after: (mended.get(after) ?? after).toString(),
      isTyped,
      shared: shared.toString(),
    };
    text = withoutStep(step, text);
  }
  const changes = text === null ? [] : textChanges(newDoc.toString(), text);
  const [first] = changes;
  if (first) {
    // The kit has lost the place where others moved the lines.
    const selection = tr.docChanged ? undefined : { anchor: first.from + first.insert.length };
    view.dispatch({ changes, selection, annotations: Transaction.addToHistory.of(false) });
    mended.set(newDoc, view.state.doc);
  }
  if (view.state.doc.eq(startState.doc)) (isUndone(tr) ? undo : redo)(view);
}

const isUndone = (tr: Transaction): boolean => tr.isUserEvent('undo');

const isStepBack = (tr: Transaction): boolean => isUndone(tr) || tr.isUserEvent('redo');

/** Lets the user undo what they did, and leaves what others wrote in its midst whole. */
export const undoBesideOthers = [
  invertedEffects.of((tr) => {
    const isOwn = tr.docChanged && tr.annotation(Transaction.addToHistory) !== false;
    const isTyped =
      tr.isUserEvent('input') && !/paste|drop/.test(tr.annotation(Transaction.userEvent) ?? '');
    if (!isOwn && !isStepBack(tr)) return [];
    const before = tr.startState.doc;
    const shared = begun.get(before) ?? before;
    begun.set(tr.newDoc, shared);
    return [noted.of({ before, after: tr.newDoc, isTyped, shared })];
  }),
  EditorView.updateListener.of(({ view, transactions }) => {
    const tr = transactions.at(-1);
    // All others that follow the text hear of the step first.
    if (tr && isStepBack(tr)) queueMicrotask(() => mendUndone(view, tr));
  }),
];
