import { afterEach, expect, test, vi } from 'vitest';

import { setChatty } from '../chatter/chatty-switch';

afterEach(() => vi.unstubAllGlobals());

test('the user is asked once whether servants may notify, when they are to speak up', () => {
  const requestPermission = vi.fn(async () => 'default');
  vi.stubGlobal('Notification', { permission: 'default', requestPermission });
  setChatty('off');
  expect(requestPermission).not.toHaveBeenCalled();
  setChatty('on');
  setChatty('on');
  expect(requestPermission).toHaveBeenCalledOnce();
});
