import { buildModeApi, type ModeApi } from './mode-api';
import type { ModeRun } from './mode-run';

const noStart = 'main.js 가 export default 로 함수나 { onload } 를 내보내지 않아요';

/** Loads a plug-in's script into the page and starts it: from here on it can do all that Vesk can. */
export async function runScript(run: ModeRun, script: string): Promise<void> {
  const address = URL.createObjectURL(
    new Blob([script, sourceName(run.folder)], { type: 'text/javascript' }),
  );
  try {
    const file: { readonly default?: unknown } = await import(/* @vite-ignore */ address);
    if (!run.isOver) await start(run, file.default);
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** Names the script for error messages and debuggers. White space would end the name. */
const sourceName = (folder: string): string =>
  `\n//# sourceURL=vesk-mode://${folder.replaceAll(/\s/g, encodeURIComponent)}/main.js`;

async function start(run: ModeRun, mode: unknown): Promise<void> {
  const api = buildModeApi(run);
  if (typeof mode === 'function') {
    const cleanUp: unknown = await mode(api);
    if (typeof cleanUp === 'function') run.keep(() => cleanUp());
    return;
  }
  if (!isLoadable(mode)) throw new Error(noStart);
  await mode.onload(api);
  run.keep(() => mode.onunload?.());
}

interface Loadable {
  onload(api: ModeApi): unknown;
  onunload?(): unknown;
}

const isLoadable = (mode: unknown): mode is Loadable =>
  typeof mode === 'object' &&
  mode !== null &&
  'onload' in mode &&
  typeof mode.onload === 'function';
