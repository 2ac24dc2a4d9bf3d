import { expect, test } from 'vitest';

import { typedAddress } from './web-address';

test.each([
  ['https://example.com/a?b=c#d', 'https://example.com/a?b=c#d'],
  [' HTTP://example.com ', 'HTTP://example.com'],
  ['example.com', 'https://example.com'],
  ['ko.example.org/위키/고양이?x', 'https://ko.example.org/위키/고양이?x'],
  ['한글.한국', 'https://한글.한국'],
  ['localhost:3000/a', 'http://localhost:3000/a'],
  ['127.0.0.1:80', 'http://127.0.0.1:80'],
  ['[::1]:8080', 'http://[::1]:8080'],
])('%j opens a page', (text, address) => expect(typedAddress(text)).toBe(address));

test.each([
  'file:///etc/passwd',
  'view-source:https://example.com',
  'javascript:alert(1)',
  'data:text/html,a.com',
  'chrome://settings',
  'http://',
  '3.14',
  '고양이',
  'example.com 후기',
  'someone@example.com',
  'example.com:99999',
  '',
])('%j is searched for', (text) => expect(typedAddress(text)).toBeUndefined());
