import { linesOutsideFences, splitLines } from './lines';

export interface NoteHeading {
  /** 1 to 6. */
  readonly level: number;
  readonly text: string;
  /** The line's index in the body. */
  readonly line: number;
}

/** The headings of a scroll's body, in order. */
export function noteHeadings(body: string): NoteHeading[] {
  return linesOutsideFences(splitLines(body)).flatMap(({ line, text }) => {
    const marks = /^#{1,6}(?=\s)/.exec(text)?.[0];
    if (marks === undefined) return [];
    const title = withoutClosingMarks(text.slice(marks.length).trim());
    return [{ level: marks.length, text: title, line }];
  });
}

/** "제목 ##" is closed as it was opened, but the "#" of "C#" belongs to the name. */
function withoutClosingMarks(text: string): string {
  let end = text.length;
  while (text[end - 1] === '#') end--;
  return end === 0 || /\s/.test(text[end - 1] ?? '') ? text.slice(0, end).trimEnd() : text;
}
