import { fieldsOf, jsonIn } from '~/base/fields';
import { windowId } from '~/base/window-id';
import { isWindowGone, onWindowGone } from '~/base/window-life';

import {
  changeLines,
  cutOff,
  isLine,
  keepNewest,
  talk,
  talkKey,
  type TalkLine,
} from './talk-lines';

/**
 * Takes over what another window's talk gains, loses and changes. Each window saves all of it, so that the
 * later one would undo what was said in the other. Answers that a window leaves behind end here.
 */
export function followOtherTalk(): () => void {
  const follow = ({ key, oldValue, newValue }: StorageEvent) => {
    if (key !== talkKey) return;
    const [before, now] = [savedLines(oldValue), savedLines(newValue)];
    for (const servantId of new Set([...Object.keys(before), ...Object.keys(now)])) {
      const [was, is] = [linesFrom(before[servantId]), linesFrom(now[servantId])];
      changeLines(servantId, (lines) => keepNewest(joinLines(was, lines, is)));
    }
  };
  window.addEventListener('storage', follow);
  const end = () => void endLeftAnswers();
  const stop = onWindowGone(end);
  end();
  return () => {
    stop();
    window.removeEventListener('storage', follow);
  };
}

const savedLines = (saved: string | null) => fieldsOf(fieldsOf(jsonIn(saved)).lines);

const linesFrom = (list: unknown): readonly TalkLine[] =>
  Array.isArray(list) ? list.filter(isLine) : [];

/** Nobody goes on with the answers of a window that is gone. */
async function endLeftAnswers(): Promise<void> {
  const lines = Object.values(talk.get().lines).flat();
  const fillers = new Set(lines.flatMap((line) => (isElsewhere(line) && line.window) || []));
  for (const filler of fillers) {
    if (!(await isWindowGone(filler))) continue;
    const isLeft = ({ status, window: by }: TalkLine) => status === 'running' && by === filler;
    for (const servantId of Object.keys(talk.get().lines)) {
      changeLines(servantId, (all) =>
        all.some(isLeft) ? all.map((line) => (isLeft(line) ? cutOff(line) : line)) : all,
      );
    }
  }
}

/** A line of any talk that several windows save. */
interface SharedLine extends Pick<TalkLine, 'id' | 'at' | 'via' | 'window'> {
  readonly status?: TalkLine['status'];
}

const isSame = (one: SharedLine | undefined, other: SharedLine): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

/** Another window fills the line, or was doing so when it ended. */
export const isElsewhere = ({ window: filler }: SharedLine): boolean =>
  filler !== undefined && filler !== windowId();

/** This window's lines with what another one changed since `before`. */
export function joinLines<Line extends SharedLine>(
  before: readonly Line[],
  mine: readonly Line[],
  theirs: readonly Line[],
): readonly Line[] {
  const old = new Map(before.map((line) => [line.id, line]));
  const others = new Map(theirs.map((line) => [line.id, line]));
  const known = new Set(mine.map(({ id }) => id));
  const own = windowId();
  // Talks lose their oldest lines, or all: whoever misses a later one saved before hearing of it. Only what is said
  // by phone gives way to what the desktop has of it.
  const oldest = Math.min(...theirs.map(({ at }) => at));
  const isUnheard = ({ at, via }: Line) => at > oldest && via === undefined;
  const kept = mine
    .filter((line) => others.has(line.id) || !old.has(line.id) || isUnheard(line))
    .map((line) => {
      const other = others.get(line.id);
      // What this window fills or has filled is never taken back, and what it changed meanwhile stays.
      if (!other || isSame(other, line) || [line.window, other.window].includes(own)) return line;
      return isElsewhere(line) || isSame(old.get(line.id), line) ? other : line;
    });
  const added = theirs.filter(({ id }) => !old.has(id) && !known.has(id));
  if (added.length > 0) return [...kept, ...added].toSorted((a, b) => a.at - b.at);
  const isUnchanged = kept.length === mine.length && kept.every((line, at) => line === mine[at]);
  return isUnchanged ? mine : kept;
}
