import { parseQuestMarks } from '~/grammar/line-marks';

import { anyOf, hourWords } from '../words/time-words';

const ordinals = ['첫', ...hourWords.slice(1)];
/** "첫 번째", "두번째 거", "3번", "마지막 것" */
const placeWords = new RegExp(
  `^(?:(${anyOf(ordinals)})\\s*번\\s*째|([1-9])\\s*번(?:\\s*째)?|마지막)\\s*(?:거|꺼|것)?$`,
);

/** What an answer means that names one of the offered lines by its place: its title, and when it is. */
interface OfferedLine {
  readonly title: string;
  /** "3월 4일 10:00" */
  readonly when: string;
}

/** The line that "두 번째 거" means, in the order in which the question names them. */
export function offeredLine(
  words: string,
  question: string,
  lines: readonly string[],
): OfferedLine | undefined {
  const [isPlace, word, digit] = placeWords.exec(words) ?? [];
  if (isPlace === undefined) return undefined;
  const all = lines.map(parseQuestMarks);
  const named = namedIn(question, new Set(all.map(({ title }) => title)));
  const offered = named.flatMap((title) => all.filter((line) => line.title === title));
  const at = word === undefined ? Number(digit ?? 0) - 1 : ordinals.indexOf(word);
  const line = (offered.length > 0 ? offered : all).at(at);
  if (!line) return undefined;
  const { title, due, time } = line;
  const year = due?.y ? `${due.y}년 ` : '';
  return { title, when: due ? `${year}${due.m}월 ${due.d}일 ${time ?? ''}`.trim() : '' };
}

/** The titles that a text names, in its order. "보고서" doesn't stand in "보고서 초안". */
function namedIn(text: string, titles: ReadonlySet<string>): readonly string[] {
  const places = new Map<string, number>();
  let left = text;
  for (const title of [...titles].toSorted((a, b) => b.length - a.length)) {
    const at = title === '' ? -1 : left.indexOf(title);
    if (at < 0) continue;
    places.set(title, at);
    left = left.replaceAll(title, ' '.repeat(title.length));
  }
  return [...places].toSorted(([, a], [, b]) => a - b).map(([title]) => title);
}
