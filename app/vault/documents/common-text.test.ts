import { expect, test } from 'vitest';

import { commonText } from './common-text';

const file = '하나\n둘\n셋';
const sent = '하나\n둘과 반\n셋';
const written = (...numbers: readonly number[]) => ({ run: '이번', numbers: new Set(numbers) });

test.each([
  ['nothing was sent', [], '하나\n다른 줄\n셋', null, file],
  ['the file holds what was sent', [sent], sent, null, sent],
  ['a shell noted it, and others changed it', [sent], '하나\n셋', written(1), sent],
  [
    'of two texts the last that arrived counts',
    [sent, `${sent}\n넷`],
    '하나',
    written(1, 2),
    `${sent}\n넷`,
  ],
  ['the same shell noted nothing', [sent], '하나\n셋', written(), file],
  ['nobody changed the file', [sent], file, null, file],
  ['all of it is there, and more', [sent], `${sent}\n넷`, null, sent],
  ['what it took out still stands there', [sent], `${file}\n넷`, null, file],
  ['nothing of it is there', [sent], '하나\n셋', null, file],
  ['nothing of it is there but what it copied', [`${file}\n둘`], `${file}\n넷`, null, file],
  ['a program added behind it', [sent], `${sent}의 반\n넷`, null, sent],
  ['nobody can tell', [sent], '하나\n반\n셋', null, null],
  ['nor can another run of the shell', [sent], '반\n셋', { ...written(), run: '다음' }, null],
])('%s', (_case, texts, found, notes, common) => {
  const unanswered = texts.map((text, index) => ({ number: index + 1, run: '이번', text }));
  expect(commonText({ file, unanswered }, found, notes)).toBe(common);
});
