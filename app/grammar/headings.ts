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

/**
 * The line that a link means by "#name", null when there is none. Every program makes its own names of headings: the
 * one that most of them make counts first, then the one with the same letters and digits. Of several headings with one
 * name, links number the later ones: "#예-1" is the second. "#" and "#top" lead to the beginning.
 */
export function findHeading(body: string, name: string): number | null {
  const headings = noteHeadings(body).map(({ line, text }) => ({ line, names: namesOf(text) }));
  const [, before = '', number] = /^([^]+)-(\d+)$/.exec(name) ?? [];
  const find = (form: (text: string) => string) => {
    const called = (wanted: string) =>
      headings.filter(({ names }) => wanted !== '' && names.some((own) => form(own) === wanted));
    return called(form(name))[0] ?? called(form(before))[Number(number)];
  };
  const found =
    find(usualName) ??
    linesOutsideFences(splitLines(body)).find(({ text }) => anchorsIn(text).includes(name)) ??
    find(lettersOf);
  return found?.line ?? (/^(?:top)?$/i.test(name) ? 0 : null);
}

const usualName = (text: string): string =>
  text
    .normalize()
    .toLowerCase()
    .trim()
    // Of the marks around words, nothing is left.
    .replace(/(?<![\p{L}\p{N}])_+|_+(?![\p{L}\p{N}])|[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .replace(/\s/g, '-');

const lettersOf = (text: string): string =>
  text
    .normalize()
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/** What a heading reads, without addresses and tags, and the name that it may give itself: "{#이름}". */
function namesOf(heading: string): string[] {
  const [own = '', ownName = ''] = /\{(?:#|\/\*)([^{}]*)\}$/.exec(heading) ?? [];
  const words = heading
    .slice(0, heading.length - own.length)
    .replace(/\]\([^()]*\)|<\/?[a-z][^<>]*>/gi, '');
  return [words, ownName];
}

/** The names that tags give to their place: `<a id="이름"></a>`. */
const anchorsIn = (text: string): string[] =>
  Array.from(text.matchAll(/<[a-z][^<>]*? (?:id|name)=["']?([^"'<>\s]+)/gi), ([, id = '']) => id);
