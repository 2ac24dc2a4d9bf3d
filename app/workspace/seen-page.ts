import type { WebPage } from '~/base/web-door';

const lead = '사용자가 Vesk 웹 탭에서 같이 보자고 띄운 페이지';

/** How much of a page servants are given, in characters. The selection comes out of the same budget. */
const pageBudget = 2_400;
const longestSelection = 800;

/** The words that show that a message is about the page in the web tab. */
export const webMentionPattern = new RegExp(
  [
    '이거|이건|이게|요거|여기|저거',
    '이\\s*(?:글|페이지|사이트|기사|영상|사진|그림|내용|부분|문단|표|댓글)',
    '페이지|사이트|웹|기사|링크|검색|읽어|읽었',
    '봐\\s*(?:봐|줘)|보여|봤어|보고\\s*있',
    '어때|어떻|요약|정리|줄여|설명|번역|해석',
    '무슨\\s*(?:내용|말|뜻)|뭐(?:라고|래|라는)|뭔\\s*(?:말|뜻)',
    '같이\\s*보|이해|맞아\\?|진짜야|사실이야',
  ].join('|'),
);

const parse = (url: string): URL | null => (URL.canParse(url) ? new URL(url) : null);

/** The site's name as people say it, or "" for what is no address. */
export const pageHost = (url: string): string => parse(url)?.hostname.replace(/^www\./, '') ?? '';

/** Google's own hosts, of any country. */
export const googleHost = /(?:^|\.)google\.[a-z]{2,3}(?:\.[a-z]{2})?$/;

/** What was searched for when the address is a page of search results, else "". */
export function searchQueryOf(url: string): string {
  const host = pageHost(url);
  const address = parse(url);
  const field = (name: string) => address?.searchParams.get(name) || '';
  if (googleHost.test(host)) return address?.pathname === '/search' ? field('q') : '';
  return host === 'search.naver.com' || host === 'bing.com' ? field('q') || field('query') : '';
}

/** On one line, and without the quotes that a servant's prompt sets around texts. */
const tidy = (text: string): string => text.replace(/\s+/g, ' ').replace(/["“”]/g, "'").trim();

const cut = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length).trimEnd()}…` : text;

function headOf({ url, title }: WebPage): string {
  const host = pageHost(url);
  const words = tidy(searchQueryOf(url));
  if (words) return `${host} 검색 결과 — 검색어: ${cut(words, 80)}`;
  const shown = cut(tidy(title), 120);
  return `${host} 의 페이지${shown && ` — 제목: ${shown}`}`;
}

/** What a servant is told of the page: where it is, or with `long` also what stands there. */
export function describeWebPage(page: WebPage | null, long: boolean): string {
  if (!page?.url) return '';
  const lines = [`${lead}: ${headOf(page)}.`];
  if (!long) return lines.join('');

  const selection = tidy(page.selection);
  const description = searchQueryOf(page.url) ? '' : tidy(page.description);
  if (selection) lines.push(`사용자가 그 가운데 고른 글: ${cut(selection, longestSelection)}`);
  if (description) lines.push(`페이지 설명: ${cut(description, 240)}`);
  const budget = pageBudget - Math.min(selection.length, longestSelection);
  const text = page.text
    .replace(/[ \t]+/g, ' ')
    .replace(/\n{2,}/g, '\n')
    .trim();
  if (text) {
    const isPart = page.cut || text.length > budget;
    lines.push(
      `페이지에 적힌 것(${isPart ? '앞부분만 — 뒤는 모른다' : '앞부분'}):`,
      cut(text, budget),
    );
  }
  return lines.join('\n');
}
