import { expect, it } from 'vitest';

import { bridgeErrorText, errorText, isFileChanged } from './error-text';

it.each([
  [new Error('FILE_CHANGED: a.md'), '그사이 다른 곳에서 파일이 바뀌었어요. 다시 시도해 주세요.'],
  [
    new DOMException('The quota…', 'QuotaExceededError'),
    '저장 공간이 모자랍니다. 공간을 비운 뒤 다시 시도해 주세요.',
  ],
  [new DOMException('Something else', 'UnknownError'), 'Something else'],
  [new Error('이름이 비었어요'), '이름이 비었어요'],
  ['글', '글'],
])('%s reaches the user in their words', (error, text) => {
  expect(errorText(error)).toBe(text);
});

it.each([
  ["Error invoking remote method 'vault:write': FILE_CHANGED: a.md", true],
  ["Error invoking remote method 'vault:write': Error: 끊어졌습니다", false],
  ['이 글은 FILE_CHANGED 에 대한 것', false],
])('behind the bridge, %j is a changed file: %s', (message, isChanged) => {
  expect(isFileChanged(bridgeErrorText(new Error(message)))).toBe(isChanged);
});
