import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

export interface GoogleSettings {
  /** Its OpenID address. */
  readonly site: string;
  readonly clientId: string;
  readonly secret: string;
}

export interface SiteSettings {
  /** The public address, such as "https://vesk.example". */
  readonly address: string;
  /** The folder of the database and its key file. */
  readonly data: string;
  /** A mail server's address or a folder for mails; without it the site sends none. */
  readonly mail?: string | undefined;
  readonly google?: GoogleSettings | undefined;
  /** Whether a proxy of our own says where requests come from. */
  readonly hasProxy: boolean;
}

/** What the environment says. Fails with a sentence for whoever runs the site. */
export function readSettings(
  env: Readonly<Record<string, string | undefined>>,
  port: number,
): SiteSettings {
  const address = env.VESK_SITE || `http://localhost:${port}`;
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !/^https?:$/.test(url.protocol) || url.pathname !== '/') {
    throw new Error('VESK_SITE must be an address without a path, such as https://vesk.example.');
  }
  return {
    address,
    data: resolve(env.VESK_DATA || join(userFolder(env), 'site')),
    mail: env.VESK_MAIL || undefined,
    google: readGoogle(env),
    hasProxy: env.VESK_PROXY === '1',
  };
}

function readGoogle(env: Readonly<Record<string, string | undefined>>): GoogleSettings | undefined {
  if (!env.VESK_GOOGLE) return undefined;
  const [clientId, secret] = env.VESK_GOOGLE.split(':');
  if (!clientId || !secret) {
    throw new Error('VESK_GOOGLE must be the client id and its secret with a colon between them.');
  }
  return { site: env.VESK_GOOGLE_SITE || 'https://accounts.google.com', clientId, secret };
}

function userFolder(env: Readonly<Record<string, string | undefined>>): string {
  if (env.VESK_HOME) return env.VESK_HOME;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Vesk');
  if (process.platform === 'win32' && env.APPDATA) return join(env.APPDATA, 'Vesk');
  return join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'vesk');
}
