import { modeScriptName, placeInMode } from '~/base/mode-errors';

import { buildModeApi, type ModeApi } from './mode-api';
import type { ModeRun } from './mode-run';

const noStart = 'main.js 가 export default 로 함수나 { onload } 를 내보내지 않아요';

/** Loads a plug-in's script into the page and starts it: from here on it can do all that Vesk can. */
export async function runScript(run: ModeRun, script: string): Promise<void> {
  const named = `\n//# sourceURL=${modeScriptName(run.folder)}`;
  const address = URL.createObjectURL(new Blob([script, named], { type: 'text/javascript' }));
  try {
    const file = await load(address, run.folder, script);
    if (!run.isOver) await start(run, file.default);
  } finally {
    URL.revokeObjectURL(address);
  }
}

async function load(
  address: string,
  folder: string,
  script: string,
): Promise<{ readonly default?: unknown }> {
  try {
    return await import(/* @vite-ignore */ address);
  } catch (error) {
    if (placeInMode(error)) throw error;
    const mistake = error instanceof SyntaxError ? misspelt(error) : misplacedImport(script);
    if (!mistake) throw error;
    const [reason, line] = mistake;
    throw new Error(`${reason} (${folder}/main.js:${line})`, { cause: error });
  }
}

type Mistake = readonly [reason: string, line: number];

/** A mistake in the writing. Only the event of an error that nobody caught tells its line. */
function misspelt(error: SyntaxError): Mistake {
  let line = 0;
  const hear = (event: ErrorEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    line = event.lineno;
  };
  window.addEventListener('error', hear, { capture: true });
  reportError(error);
  window.removeEventListener('error', hear, { capture: true });
  return [error.message, line];
}

const importedFile = /^\s*(?:import|export)\b[^'"()]*(['"])(.+?)\1/m;

/** Browsers only say that something could not be fetched. */
function misplacedImport(script: string): Mistake | undefined {
  const found = importedFile.exec(script);
  if (!found) return undefined;
  const line = script.slice(0, found.index + found[0].length).split('\n').length;
  return [`“${found[2]}” 를 가져올 수 없어요. 모드는 main.js 하나에 모두 담아야 해요`, line];
}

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
