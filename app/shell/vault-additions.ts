import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { vaultState } from '~/vault/session';

/** What only some vaults bring along, by the place where it lies. */
const additions = [
  {
    files: /^\.vesk\/(appearance\.json$|themes\/|snippets\/)/,
    start: async () => (await import('~/workspace/look/appearance')).startAppearance(),
  },
  {
    files: /^\.vesk\/modes\/[^/]+\/manifest\.json$/,
    start: async () => (await import('./modes/run-modes')).startModes(),
  },
];

/** Fetches the themes' and the plug-ins' machinery as soon as the open vault has any, and starts it. */
export function startVaultAdditions(): void {
  for (const { files, start } of additions) {
    let seen: readonly string[] = [];
    let isStarting = false;
    const stop = vaultState.subscribe(() => {
      const { phase, files: paths } = vaultState.get();
      if (phase !== 'ready' || paths === seen || isStarting) return;
      seen = paths;
      if (!paths.some((path) => files.test(path))) return;
      isStarting = true;
      start().then(stop, (error: unknown) => {
        // The next change of the files tries again.
        isStarting = false;
        appLog('warn', '모드', `볼트에 딸린 모양과 모드를 준비하지 못했다 — ${errorText(error)}`);
      });
    });
  }
}
