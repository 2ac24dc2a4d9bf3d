import { frontLineCount, parseFrontMatter, parseSimpleYaml, unquote } from './front-matter';
import { tagPattern } from './line-marks';
import { linesOutsideFences, readableLines } from './lines';
import { wikiTargets } from './links';
import { parseNoteLines, type NoteLine } from './note-lines';
import { parseQuests, parseSchedules, type QuestLine, type ScheduleLine } from './quest-lines';

/** What the rest of Vesk reads out of a scroll without opening it. */
export interface NoteIndexEntry {
  /** The names that the scroll links to, in order, as often as they occur. */
  readonly targets: readonly string[];
  /** Without "#", each once, those of the front matter first. */
  readonly tags: readonly string[];
  readonly props: ReadonlyMap<string, readonly string[]>;
  readonly quests: readonly QuestLine[];
  readonly schedules: readonly ScheduleLine[];
  /** Questions, facts and quotes. */
  readonly vesks: readonly NoteLine[];
  /** The front matter's "상태", which for a project says whether it goes on. */
  readonly state: string | null;
}

/** Reads a whole file's text into its record. */
export function indexNote(text: string): NoteIndexEntry {
  const { front, inner, body, legacy } = parseFrontMatter(text);
  const props = legacy ? new Map<string, string[]>() : parseSimpleYaml(inner);
  const lines = readableLines(text, front);
  return {
    targets: wikiTargets(body),
    tags: [...new Set([...frontTags(props), ...bodyTags(lines.all, frontLineCount(front))])],
    props,
    quests: parseQuests(text, lines).filter(isWritten),
    schedules: parseSchedules(text, lines),
    vesks: parseNoteLines(text, lines),
    state: unquote(/^상태:(.*)$/m.exec(inner)?.[1] ?? '') || null,
  };
}

/** A task whose words are still to come isn't one yet. */
const isWritten = ({ raw }: QuestLine): boolean => !/^[^\]]*\]\s*$/.test(raw);

function frontTags(props: ReadonlyMap<string, readonly string[]>): string[] {
  return [...(props.get('tags') ?? []), ...(props.get('tag') ?? [])]
    .flatMap((value) => value.split(/[\s,]+/))
    .map((tag) => tag.replace(/^#/, ''))
    .filter((tag) => tag !== '');
}

/** "[이름]: #절": where links of that name lead. */
const linkDefinition = /^ {0,3}\[(?:[^\]\\]|\\.)+\]:\s*\S+(?:\s+["'(].*)?\s*$/;

function bodyTags(lines: readonly string[], firstLine: number): string[] {
  return linesOutsideFences(lines, undefined, firstLine).flatMap(({ text }) => {
    if (!text.includes('#') || linkDefinition.test(text)) return [];
    const written = text.replace(/`[^`]*`/g, '');
    return Array.from(written.matchAll(tagPattern), ([, tag = '']) => tag);
  });
}
