import { fieldsOf, textOf } from '~/base/fields';
import { updateOrTakeBack, vaultJsonStore } from '~/vault/files/json-file';

import { lastResult } from '../last-result';
import type { TalkLine } from '../talk/talk-lines';
import { isSensitive } from '../words/secrets';

const reactions = ['like', 'dislike', 'laugh', 'fix', 'retry'] as const;

/** "retry": another answer was asked for. "fix": the user corrected the servant. */
export type Reaction = (typeof reactions)[number];

interface ContextLine {
  readonly role: 'user' | 'servant';
  readonly text: string;
  readonly aside?: true;
}

/** What the user thought of one line of a servant's. */
export interface FeedbackItem {
  readonly servant: string;
  readonly line: string;
  readonly at: number;
  /** The user's words that the line answered, or "". */
  readonly said: string;
  /** The line as it read then. */
  readonly reply: string;
  readonly reaction: Reaction;
  readonly by: 'user' | 'auto';
  /** Of "retry" the new answer, of "fix" the correction. */
  readonly note?: string;
  readonly aside?: true;
  /** What was said before. */
  readonly context?: readonly ContextLine[];
}

export interface Feedback extends FeedbackItem {
  readonly id: string;
}

type Items = ReadonlyMap<string, FeedbackItem>;

interface FeedbackFile {
  readonly version: 1;
  readonly items: Items;
}

export function readFeedback(file: unknown): Items {
  const entries = Object.entries(fieldsOf(fieldsOf(file).items));
  return new Map(
    entries.flatMap(([key, value]) => {
      const item = readItem(value);
      return item ? [[key, item]] : [];
    }),
  );
}

function readItem(value: unknown): FeedbackItem | null {
  const { servant, line, at, said, reply, by, note, aside, context, ...rest } = fieldsOf(value);
  const reaction = reactions.find((known) => known === rest.reaction);
  const isWhole =
    typeof servant === 'string' &&
    typeof line === 'string' &&
    typeof reply === 'string' &&
    typeof at === 'number';
  if (!isWhole || !reaction) return null;
  return {
    servant,
    line,
    at,
    said: textOf(said),
    reply,
    reaction,
    by: by === 'auto' ? 'auto' : 'user',
    ...(typeof note === 'string' && note !== '' && { note }),
    ...(aside ? { aside: true } : {}),
    ...(Array.isArray(context) && { context: context.flatMap(readContextLine) }),
  };
}

function readContextLine(value: unknown): readonly ContextLine[] {
  const { role, text, aside } = fieldsOf(value);
  if ((role !== 'user' && role !== 'servant') || typeof text !== 'string') return [];
  return [{ role, text, ...(aside ? { aside: true } : {}) }];
}

/** By line and reaction, so that a line has each reaction once. It travels with the vault. */
const feedbackFile = vaultJsonStore<FeedbackFile>(
  '.vesk/data/servant-feedback.json',
  (json) => ({ version: 1, items: readFeedback(json) }),
  { version: 1, items: new Map() },
);

const listIn = lastResult(({ items }: FeedbackFile): readonly Feedback[] =>
  Array.from(items, ([id, item]) => ({ ...item, id })).toSorted((a, b) => a.at - b.at),
);

/** All feedback, the oldest first. */
export const getFeedback = (): readonly Feedback[] => listIn(feedbackFile.store.get());
export const useFeedback = (): readonly Feedback[] => feedbackFile.store.use(listIn);
export const subscribeFeedback = feedbackFile.store.subscribe;

export const feedbackKey = (line: string, reaction: Reaction): string => `${line}:${reaction}`;

/** May run twice, so times are taken outside it. */
const changeItems = (change: (items: Map<string, FeedbackItem>) => void) =>
  updateOrTakeBack(feedbackFile, (file): FeedbackFile => {
    const items = new Map(file.items);
    change(items);
    return { version: 1, items };
  });

const mostItems = 600;
const opposites = new Map<Reaction, Reaction>([
  ['like', 'dislike'],
  ['dislike', 'like'],
]);

/** Keeps a reaction, without what the user said of secrets. */
export async function saveFeedback(
  given: Omit<FeedbackItem, 'at'> & { readonly at?: number },
): Promise<void> {
  const item = {
    ...given,
    at: given.at ?? Date.now(),
    said: isSensitive(given.said) ? '' : given.said,
    context: given.context?.filter(({ text }) => !isSensitive(text)),
  };
  const opposite = opposites.get(item.reaction);
  await changeItems((items) => {
    if (opposite) items.delete(feedbackKey(item.line, opposite));
    items.set(feedbackKey(item.line, item.reaction), item);
    const oldest = [...items].toSorted(([, a], [, b]) => a.at - b.at);
    for (const [key] of oldest.slice(0, -mostItems)) items.delete(key);
  });
}

/** Notes the answer that came when another one was asked for. */
export const setRetryNote = (line: string, note: string): Promise<void> =>
  changeItems((items) => {
    const key = feedbackKey(line, 'retry');
    const item = items.get(key);
    if (item) items.set(key, { ...item, note });
  });

export const removeFeedback = (key: string): Promise<void> =>
  changeItems((items) => void items.delete(key));

/** How the user likes a line as it reads now; null when they didn't say. */
export function reactionFor(
  items: readonly Feedback[],
  lineId: string,
  text: string,
): 'like' | 'dislike' | null {
  const timeOf = (reaction: Reaction) =>
    items.find((item) => item.line === lineId && item.reaction === reaction && item.reply === text)
      ?.at ?? -Infinity;
  const liked = timeOf('like');
  const disliked = timeOf('dislike');
  if (liked === disliked && liked === -Infinity) return null;
  return liked >= disliked ? 'like' : 'dislike';
}

/** What the user had said before a line, and what was talked about before that. */
export function replyContext(
  lines: readonly TalkLine[],
  lineId: string,
): { readonly said: string; readonly context: readonly ContextLine[] } {
  const index = lines.findIndex(({ id }) => id === lineId);
  const line = lines[index];
  if (!line) return { said: '', context: [] };
  const before = lines.slice(0, index);
  const asked = line.aside ? -1 : before.findLastIndex(({ role }) => role === 'user');
  const context = (asked < 0 ? before : before.slice(0, asked))
    .filter(({ text, status }) => text.trim() !== '' && status !== 'running' && status !== 'failed')
    .slice(-6)
    .map(({ role, text, aside }) => ({
      role,
      text: text.trim().slice(0, 300),
      ...(aside && { aside }),
    }));
  return { said: before[asked]?.text ?? '', context };
}
