import { type ChangeSet, StateField, type Text, Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { mergeText } from '~/base/line-merge';
import { type TextChange, textChanges } from '~/base/text-change';

/** A place that others wrote, and what the text would have there without them. */
interface OthersWords {
  readonly from: number;
  readonly to: number;
  readonly own: string;
}

/** What others wrote: all that can't be undone here. */
const othersWords = StateField.define<readonly OthersWords[]>({
  create: () => [],
  update(places, tr) {
    if (!tr.docChanged || (places.length === 0 && !isByOthers(tr))) return places;
    if (!isByOthers(tr)) {
      // Words out of which the user takes some are theirs from then on: undoing brings those back into them.
      const isWhole = ({ from, to }: OthersWords) =>
        tr.changes.mapPos(to, -1) - tr.changes.mapPos(from, 1) >= to - from;
      return mapPlaces(places.filter(isWhole), tr.changes);
    }
    const left = mapPlaces(places, tr.changes);
    const added: OthersWords[] = [];
    tr.changes.iterChanges((from, to, start, end) => {
      const isWithin = left.some((place) => place.from <= start && place.to >= end && start < end);
      const own = ownText(tr.startState.doc, places, from, to);
      if (!isWithin) added.push({ from: start, to: end, own });
    });
    return [...left, ...added]
      .toSorted((one, other) => one.from - other.from)
      .reduce<readonly OthersWords[]>(withPlace, []);
  },
});

/** Adds a place behind the others; one that begins where the last one ends goes on with it. */
function withPlace(places: readonly OthersWords[], place: OthersWords): readonly OthersWords[] {
  const last = places.at(-1);
  return last?.to === place.from
    ? [...places.slice(0, -1), { from: last.from, to: place.to, own: last.own + place.own }]
    : [...places, place];
}

const mapPlaces = (places: readonly OthersWords[], changes: ChangeSet): readonly OthersWords[] =>
  places.flatMap(({ from, to, own }) => {
    const [start, end] = [changes.mapPos(from, 1), changes.mapPos(to, -1)];
    return from < to && start >= end ? [] : [{ from: start, to: Math.max(start, end), own }];
  });

const isByOthers = (tr: Transaction): boolean => tr.annotation(Transaction.addToHistory) === false;

/** The text as it would be if others hadn't written in these places. */
function ownText(text: Text, places: readonly OthersWords[], start = 0, end = text.length): string {
  let [own, at] = ['', start];
  for (const place of places) {
    if (place.from < at || place.to > end) continue;
    own += text.sliceString(at, place.from) + place.own;
    at = place.to;
  }
  return own + text.sliceString(at, end);
}

/**
 * What has to change after an undone or repeated step where others wrote in its midst. The kit takes out what was typed
 * around their words, and these would stick to the line above.
 */
function changesBesideOthers(tr: Transaction): readonly TextChange[] {
  const { changes, startState, newDoc } = tr;
  const places = startState.field(othersWords);
  if (!places.some(({ from, to }) => changes.touchesRange(from, to) !== false)) return [];
  const [starts, ends] = [new Set<number>(), new Set<number>()];
  changes.iterChangedRanges((from, to) => {
    if (from === to) return;
    starts.add(from);
    ends.add(to);
  });
  const isAmid = ({ from, to }: OthersWords) => ends.has(from) && starts.has(to);
  // Who only ticked a quest, or counted an item anew, did so in what is taken out.
  const isPart = (place: OthersWords) =>
    isAmid(place) && place.to - place.from === 1 && place.own.length === 1;
  const before = ownText(
    startState.doc,
    places.filter((place) => !isPart(place)),
  );
  const left = places.map((place) => ({ ...place, own: isAmid(place) ? '' : place.own }));
  const after = ownText(newDoc, mapPlaces(left, changes));
  const [text, undone] = [startState.doc.toString(), newDoc.toString()];
  const known = new Set([...wordsOf(text), ...wordsOf(after)]);
  // Single letters prove nothing: they may have been taken out of a word.
  const isMended =
    places.some((place) => isTorn(place, tr)) ||
    wordsOf(undone).some((word) => isStuck(word, known, 2));
  if (!isMended) return [];
  const merged = before === after ? null : mergeText(before, after, text);
  const found = new Set([...wordsOf(text), ...wordsOf(merged ?? '')]);
  // A step that brings back what stood in words of others does so.
  const isWhole = wordsOf(undone).every((word) => found.has(word) || isStuck(word, found, 1));
  return merged !== null && isWhole ? textChanges(undone, merged) : [];
}

/** Without the marks that may stand amid a word, such as those of bold letters. */
const wordsOf = (text: string): readonly string[] =>
  text.replace(/[*_~=`]+/g, '').match(/[\p{L}\p{N}]+/gu) ?? [];

/** Whether words stick together in one that were apart before, none of them shorter than `least`. */
const isStuck = (word: string, known: ReadonlySet<string>, least: number): boolean =>
  !known.has(word) &&
  word.split('').some((_, at) => {
    const parts = [word.slice(0, at), word.slice(at)];
    return parts.every((part) => part.length >= least && known.has(part));
  });

/** Whether what others wrote is no line of its own any more, or is left of a quest that they ticked. */
function isTorn({ from, to }: OthersWords, { changes, startState, state }: Transaction): boolean {
  const [start, end] = [changes.mapPos(from, 1), changes.mapPos(to, -1)];
  if (start >= end || changes.touchesRange(from, to) === false) return false;
  const isBox = (text: Text, at: number) => /^\[.\]$/.test(text.sliceString(at - 1, at + 2));
  const hasWords = /\p{L}/u.test(startState.sliceDoc(from, to));
  const isLine = (text: Text, at: number) => hasWords && text.lineAt(at).from === at;
  return [isBox, isLine].some((is) => is(startState.doc, from) && !is(state.doc, start));
}

/** The text from which a step was undone, by the one that this left. */
const undone = new WeakMap<Text, Text>();

/** Mends the text after a step was undone or repeated, if nobody has changed it since. */
export function mendUndone(view: EditorView, tr: Transaction): void {
  if (view.state.doc !== tr.newDoc) return;
  const before = tr.startState.doc;
  const was = tr.isUserEvent('redo') ? undone.get(before) : undefined;
  const changes = was ? textChanges(tr.newDoc.toString(), was.toString()) : changesBesideOthers(tr);
  if (changes.length > 0) {
    view.dispatch({ changes, annotations: Transaction.addToHistory.of(false) });
  }
  const next = tr.isUserEvent('undo') ? before : was && undone.get(was);
  if (next) undone.set(view.state.doc, next);
}

/** Lets the user undo what they did, and leaves what others wrote in its midst whole. */
export const undoBesideOthers = [
  othersWords,
  EditorView.updateListener.of(({ view, transactions }) => {
    const tr = transactions.at(-1);
    const isStep = tr?.docChanged && (tr.isUserEvent('undo') || tr.isUserEvent('redo'));
    // All others that follow the text hear of the step first.
    if (isStep) queueMicrotask(() => mendUndone(view, tr));
  }),
];
