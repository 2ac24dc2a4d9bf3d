import type { ShellBridge } from './desktop-door';
import { bridgeErrorText } from './error-text';

declare global {
  var veskServant: ShellBridge | undefined;
  var zem: ShellBridge | undefined;
}

/** The shell's host for models, voices and what servants perceive, or nothing outside the desktop. */
export const servantHost = (): ShellBridge | undefined => globalThis.veskServant;

/** The bridge to agents that run as programs of their own. Only the desktop's main window has it. */
export const engineHost = (): ShellBridge | undefined => globalThis.zem;

/** What the user reads where a feature can't work. */
export interface HostWords {
  /** There is no host. */
  readonly missing?: string;
  /** The shell still runs from before the feature. */
  readonly outdated?: string;
}

/** Asks the servant host. A failure is a sentence for the user. */
export async function askHost(
  operation: string,
  input: Readonly<Record<string, unknown>> = {},
  { missing = '데스크톱 앱에서만 돼요.', outdated }: HostWords = {},
): Promise<unknown> {
  const host = servantHost();
  if (!host) throw new Error(missing);
  try {
    return await host.request(operation, input);
  } catch (error) {
    if (outdated && String(error).includes('지원하지 않는 서번트 명령')) {
      throw new Error(outdated, { cause: error });
    }
    throw bridgeErrorText(error);
  }
}
