import { isBlank, lineIndent, readableLines } from './lines';
import { parseQuestMarks, type LineMarks } from './line-marks';
import { readListLine, type QuestStatus } from './list-lines';

/** A task-list line of a scroll. */
export interface QuestLine extends LineMarks {
  /** The line's index in the whole file, front matter counted. */
  readonly line: number;
  /** The line as it was written: a line that reads otherwise today is another one. */
  readonly raw: string;
  readonly status: QuestStatus;
  /** The `line` of the quest that this one is part of. */
  readonly parent: number | null;
}

/** A plain list line with a date or a repeat. */
export interface ScheduleLine extends Omit<LineMarks, 'priority' | 'assignee'> {
  readonly line: number;
  readonly raw: string;
}

/** Begins a question or a fact, which are note lines. */
const noteMark = /^[?=][ \t]/;

/** Reads one line as a quest, null when it is none. */
export function parseQuestLine(raw: string, line = 0): QuestLine | null {
  const item = readListLine(raw);
  if (!item || item.quoted || item.status === null) return null;
  const { status, wordsAt } = item;
  // With so many fields, a spread takes several times as long, here and wherever quests are copied.
  return Object.assign(parseQuestMarks(raw.slice(wordsAt)), { line, raw, status, parent: null });
}

/** Reads one line as a schedule entry, null when it is none. */
export function parseScheduleLine(raw: string, line = 0): ScheduleLine | null {
  const item = raw.includes('%') ? readListLine(raw) : null;
  if (!item || item.quoted || item.status !== null) return null;
  const words = raw.slice(item.wordsAt);
  if (noteMark.test(words)) return null;
  const { priority: _priority, assignee: _assignee, ...marks } = parseQuestMarks(words);
  return marks.due || marks.repeat ? { line, raw, ...marks } : null;
}

/** The quests of a whole file's text, in order; `lines` saves cutting the text anew. */
export function parseQuests(text: string, lines = readableLines(text)): QuestLine[] {
  const quests = lines.readable.flatMap(({ line, text: raw }) => parseQuestLine(raw, line) ?? []);
  const parents = parentLines(quests, lines.all);
  return quests.map((quest, index) => Object.assign(quest, { parent: parents[index] ?? null }));
}

/** Every line closes the quests that are indented as deep or deeper; what is left open is above. */
function parentLines(quests: readonly QuestLine[], lines: readonly string[]): (number | null)[] {
  const open: { readonly line: number; readonly indent: number }[] = [];
  let next = 0;
  return quests.map(({ line }) => {
    let indent = 0;
    for (; next <= line; next++) {
      const text = lines[next] ?? '';
      if (isBlank(text)) continue;
      indent = lineIndent(text);
      while ((open.at(-1)?.indent ?? -1) >= indent) open.pop();
    }
    const parent = open.at(-1)?.line ?? null;
    open.push({ line, indent });
    return parent;
  });
}

/** The schedule entries of a whole file's text, in order; `lines` saves cutting the text anew. */
export function parseSchedules(text: string, lines = readableLines(text)): ScheduleLine[] {
  return lines.readable.flatMap(({ line, text: raw }) => parseScheduleLine(raw, line) ?? []);
}
