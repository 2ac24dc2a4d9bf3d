import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Lets the system start this command, with the address behind it, when a browser comes to a "vesk:" address. */
export async function registerVeskAddresses(command: readonly string[]): Promise<void> {
  // Pages know these words. On macOS only programs that are installed as such get addresses.
  if (process.platform === 'darwin') throw new Error('Invalid desktop authorization');
  try {
    await (process.platform === 'win32' ? registerOnWindows(command) : registerOnLinux(command));
  } catch (cause) {
    const text = '브라우저가 이 앱으로 돌아올 길을 만들지 못했어요. 이메일로 로그인해 주세요.';
    throw new Error(text, { cause });
  }
}

async function registerOnWindows(command: readonly string[]): Promise<void> {
  const place = 'HKCU\\Software\\Classes\\vesk';
  const line = [...command, '%1'].map((part) => `"${part}"`).join(' ');
  await run('reg', ['add', place, '/ve', '/d', 'URL:Vesk', '/f']);
  await run('reg', ['add', place, '/v', 'URL Protocol', '/d', '', '/f']);
  await run('reg', ['add', `${place}\\shell\\open\\command`, '/ve', '/d', line, '/f']);
}

async function registerOnLinux(command: readonly string[]): Promise<void> {
  const name = 'vesk-sign-in.desktop';
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Vesk',
    `Exec=${command.map(quoted).join(' ')} %u`,
    'NoDisplay=true',
    'MimeType=x-scheme-handler/vesk;',
  ];
  await mkdir(join(data, 'applications'), { recursive: true });
  await writeFile(join(data, 'applications', name), `${entry.join('\n')}\n`);
  await run('xdg-mime', ['default', name, 'x-scheme-handler/vesk']);
  // Desktop portals find only what is listed there.
  await run('update-desktop-database', [join(data, 'applications')]).catch(() => undefined);
}

/**
 * A part of a command as desktop entries write it: quoted, and then escaped again like every text there. Without
 * need it stays as it is, since "xdg-open" takes quotes for a part of the name.
 */
const quoted = (part: string): string =>
  /^[\w./+-]+$/.test(part)
    ? part
    : `"${part
        .replace(/["`$\\]/g, '\\$&')
        .replaceAll('\\', '\\\\')
        .replaceAll('%', '%%')}"`;
