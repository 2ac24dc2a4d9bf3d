import { readVaultText } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';

/** A file that makes a plug-in what it is: its folder's name, then its own. */
export const modeFile = /^\.vesk\/modes\/([^/]+)\/(manifest\.json|main\.js|styles\.css)$/;

/** The code of a plug-in. */
export interface ModeSource {
  readonly script: string;
  readonly styles: string | null;
  /** Differs once one of the files was edited. */
  readonly stamp: string;
}

export const missingScript = 'main.js 가 없어요';

export async function readModeSource(folder: string, session: VaultSession): Promise<ModeSource> {
  const [script, styles] = await Promise.all([
    readVaultText(`.vesk/modes/${folder}/main.js`, session),
    readVaultText(`.vesk/modes/${folder}/styles.css`, session).catch(() => null),
  ]);
  if (!script) throw new Error(missingScript);
  return {
    script: script.text,
    styles: styles?.text ?? null,
    stamp: `${script.hash}|${styles?.hash ?? ''}`,
  };
}
