import { desktopShell } from '~/base/desktop-door';
import { phoneShell } from '~/base/phone-door';

/** Lets a plain browser keep the application, so that it starts without a network. */
export function registerServiceWorker(): void {
  // Only a build makes the worker.
  if (!import.meta.env.PROD || desktopShell() || phoneShell()) return;
  // Only pages with a safe address have `serviceWorker`.
  const { serviceWorker }: { readonly serviceWorker?: ServiceWorkerContainer } = navigator;
  serviceWorker
    ?.register('/offline.js', { scope: '/' })
    .catch((error: unknown) => console.warn('[vesk] 오프라인 준비 실패', error));
}
