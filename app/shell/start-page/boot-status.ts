import { minute } from '~/base/durations';

import { bootLanguage, bootText } from './boot-texts';

const slowAfter = 4_000;
const lateAfter = 20_000;

/** What the entry reports when the application can't start. */
export interface BootError {
  readonly message: string;
  /** True when a file could not be fetched, so that loading the page again may help. */
  readonly retry: boolean;
}

declare global {
  interface WindowEventMap {
    'vesk:boot-ready': Event;
    'vesk:boot-error': CustomEvent<BootError>;
  }
}

/**
 * Follows the start of the application: shows it when it is ready, says so when it is slow, and turns a
 * failure into a sentence and a button that reloads. Whatever comes first, ready or failed, is final.
 */
export function watchBoot(): void {
  const root = document.documentElement;
  const language = bootLanguage();
  root.lang = language === 'zh' ? 'zh-CN' : language;

  const box = statusBox();
  let finished = false;
  let failed = false;
  let reconnecting = false;

  let timer = setTimeout(() => {
    const wait = '시작이 지연되고 있습니다. 잠시 기다리거나 다시 불러와 주세요.';
    box.show('Vesk를 불러오는 중입니다.', wait, 'busy');
    timer = setTimeout(box.offerReload, lateAfter);
  }, slowAfter);

  const onReady = () => {
    if (failed) return;
    finished = true;
    clearTimeout(timer);
    root.removeAttribute('data-storage-loading');
    box.remove();
    window.removeEventListener('vesk:boot-ready', onReady);
    window.removeEventListener('vesk:boot-error', onBootError);
    window.removeEventListener('error', onResourceError, true);
  };
  const fail = (message: string, retry: boolean) => {
    if (finished) return;
    failed = true;
    clearTimeout(timer);
    if (!reconnecting) box.show('Vesk를 불러오지 못했습니다.', message, 'failed');
    if (retry || isOverlayWindow()) void reconnect();
  };
  const onBootError = ({ detail }: CustomEvent<BootError | null>) =>
    fail(detail?.message || '앱 초기화 중 오류가 발생했습니다.', detail?.retry ?? false);
  const onResourceError = ({ target }: Event) => {
    const path = failedFile(target);
    if (path) fail(bootText('화면 파일을 받지 못했습니다: ') + path, true);
  };
  window.addEventListener('vesk:boot-ready', onReady);
  window.addEventListener('vesk:boot-error', onBootError);
  window.addEventListener('error', onResourceError, true);

  /** Reloads once the server on this computer answers again; a distant site is left in peace. */
  async function reconnect(): Promise<void> {
    if (reconnecting) return;
    if (!isLocalAddress()) {
      if (!isOverlayWindow()) return;
      reconnecting = true;
      await delay(10_000);
      location.reload();
      return;
    }
    const wait = claimReload();
    if (wait === undefined) return;
    reconnecting = true;
    await delay(wait);
    const promise = '연결이 돌아오면 화면을 한 번 다시 불러옵니다.';
    box.show('개발 서버에 다시 연결하는 중입니다.', promise, 'busy');
    for (let attempt = 0; attempt < 15 || isOverlayWindow(); attempt++) {
      await delay(1_000);
      if (await serverAnswers()) {
        location.reload();
        return;
      }
    }
    const advice = '개발 서버가 실행 중인지 확인한 뒤 다시 불러와 주세요.';
    box.show('개발 서버에 연결하지 못했습니다.', advice, 'failed');
  }
}

/** The one box in which the start page speaks. It is made when there is something to say. */
function statusBox() {
  let box: HTMLElement | undefined;
  const heading = document.createElement('h1');
  const paragraph = document.createElement('p');
  let removed = false;

  const create = () => {
    const reload = document.createElement('button');
    reload.type = 'button';
    reload.textContent = bootText('다시 불러오기');
    reload.addEventListener('click', () => location.reload());
    const created = document.createElement('div');
    created.id = 'veskBootStatus';
    created.lang = document.documentElement.lang;
    created.setAttribute('aria-live', 'polite');
    created.append(heading, paragraph, reload);
    document.body.append(created);
    return created;
  };
  const show = (title: string, text: string, look: 'busy' | 'failed') => {
    if (removed || isOverlayWindow()) return;
    if (!document.body) {
      document.addEventListener('DOMContentLoaded', () => show(title, text, look), { once: true });
      return;
    }
    box ??= create();
    box.classList.toggle('is-busy', look === 'busy');
    heading.textContent = bootText(title);
    paragraph.textContent = bootText(text);
  };
  return {
    show,
    offerReload: () => box?.classList.add('is-late'),
    remove: () => {
      removed = true;
      box?.remove();
    },
  };
}

/** The desktop's character and captions lie over other windows: they never show a box. */
const isOverlayWindow = () => ['mascot', 'caption'].includes(window.veskDesktop?.view?.kind ?? '');

const isLocalAddress = () => ['localhost', '127.0.0.1', '[::1]', '::1'].includes(location.hostname);

const delay = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** The path of a script or style sheet of this site that did not arrive. */
function failedFile(target: EventTarget | null): string | undefined {
  const address =
    target instanceof HTMLScriptElement
      ? target.src
      : target instanceof HTMLLinkElement && target.relList.contains('stylesheet')
        ? target.href
        : '';
  if (!address) return undefined;
  const { origin, pathname } = new URL(address, location.href);
  return origin === location.origin ? pathname : undefined;
}

/**
 * Notes that this window is about to reload itself, and says how long it must wait before; nothing when
 * it did so lately or can't remember, since it might then reload without end.
 */
function claimReload(): number | undefined {
  const key = 'vesk:boot-recovery-at';
  const gap = isOverlayWindow() ? 5_000 : minute;
  try {
    const now = Date.now();
    const wait = gap - (now - (Number(sessionStorage.getItem(key)) || 0));
    if (wait > 0 && !isOverlayWindow()) return undefined;
    sessionStorage.setItem(key, String(now + Math.max(0, wait)));
    return Math.max(0, wait);
  } catch {
    return undefined;
  }
}

async function serverAnswers(): Promise<boolean> {
  try {
    const answer = await fetch('/alive.js', {
      cache: 'no-store',
      signal: AbortSignal.timeout(1_500),
    });
    const isScript = /javascript/.test(answer.headers.get('content-type') ?? '');
    if (answer.ok && isScript) {
      await answer.text();
      return true;
    }
    await answer.body?.cancel();
    return false;
  } catch {
    return false;
  }
}
