import { fieldsOf, type Fields } from '~/base/fields';

import type { WorkerScope } from './worker-scope';

// Shows what is told of coding agents' work while no page looks, and leads to it. The offline worker
// loads this script.

declare const self: WorkerScope;

self.addEventListener('push', (event) => {
  const message = readMessage(event.data);
  if (message?.kind !== 'vesk-work') return;
  const title = writtenOf(message.title) || 'Vesk 작업 알림';
  const id = writtenOf(message.id);
  event.waitUntil(
    self.registration.showNotification(title.slice(0, 160), {
      body: 'Vesk에서 작업 상태를 확인하세요.',
      // A newer notice of the same work takes the place of the older one.
      tag: `vesk-work-${id.slice(0, 100)}`,
      data: { url: '/zem' },
    }),
  );
});

const writtenOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

function readMessage(data: { json(): unknown } | null): Fields | null {
  try {
    return fieldsOf(data?.json());
  } catch {
    return null;
  }
}

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  const { url = '/' } = fieldsOf(event.notification.data);
  event.waitUntil(showWindow(ownAddress(String(url))));
});

/** The address, if it is one of this site, else the site's root. */
function ownAddress(url: string): string {
  const { origin } = self.location;
  const target = new URL(url, origin);
  return target.origin === origin ? target.href : `${origin}/`;
}

async function showWindow(address: string): Promise<void> {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const [first] = windows;
  if (!first) {
    await self.clients.openWindow(address);
    return;
  }
  const shown = await first.focus();
  // A window that was opened before the worker can't be led by it.
  await shown.navigate?.(address).catch(() => null);
}
