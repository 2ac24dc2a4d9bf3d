import { desktopShell } from '~/base/desktop-door';
import { bridgeErrorText, errorText } from '~/base/error-text';
import { fieldsOf, textOf } from '~/base/fields';
import { createStore } from '~/base/store';
import type { WebPage, WebTabState } from '~/base/web-door';

/** Where the user's web tab is. It begins empty: there is no page before somebody opens an address. */
export const webTabStore = createStore<WebTabState>({
  url: '',
  title: '',
  back: false,
  forward: false,
  loading: false,
});

/** What was read last of the page that the user looks at. Null while the web stage isn't shown. */
export const seenPageStore = createStore<WebPage | null>(null);

export const hasWebBridge = (): boolean => desktopShell()?.web !== undefined;

/** Works the web tab. With `play: true` it is the page on which servants browse by themselves. */
export async function webCall(
  operation: string,
  input?: Readonly<Record<string, unknown>>,
): Promise<unknown> {
  const web = desktopShell()?.web;
  if (!web) throw new Error('웹 탭은 데스크톱 앱에서만 열려요.');
  return web(operation, input);
}

/** What a failure of the web tab says to the user. */
export const webErrorText = (error: unknown): string => errorText(bridgeErrorText(error));

/** Keeps what the shell says of the user's page. */
export function keepWebState(answer: unknown): void {
  const { url, title, back, forward, loading } = fieldsOf(answer);
  if (typeof url !== 'string') return;
  webTabStore.set({
    url,
    title: typeof title === 'string' ? title : '',
    back: back === true,
    forward: forward === true,
    loading: loading === true,
  });
}

const move = async (operation: string, input?: Readonly<Record<string, unknown>>) =>
  keepWebState(await webCall(operation, input));

/** Opens an address. What is none is searched for. */
export const goToPage = (url: string): Promise<void> => move('go', { url });
export const searchWeb = (words: string): Promise<void> => move('go', { url: words, search: true });
export const webBack = (): Promise<void> => move('back');
export const webForward = (): Promise<void> => move('forward');
export const webReload = (): Promise<void> => move('reload');
export const webStop = (): Promise<void> => move('stop');

/** Reads the user's page anew. Never fails: what can't be read isn't seen. */
export async function readWebPage(): Promise<void> {
  const { url, title, selection, description, text, cut } = fieldsOf(
    await webCall('read').catch(() => null),
  );
  seenPageStore.set(
    // Where a site doesn't answer, the browser shows a page of its own.
    typeof url === 'string' && /^https?:/.test(url)
      ? {
          url,
          title: textOf(title),
          selection: textOf(selection),
          description: textOf(description),
          text: textOf(text),
          cut: cut === true,
        }
      : null,
  );
}

const readingInterval = 15_000;

/** Follows the user's page and reads it, until it is stopped: then nobody sees the page any more. */
export function watchWebPage(): () => void {
  const shell = desktopShell();
  if (!hasWebBridge()) return () => undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isWatching = true;
  const read = () =>
    void readWebPage().then(() => {
      if (!isWatching) seenPageStore.set(null);
    });
  const readIn = (delay: number) => {
    clearTimeout(timer);
    if (isWatching) timer = setTimeout(read, delay);
  };
  const stopListening = shell?.onWeb?.(({ event, payload }) => {
    if (event !== 'state') return;
    const before = webTabStore.get();
    keepWebState(payload);
    const now = webTabStore.get();
    if (before.loading && !now.loading) readIn(800);
    else if (before.url !== now.url) readIn(1_500);
  });
  move('state').then(
    () => readIn(300),
    () => undefined,
  );
  const interval = setInterval(read, readingInterval);
  return () => {
    isWatching = false;
    stopListening?.();
    clearTimeout(timer);
    clearInterval(interval);
    seenPageStore.set(null);
  };
}
