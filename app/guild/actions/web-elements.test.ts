import { expect, test } from 'vitest';

import {
  elementLabels,
  fieldRefusal,
  firstResultLink,
  readWebElements,
  resolveElement,
  userOnlyReason,
} from './web-elements';
import type { WebAction } from './web-steps';

type Part = readonly [kind: 'link' | 'button' | 'input', label: string, more?: object];

const page = (...parts: readonly Part[]) =>
  readWebElements(
    parts.map(([kind, label, more], i) => ({ i, kind, label, visible: true, ...more })),
  );

const hidden = { visible: false };
const news = page(
  ['link', '홈', { href: 'https://a.kr/' }],
  ['link', '오늘의 뉴스', { href: 'https://a.kr/1' }],
  ['link', '뉴스 더보기', { href: 'https://a.kr/2' }],
  ['link', '공지사항', { href: 'https://a.kr/3' }],
  ['link', '공지', { ...hidden, href: 'https://a.kr/4' }],
  ['link', '공지', { href: 'https://a.kr/5' }],
  ['button', '크게 보기'],
  ['button', '작게 보기'],
  ['input', '', hidden],
  ['input', '이름'],
  ['input', '무엇이든', { field: 'search' }],
);

test.each<[WebAction['action'], target: string, found: number | string]>([
  ['click', '두 번째 기사', 2],
  ['click', '첫 링크', 1],
  ['click', '2번 버튼', 7],
  ['click', '9번째', ''],
  ['click', '공지', 5],
  ['click', '「오늘의 뉴스」 기사', 1],
  ['click', '뉴스', '오늘의 뉴스/뉴스 더보기'],
  ['click', '없는 것', ''],
  ['click', '…', ''],
  ['type', '', 10],
  ['type', '검색창', 10],
  ['type', '이름', 9],
  ['type', '주소', ''],
])('to %s "%s" means %s', (action, target, found) => {
  const resolved = resolveElement(news, { action, target });
  expect('element' in resolved ? resolved.element.i : resolved.candidates.join('/')).toBe(found);
});

test('by itself a servant takes the first that fits', () => {
  const found = resolveElement(news, { action: 'click', target: '뉴스' }, true);
  expect(found).toMatchObject({ element: { i: 1 } });
  expect(elementLabels(news).slice(0, 5)).toEqual([
    '홈',
    '오늘의 뉴스',
    '뉴스 더보기',
    '공지사항',
    '공지',
  ]);
});

test.each<[...Part, reason: string]>([
  ['link', '보고서', { download: true }, '파일을 내려받는'],
  ['button', '계속', { submit: 'login' }, '로그인 단추'],
  ['button', '계속', { submit: 'form' }, '폼을 보내는'],
  ['button', 'Proceed to Checkout', {}, '"Proceed to Checkout" 는 돈'],
  ['link', '회원가입', {}, '"회원가입" 는 돈'],
  ['button', '더 보기', {}, ''],
  ['input', '암호', { field: 'password' }, '비밀번호 칸'],
  ['input', '번호', { field: 'payment' }, '카드 정보 칸'],
])('of %s "%s" %o the user hears "%s"', (kind, label, more, reason) => {
  const [element] = page([kind, label, more]);
  if (!element) throw new Error();
  const told = kind === 'input' ? fieldRefusal(element) : userOnlyReason(element);
  expect(told.startsWith(reason) && (told === '') === (reason === '')).toBe(true);
});

test.each([
  ['https://www.google.com/url?q=https://vesk.kr/a&x=1', 'https://vesk.kr/a'],
  ['https://www.google.co.kr/goto?url=abc', 'https://www.google.co.kr/goto?url=abc'],
  ['https://vesk.kr/', 'https://vesk.kr/'],
  ['https://www.google.com/search?q=a', null],
  ['https://www.google.com/url?q=https://maps.google.com/', null],
  ['https://m.youtube.com/watch', null],
  ['javascript:alert(1)', null],
])('the result behind %s is %s', (href, address) => {
  const link = { href, visible: true, kind: 'link', i: 1 };
  const short = { ...link, label: '짧다', href: 'https://short.kr/' };
  const elements = readWebElements([short, { ...link, label: '읽을 만한 글 하나' }]);
  expect(firstResultLink(elements)).toBe(address);
});
