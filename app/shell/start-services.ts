import { appLog } from '~/base/app-log';
import { minute } from '~/base/durations';
import { errorText, isFileMissing } from '~/base/error-text';
import { onPhoneLayout } from '~/ui/phone-width';
import { vaultState } from '~/vault/session';

/** Something that works behind the screens until the page ends. */
export interface Service {
  /** Asked at the start, and again whenever the open vault or the width of the screen changes. */
  readonly when: () => boolean;
  /** Called once. What has to be fetched for it is fetched here. */
  readonly start: () => unknown;
}

/** Before services are tried again whose files didn't come, in ms. Each further pause is twice as long … */
const firstPause = 3_000;
/** … up to this one. */
const longestPause = minute;

/** Starts the services whose time has come, in their order, and the others as soon as it comes. */
export function startServices(services: readonly Service[]): void {
  const waiting = new Set(services);
  let pause = firstPause;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // One pause for all, since they fail together.
  const lookLater = () => {
    if (timer !== undefined) return;
    timer = setTimeout(() => {
      timer = undefined;
      look();
    }, pause);
    pause = Math.min(longestPause, pause * 2);
  };
  const look = () => {
    for (const service of [...waiting].filter(({ when }) => when())) {
      waiting.delete(service);
      const started = service.start();
      if (!(started instanceof Promise)) continue;
      started.catch((error: unknown) => {
        // The next change tries again.
        waiting.add(service);
        // Nothing may change for hours, but a line that broke off comes back.
        if (isFileMissing(error)) lookLater();
        appLog('warn', '화면', `일부 기능을 준비하지 못했다 — ${errorText(error)}`);
      });
    }
  };
  look();
  vaultState.subscribe(look);
  onPhoneLayout(look);
}

export const always = (): boolean => true;

/** Holds while a vault with such files is open. */
export function vaultHas(file: RegExp): () => boolean {
  let seen: readonly string[] = [];
  let isThere = false;
  return () => {
    const { phase, files } = vaultState.get();
    if (phase !== 'ready') return false;
    if (files !== seen) isThere = files.some((path) => file.test(path));
    seen = files;
    return isThere;
  };
}
