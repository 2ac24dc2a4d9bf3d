import { afterEach, expect, test, vi } from 'vitest';

import { deviceChoice } from './device-choice';

const key = 'test-choice';
afterEach(() => localStorage.removeItem(key));

test('a choice is written at once, and all windows hear of it', () => {
  const choice = deviceChoice(key, ['off', 'on'], 'on');
  const heard = vi.fn();
  const stop = choice.subscribe(heard);
  choice.set('off');
  expect([localStorage.getItem(key), choice.get()]).toEqual(['off', 'off']);
  localStorage.setItem(key, 'perhaps');
  expect(choice.get()).toBe('on');
  window.dispatchEvent(new StorageEvent('storage', { key }));
  window.dispatchEvent(new StorageEvent('storage', { key: 'another' }));
  stop();
  choice.set('off');
  expect(heard).toHaveBeenCalledTimes(2);
});
