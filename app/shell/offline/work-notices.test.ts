import { afterAll, beforeAll, expect, test, vi } from 'vitest';

const origin = 'https://vesk.example';

interface Notice {
  readonly title: string;
  readonly tag?: string;
  readonly data?: unknown;
}

/** What browsers do around the script. */
const listeners = new Map<string, (event: Record<string, unknown>) => void>();
const shown: Notice[] = [];
const steps: string[] = [];
const openWindow = {
  async focus() {
    steps.push('focus');
    return this;
  },
  async navigate(url: string) {
    steps.push(`navigate ${url}`);
    return null;
  },
};
let windows: readonly (typeof openWindow)[] = [];

beforeAll(async () => {
  vi.stubGlobal('self', {
    location: { origin },
    registration: {
      showNotification: async (title: string, options: Omit<Notice, 'title'>) =>
        void shown.push({ title, ...options }),
    },
    clients: {
      matchAll: async () => windows,
      openWindow: async (url: string) => void steps.push(`open ${url}`),
    },
    addEventListener: listeners.set.bind(listeners),
  });
  await import('./work-notices');
});

afterAll(() => vi.unstubAllGlobals());

async function fire(name: string, event: Record<string, unknown>): Promise<void> {
  const work: unknown[] = [];
  listeners.get(name)?.({ ...event, waitUntil: (promise: unknown) => work.push(promise) });
  await Promise.all(work);
}

test.each<[message: string, notice: Notice | undefined]>([
  ['{"kind":"vesk-work","title":"정리 끝","id":7}', { title: '정리 끝', tag: 'vesk-work-7' }],
  [
    JSON.stringify({ kind: 'vesk-work', title: '가'.repeat(300), id: 'a'.repeat(300) }),
    { title: '가'.repeat(160), tag: `vesk-work-${'a'.repeat(100)}` },
  ],
  ['{"kind":"vesk-work"}', { title: 'Vesk 작업 알림', tag: 'vesk-work-' }],
  ['{"kind":"other","title":"아니"}', undefined],
  ['정리 끝', undefined],
  ['null', undefined],
])('the message %s is told', async (message, notice) => {
  shown.length = 0;
  await fire('push', { data: { json: () => JSON.parse(message) } });
  expect(shown).toEqual(
    notice ? [{ ...notice, body: 'Vesk에서 작업 상태를 확인하세요.', data: { url: '/zem' } }] : [],
  );
});

test.each([
  ['an open window', true, '/zem', ['focus', `navigate ${origin}/zem`]],
  ['a new window', false, '/zem', [`open ${origin}/zem`]],
  ['nothing elsewhere', false, 'https://elsewhere.example/zem', [`open ${origin}/`]],
])('a pressed notice leads to %s', async (_case, isOpen, url, expected) => {
  steps.length = 0;
  windows = isOpen ? [openWindow] : [];
  const close = vi.fn<() => void>();
  await fire('notificationclick', { notification: { close, data: { url } } });
  expect(close).toHaveBeenCalled();
  expect(steps).toEqual(expected);
});
