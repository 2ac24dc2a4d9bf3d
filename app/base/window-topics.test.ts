import { afterEach, expect, test, vi } from 'vitest';

import type { VeskDesktop } from './desktop-door';
import { publishTopic, subscribeTopic } from './window-topics';

afterEach(() => {
  globalThis.veskDesktop = undefined;
});

test('a window hears its topics, beginning with what was said last, and only the main one speaks', () => {
  let tell: Parameters<NonNullable<VeskDesktop['onState']>>[0] = () => {};
  const publish = vi.fn(async () => {});
  const shell: VeskDesktop = {
    ready: async () => {},
    close: async () => {},
    publish,
    onState(listener) {
      tell = listener;
      return () => undefined;
    },
  };
  publishTopic('speech', 0);
  globalThis.veskDesktop = shell;
  const first = vi.fn();
  const stop = subscribeTopic('speech', first);
  tell({ topic: 'speech', value: 1 });
  tell({ topic: 'mouth', value: 2 });
  stop();
  tell({ topic: 'speech', value: 3 });
  const second = vi.fn();
  subscribeTopic('speech', second);
  expect([first.mock.calls, second.mock.calls]).toEqual([[[1]], [[3]]]);

  publishTopic('speech', 4);
  globalThis.veskDesktop = { ...shell, view: { kind: 'caption' } };
  publishTopic('speech', 5);
  expect(publish.mock.calls).toEqual([['speech', 4]]);
});
