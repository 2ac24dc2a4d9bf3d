import { questBlockEnd, readableLines, splitLines } from './lines';
import { parseQuestMarks } from './line-marks';
import { readListLine } from './list-lines';

/** A question, a fact or a heard quote in a scroll. */
export interface NoteLine {
  readonly kind: 'ask' | 'fact' | 'heard';
  /** The line's index in the whole file, front matter counted. */
  readonly line: number;
  readonly raw: string;
  readonly title: string;
  readonly tags: readonly string[];
  /** Who the line names with "@". */
  readonly by: string | null;
  /** For questions: a fact stands in the block below. */
  readonly answered: boolean;
}

const quoteLine = /^\s*>(?!>) ?([^]*)$/;
const calloutStart = /^\s*>\s*\[![^\]]+\]/;
const longestAnswer = 240;

/** Where in a line the "?" of a question or the "=" of a fact stands; null when there is neither. */
export function noteMarkAt(line: string): number | null {
  const item = readListLine(line);
  if (item?.quoted) return null;
  // Such a line may be a list item or stand by itself.
  const at = item?.boxAt ?? line.search(/[^ \t]|$/);
  const isMark = line[at] === '?' || line[at] === '=';
  return isMark && /^[ \t]+\S/.test(line.slice(at + 1)) ? at : null;
}

/** The questions, facts and quotes of a whole file's text; `lines` saves cutting the text anew. */
export function parseNoteLines(text: string, lines = readableLines(text)): NoteLine[] {
  const notes: NoteLine[] = [];
  let calloutEnd = -1;
  for (const { line, text: raw } of lines.readable) {
    const isQuote = /^\s*>/.test(raw);
    if (isQuote && (line === calloutEnd || calloutStart.test(raw))) {
      calloutEnd = line + 1;
      continue;
    }
    const markAt = noteMarkAt(raw);
    const content = markAt === null ? quoteLine.exec(raw)?.[1] : raw.slice(markAt + 1);
    if (content === undefined) continue;
    const { title, tags, assignee } = parseQuestMarks(content);
    if (title === '') continue;
    const kind = markAt === null ? 'heard' : raw[markAt] === '?' ? 'ask' : 'fact';
    notes.push({ kind, line, raw, title, tags, by: assignee, answered: false });
  }
  return withAnswers(notes, lines.all);
}

function withAnswers(notes: readonly NoteLine[], lines: readonly string[]): NoteLine[] {
  let nextFact = Infinity;
  return notes
    .toReversed()
    .map((note) => {
      if (note.kind === 'fact') nextFact = note.line;
      if (note.kind !== 'ask' || nextFact === Infinity) return note;
      return { ...note, answered: nextFact < questBlockEnd(lines, note.line) };
    })
    .toReversed();
}

/**
 * The file's text with an answer written under a question; `by` is the servant who gives it. Null
 * when the question was changed or answered since it was read, or when the answer says nothing.
 */
export function insertAnswer(
  text: string,
  question: NoteLine,
  answer: string,
  by: string,
): string | null {
  const current = parseNoteLines(text).find(({ line }) => line === question.line);
  if (current?.kind !== 'ask' || current.raw !== question.raw || current.answered) return null;
  const words = answer
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^[?=>]+ ?/, '');
  const short = Array.from(words).slice(0, longestAnswer).join('');
  if (short === '') return null;

  const marker = readListLine(question.raw)?.marker;
  const indent = /^[ \t]*/.exec(question.raw)?.[0] ?? '';
  const item = marker === undefined ? '' : `${marker} `;
  const name = by !== '' && !/\s/.test(by) ? ` @${by}` : '';
  const lines = text.split('\n');
  const lineEnd = lines[question.line]?.endsWith('\r') ? '\r' : '';
  const answerLine = `${indent}  ${item}= ${short}${name}${lineEnd}`;
  return lines.toSpliced(questBlockEnd(splitLines(text), question.line), 0, answerLine).join('\n');
}
