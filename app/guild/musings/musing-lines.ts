import { minute } from '~/base/durations';

import type { NotebookEntry } from './notebook';

function ageText(at: number, now: number): string {
  const minutes = Math.max(1, Math.round((now - at) / minute));
  return minutes < 60 ? `${minutes}분 전` : `${Math.round(minutes / 60)}시간 전`;
}

const firstTwo = (lines: readonly string[]): string => lines.slice(0, 2).join(' / ');
const writtenLines = (text: string): readonly string[] =>
  text.split('\n').filter((line) => line.trim() !== '');

/** What the servant did, as a prompt tells it in one line. */
function musingText({ act, title, text, query }: NotebookEntry): string {
  switch (act) {
    case 'read':
      return `사용자의 ${title} 를 읽었다 — ${text}`;
    case 'news':
      return `${query ?? '뉴스 사이트'}에서 「${title}」 를 골라 읽었다 — ${text}`;
    case 'browse':
      return query === undefined
        ? `웹에서 「${title}」 를 찾아 읽었다 — ${text}`
        : `웹에서 "${query}" 를 검색해 「${title}」 를 읽었다 — ${text}`;
    case 'answer':
      return `사용자가 노트에 적어 둔 물음 「${title}」 의 답을 찾아 그 아래 적었다 — ${text}`;
    case 'poem':
      return `시 「${title}」 를 썼다 — ${firstTwo(writtenLines(text))}`;
    case 'aphorism':
      return `잠언 「${title}」 를 적었다 — ${text}`;
    case 'revise': {
      const change = query === undefined ? '' : `(${query})`;
      return `예전에 쓴 「${title}」 를 다듬었다${change} — ${firstTwo(writtenLines(text))}`;
    }
    case 'jot':
      return `수첩에 "${title}" 를 끄적였다 — ${firstTwo(text.split('\n'))}`;
  }
}

/** What the servant wrote itself is told whole. */
function wholeTitle({ act, title }: NotebookEntry): string | null {
  if (act === 'poem') return `시 「${title}」 를 썼다`;
  if (act === 'revise') return `예전에 쓴 「${title}」 를 다시 읽고 고쳐 썼다`;
  return act === 'jot' ? `수첩에 "${title}" 를 끄적였다` : null;
}

export const musingLine = (entry: NotebookEntry, now: number): string =>
  `- (${ageText(entry.at, now)}) ${musingText(entry)}`;

/** The same with every line of what the servant wrote. */
export function musingDetailLine(entry: NotebookEntry, now: number): string {
  const title = wholeTitle(entry);
  if (title === null) return musingLine(entry, now);
  const lines = entry.text.split('\n').map((line) => `  ${line}`);
  return [`- (${ageText(entry.at, now)}) ${title}:`, ...lines].join('\n');
}

/** The last two things of the last six hours. The entries come newest first. */
export const musingLines = (entries: readonly NotebookEntry[], now: number): readonly string[] =>
  entries
    .filter(({ at }) => now - at < 6 * 60 * minute)
    .slice(0, 2)
    .map((entry) => musingLine(entry, now));
