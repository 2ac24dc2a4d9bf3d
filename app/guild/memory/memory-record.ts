import { day, hour } from '~/base/durations';
import { fieldsOf, numberOr, textsOf } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { toDayKey } from '~/grammar/days';

import type { FeelingVector } from '../heart/moods';

export const memoryKinds = ['fact', 'like', 'person', 'plan', 'episode'] as const;

/** What a memory tells of; an episode is the account of a day's conversation. */
export type MemoryKind = (typeof memoryKinds)[number];

/** One thing that the user told about themselves. */
export interface MemoryRecord {
  /** One sentence: "사용자는 …". */
  readonly text: string;
  readonly at: number;
  /** The name of the servant that wrote it down; missing where the user did. */
  readonly by?: string;
  /** The servant to which it belongs; missing for one that all share. */
  readonly owner?: string;
  /** A fact when missing. */
  readonly kind?: MemoryKind;
  /** The user's words on which it rests. */
  readonly quote?: string;
  /** The day of a plan or an episode. */
  readonly on?: string;
  /** When something newer took its place. Without it, the memory is live. */
  readonly old?: number;
  /** The memory into which this one was merged. */
  readonly into?: string;
  /** How the servant felt then. */
  readonly felt?: FeelingVector;
  /** How often it was heard; 1 when missing. */
  readonly seen?: number;
  readonly last?: number;
  /** When it was last brought up. */
  readonly used?: number;
  /** Words of the user's that should bring it to mind. */
  readonly cues?: readonly string[];
}

export interface Memory extends MemoryRecord {
  readonly id: string;
}

export type MemoryRecords = ReadonlyMap<string, MemoryRecord>;

/** What of the file is a memory. A member that is not as it should be is left out. */
export function readMemories(file: unknown): MemoryRecords {
  const entries = Object.entries(fieldsOf(fieldsOf(file).memories));
  return new Map(
    entries.flatMap(([id, value]) => {
      const record = readMemory(value);
      return record ? [[id, record]] : [];
    }),
  );
}

function readMemory(value: unknown): MemoryRecord | null {
  const fields = fieldsOf(value);
  const { text, at } = fields;
  if (typeof text !== 'string' || text.trim() === '' || typeof at !== 'number') return null;
  const textOrNone = (member: unknown) =>
    typeof member === 'string' && member !== '' ? member : undefined;
  const timeOf = (member: unknown) => numberOr(member, undefined);
  const on = textOrNone(fields.on);
  const seen = numberOr(fields.seen, 1);
  const cues = textsOf(fields.cues).filter((cue) => cue.trim() !== '');
  return {
    text,
    at,
    by: textOrNone(fields.by),
    owner: textOrNone(fields.owner),
    kind: memoryKinds.find((kind) => kind === fields.kind),
    quote: textOrNone(fields.quote),
    on: on !== undefined && /^\d{4}-\d\d-\d\d$/.test(on) ? on : undefined,
    old: timeOf(fields.old),
    into: textOrNone(fields.into),
    felt: readFelt(fields.felt),
    seen: seen > 1 ? Math.floor(seen) : undefined,
    last: timeOf(fields.last),
    used: timeOf(fields.used),
    cues: cues.length > 0 ? cues.slice(0, 3) : undefined,
  };
}

function readFelt(value: unknown): FeelingVector | undefined {
  const parts = Array.isArray(value) ? value.filter(Number.isFinite) : [];
  if (!Array.isArray(value) || value.length !== 3 || parts.length !== 3) return undefined;
  const part = (index: number) => clamp(numberOr(parts[index], 0), -1, 1);
  return [part(0), part(1), part(2)];
}

export const isLive = ({ old }: MemoryRecord): boolean => old === undefined;
export const isEpisode = ({ kind }: MemoryRecord): boolean => kind === 'episode';

/** Whether a servant may use the memory: its own and those that all share. */
export const isVisibleTo = ({ owner }: MemoryRecord, servantId: string | undefined): boolean =>
  owner === undefined || servantId === undefined || owner === servantId;

const feelingWords =
  /느낀다|느끼|느낌|생각한다|생각함|생각하며|생각하고|고민|어려워|어렵다고|힘들|외롭|외로움|고독|무력|무기력|비관|공허|번아웃|자신감|불안|우울|두려|괴로|슬프|허무|의미\s*없|자괴|자책|인지함|주장함|고백함|의문을\s*제기/;
const tasteWords = /좋아한|싫어한|좋다고|싫다고/;

/** Whether the memory tells how the user felt rather than how things are. */
export const isFeelingMemory = ({ kind = 'fact', text }: MemoryRecord): boolean =>
  (kind === 'fact' || kind === 'like') && feelingWords.test(text) && !tasteWords.test(text);

const kindWeights = { person: 1, plan: 1, episode: 0.5, fact: 0.8, like: 0.8 } as const;

/** How much a memory still matters: less with time, more for each time that it was heard. */
export function memoryWeight(record: MemoryRecord, now: number): number {
  const { kind = 'fact', at, last = 0, used = 0, seen = 1 } = record;
  const base = isFeelingMemory(record) ? 0.4 : kindWeights[kind];
  const age = Math.max(0, now - Math.max(at, last, used)) / day;
  return base * 0.5 ** (age / 29) + 0.15 * Math.log2(Math.max(1, seen));
}

const addressWords = /대화\s*상대|말투|말씨|호칭|존댓말|반말|부르(?:기|는|길|면)|불러\s*(?:주|달)/;

/**
 * The memories with which a servant may begin to talk by itself: none about how to talk to the user, no old
 * episode, and none that it brought up in the last twelve hours, as `rested` tells by their ids.
 */
export function idleTalkMemories(
  memories: readonly Memory[],
  rested: ReadonlyMap<string, number>,
  now: number,
): readonly Memory[] {
  const earliest = toDayKey(now - 3 * day);
  return memories.filter((memory) => {
    if (!isLive(memory) || addressWords.test(memory.text)) return false;
    if (now - (rested.get(memory.id) ?? 0) < 12 * hour) return false;
    return !isEpisode(memory) || (memory.on !== undefined && memory.on >= earliest);
  });
}
