import { fieldsOf } from '~/base/fields';

import { changeLines, isLine, talkKey, type TalkLine } from './talk-lines';

type Lines = readonly TalkLine[];

/**
 * Takes over what another window's talk gains, loses and changes. Each window saves all of it, so that the
 * later one would undo what was said in the other.
 */
export function followOtherTalk(): () => void {
  const follow = ({ key, oldValue, newValue }: StorageEvent) => {
    if (key !== talkKey) return;
    const [before, now] = [savedLines(oldValue), savedLines(newValue)];
    for (const servantId of new Set([...Object.keys(before), ...Object.keys(now)])) {
      const [was, is] = [linesFrom(before[servantId]), linesFrom(now[servantId])];
      changeLines(servantId, (lines) => joinLines(was, lines, is));
    }
  };
  window.addEventListener('storage', follow);
  return () => window.removeEventListener('storage', follow);
}

const savedLines = (saved: string | null) => fieldsOf(fieldsOf(JSON.parse(saved ?? 'null')).lines);

const linesFrom = (list: unknown): Lines => (Array.isArray(list) ? list.filter(isLine) : []);

const isSame = (one: TalkLine | undefined, other: TalkLine): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

/** This window's lines with what another one changed since `before`. */
export function joinLines(before: Lines, mine: Lines, theirs: Lines): Lines {
  const old = new Map(before.map((line) => [line.id, line]));
  const others = new Map(theirs.map((line) => [line.id, line]));
  const known = new Set(mine.map(({ id }) => id));
  const kept = mine
    .filter(({ id }) => others.has(id) || !old.has(id))
    .map((line) => {
      const other = others.get(line.id);
      // What this window changed meanwhile stays, and no answer goes back to being made.
      const isNews = other && isSame(old.get(line.id), line) && !isSame(other, line);
      return isNews && (other.status !== 'running' || line.status === 'running') ? other : line;
    });
  const added = theirs.filter(({ id }) => !old.has(id) && !known.has(id));
  if (added.length > 0) return [...kept, ...added].toSorted((a, b) => a.at - b.at);
  const isUnchanged = kept.length === mine.length && kept.every((line, at) => line === mine[at]);
  return isUnchanged ? mine : kept;
}
