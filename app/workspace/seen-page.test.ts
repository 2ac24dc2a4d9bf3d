import { expect, test } from 'vitest';

import type { WebPage } from '~/base/web-door';

import { describeWebPage, pageHost, searchQueryOf, webMentionPattern } from './seen-page';

const page: WebPage = {
  url: 'https://www.news.example.com/1',
  title: ' 오늘의\n"소식" ',
  selection: '',
  description: '하루를 “한눈에”',
  text: '첫  줄\t끝\n\n\n둘째 줄\n',
  cut: false,
};
const lead = '사용자가 Vesk 웹 탭에서 같이 보자고 띄운 페이지';

test.each([
  ['https://www.google.com/search?q=rust+book&hl=ko', 'rust book'],
  ['https://www.google.co.kr/search?q=고양이', '고양이'],
  ['https://news.google.com/search?q=a', 'a'],
  ['https://www.google.com/maps?q=a', ''],
  ['https://search.naver.com/search.naver?query=날씨', '날씨'],
  ['https://www.bing.com/search?q=b&query=c', 'b'],
  ['https://notgoogle.com/search?q=a', ''],
  ['https://example.com/search?q=a', ''],
  ['', ''],
])('at %s was searched for %j', (url, words) => expect(searchQueryOf(url)).toBe(words));

test('a site is called by its name', () => {
  expect(pageHost('https://www.m.example.com:80/a')).toBe('m.example.com');
  expect(pageHost('고양이')).toBe('');
});

test('servants are told where the page is, or also what stands there', () => {
  const head = `${lead}: news.example.com 의 페이지 — 제목: 오늘의 '소식'.`;
  expect(describeWebPage(null, true)).toBe('');
  expect(describeWebPage({ ...page, url: '' }, true)).toBe('');
  expect(describeWebPage(page, false)).toBe(head);
  expect(describeWebPage(page, true)).toBe(
    `${head}\n페이지 설명: 하루를 '한눈에'\n페이지에 적힌 것(앞부분):\n첫 줄 끝\n둘째 줄`,
  );
  const results = { ...page, url: 'https://www.bing.com/search?q=고양이', text: '' };
  expect(describeWebPage(results, true)).toBe(`${lead}: bing.com 검색 결과 — 검색어: 고양이.`);
});

test('a long selection leaves less room for the page', () => {
  const text = '글'.repeat(2_400);
  const told = describeWebPage(
    { ...page, description: '', selection: '말'.repeat(1_000), text },
    true,
  );
  expect(told.split('\n').slice(1)).toEqual([
    `사용자가 그 가운데 고른 글: ${'말'.repeat(800)}…`,
    '페이지에 적힌 것(앞부분만 — 뒤는 모른다):',
    `${'글'.repeat(1_600)}…`,
  ]);
  expect(describeWebPage({ ...page, text }, true)).toMatch(/\(앞부분\):\n글{2400}$/);
});

test.each([
  ['이거 어때?', true],
  ['이 글 봐 줘', true],
  ['이게 무슨 뜻이야', true],
  ['맞아?', true],
  ['맞아', false],
  ['안녕, 잘 잤어?', false],
])('%j is about the page: %s', (message, isAbout) =>
  expect(webMentionPattern.test(message)).toBe(isAbout),
);
