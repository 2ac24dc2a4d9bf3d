import { errorText } from '~/base/error-text';

import { notice } from './notices';

/** Does what a button or a command is there for. A failure is told under the name that was pressed. */
export async function runAction(name: string, run: () => unknown): Promise<void> {
  try {
    await run();
  } catch (error) {
    notice(`${name} — ${errorText(error)}`, { tone: 'error' });
  }
}
