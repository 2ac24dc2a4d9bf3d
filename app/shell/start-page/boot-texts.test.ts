import { expect, test } from 'vitest';

import { bootText, chooseBootLanguage } from './boot-texts';

test.each([
  [['zh-TW', 'ko'], 'zh'],
  [[null, 'JA_jp', 'ko'], 'ja'],
  [['korean', 'kr', 'ko-KR'], 'ko'],
  [['de'], 'en'],
])('of the wishes %j the start page speaks %s', (wishes, language) => {
  expect(chooseBootLanguage(wishes)).toBe(language);
});

test('texts without a translation stay as they are', () => {
  expect(bootText('다시 불러오기', 'zh')).toBe('重新加载');
  expect(bootText('다시 불러오기', 'ko')).toBe('다시 불러오기');
  expect(bootText('#root 가 없습니다', 'en')).toBe('#root 가 없습니다');
});
