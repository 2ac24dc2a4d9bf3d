import { spawn } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

interface AccountSite {
  readonly origin: string;
  readonly pid: number | undefined;
  /** The file or address of its database. */
  readonly database: string;
  readonly close: () => Promise<void>;
}

/** The site as a program of its own, on the server of this address or with an empty file on this computer's disk. */
export async function startAccountSite(server = ''): Promise<AccountSite> {
  const data = await mkdtemp(join(tmpdir(), 'vesk-bench-'));
  const program = spawn(process.execPath, [fileURLToPath(new URL('site.js', import.meta.url))], {
    env: {
      ...process.env,
      CI: 'true',
      PORT: '0',
      VESK_SITE: '',
      VESK_DATA: data,
      VESK_DATABASE: server,
      VESK_PROXY: '1',
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = new Promise((resolve) => program.once('exit', resolve));
  const address = await new Promise<string>((resolve, reject) => {
    program.stdout.once('data', (line: Buffer) => resolve(line.toString().trim()));
    program.once('exit', () => reject(new Error('The site has ended.')));
  });
  return {
    origin: new URL(address).origin,
    pid: program.pid,
    database: server || join(data, 'site.db'),
    async close() {
      program.kill();
      await ended;
      await rm(data, { recursive: true });
    },
  };
}
