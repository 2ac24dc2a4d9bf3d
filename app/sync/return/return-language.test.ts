import { afterEach, expect, it, vi } from 'vitest';

import { makeTranslate, makeTranslationTable, translate } from './return-language';

const say = makeTranslate(
  makeTranslationTable(
    {
      일: ['Sun', '日', '日'],
      '{0}건 전부 {1}': ['{1} all {0} items', '{0}件すべてを{1}', '对全部{0}项执行{1}'],
    },
    {
      일: ['d', '日', '天'],
      'Not Important': ['Not Important', '重要でない', '不重要'],
      'REPORT NO.': ['REPORT NO.', 'レポート番号', '报告编号'],
    },
  ),
);

afterEach(() => vi.unstubAllGlobals());

/** A browser whose user chose one language here, and prefers others. */
function visit(stored: string | null, languages: readonly string[]): void {
  vi.stubGlobal('window', {});
  vi.stubGlobal('localStorage', { getItem: () => stored });
  vi.stubGlobal('navigator', { languages, language: 'pt-BR' });
}

it.each<[stored: string | null, languages: readonly string[], sunday: string]>([
  ['ja-JP', ['en'], '日'],
  ['fr', ['fr-FR', 'de', 'zh-Hant-TW', 'en'], '天'],
  [null, ['EN_us'], 'd'],
  [null, ['fr'], 'd'],
  [null, [], 'd'],
  ['ko', ['en'], '일'],
])('with %j chosen and %j preferred a day is %s', (stored, languages, sunday) => {
  visit(stored, languages);
  expect(say('일')).toBe(sunday);
});

it('outside a browser it speaks Korean', () => {
  vi.stubGlobal('window', undefined);
  expect(translate('일')).toBe('일');
});

it('fills in what it is given, and leaves alone what it does not know', () => {
  visit('en', []);
  expect(say('{0}건 전부 {1}', 3)).toBe('{1} all 3 items');
  expect(say('{0}건 전부 {1}', null, 'Keep')).toBe('Keep all  items');
  expect(say('{0}건 전부 {1}')).toBe('{1} all {0} items');
  expect(say('없는 글 {0}', 'a')).toBe('없는 글 a');
  const known = '로그인 대기 시간이 끝났습니다. Vesk 앱에서 다시 로그인해 주세요.';
  expect(translate(`  ${known}\n`)).toBe('  Sign-in timed out. Sign in again from the Vesk app.\n');
  visit('zh', []);
  expect(['Not Important', 'not important', 'NOT IMPORTANT', 'report no.'].map((key) => say(key))) //
    .toEqual(['不重要', '不重要', 'NOT IMPORTANT', 'report no.']);
});
