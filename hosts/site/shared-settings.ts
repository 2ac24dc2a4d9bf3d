import { homedir } from 'node:os';
import { join } from 'node:path';

type Environment = Readonly<Record<string, string | undefined>>;

/** Where Vesk keeps what is this user's on this computer. */
export function userFolder(env: Environment): string {
  if (env.VESK_HOME) return env.VESK_HOME;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Vesk');
  if (process.platform === 'win32' && env.APPDATA) return join(env.APPDATA, 'Vesk');
  return join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'vesk');
}

/** The site's public address; without one it is on this computer. Fails with a sentence for whoever starts it. */
export function siteAddress(env: Environment, port: number): string {
  const address = env.VESK_SITE || `http://localhost:${port}`;
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !/^https?:$/.test(url.protocol) || url.pathname !== '/') {
    throw new Error('VESK_SITE must be an address without a path, such as https://vesk.example.');
  }
  return address;
}
