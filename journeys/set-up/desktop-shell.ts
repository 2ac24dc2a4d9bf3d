import { execFileSync, spawn } from 'node:child_process';
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { build } from './build';
import { diskFolder, type Folder } from './folders';

export interface DesktopShell {
  readonly address: string;
  /** Holds the user's folders. */
  readonly home: string;
  /** The address of the window that the shell opens next: without a display it only tells it. */
  nextWindow(): Promise<string>;
  makeFolder(name: string): Folder;
  /** Does what the system does when a browser comes to an address that isn't for browsers. */
  openAddress(address: string): Promise<void>;
  /** Ends the shell amid its work. */
  breakDown(): Promise<void>;
  /** Ends the shell as a terminal does that is closed. */
  hangUp(): Promise<void>;
  /** Starts it again where it was. */
  startAgain(): Promise<void>;
  close(): Promise<void>;
}

/** Starts the desktop shell on a computer where nobody has used it yet, with these variables beside the usual. */
export async function startDesktopShell(
  variables: Readonly<Record<string, string>> = {},
): Promise<DesktopShell> {
  const home = await mkdtemp(join(tmpdir(), 'vesk-journey-'));
  const choice = join(home, 'choice');
  // Stands where the system's folder dialog stands, and answers at once.
  const programs = join(home, 'programs');
  await mkdir(programs);
  for (const dialog of ['zenity', 'osascript']) {
    await writeFile(join(programs, dialog), `#!/bin/sh\ncat '${choice}'\n`);
    await chmod(join(programs, dialog), 0o755);
  }
  // Asked which program opens a kind of address; keeps what it is told.
  const opener = join(home, 'opener');
  const data = join(home, 'data');
  const keep = `#!/bin/sh\ntest "$1 $3" = 'default x-scheme-handler/vesk' && cp '${data}'/applications/"$2" '${opener}'\n`;
  await writeFile(join(programs, 'xdg-mime'), keep, { mode: 0o755 });
  const start = (port: string) => {
    const program = spawn(process.execPath, [join(build, 'hosts/desktop.js')], {
      env: {
        ...process.env,
        // No journey asks the world outside.
        VESK_NEWS: 'http://127.0.0.1:1',
        ...variables,
        CI: 'true',
        PORT: port,
        VESK_HOME: join(home, 'vesk'),
        XDG_DATA_HOME: data,
        PATH: programs + delimiter + process.env.PATH,
      },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const ended = new Promise<void>((resolve) => program.once('exit', () => resolve()));
    // A journey that fails never comes to its end, where it would close the shell.
    const endToo = () => program.kill();
    process.once('exit', endToo);
    program.once('exit', () => process.off('exit', endToo));
    return { program, ended };
  };
  let shell = start('0');
  const nextWindow = () =>
    new Promise<string>((resolve, reject) => {
      const { program } = shell;
      program.stdout.once('data', (line: Buffer) => resolve(line.toString().trim()));
      program.once('exit', () => reject(new Error('The desktop shell has ended.')));
    });
  const end = async (signal: NodeJS.Signals) => {
    shell.program.kill(signal);
    await shell.ended;
  };
  const address = await nextWindow();
  return {
    address,
    home,
    nextWindow,
    makeFolder: (name) => diskFolder(home, name, choice),
    async openAddress(address) {
      const [, command = ''] = /^Exec=(.*) %u$/m.exec(await readFile(opener, 'utf8')) ?? [];
      execFileSync('/bin/sh', ['-c', `${command} "$0"`, address]);
    },
    breakDown: () => end('SIGKILL'),
    async hangUp() {
      // The system says it, and the terminal's own shell once more.
      shell.program.kill('SIGHUP');
      await delay(100);
      await end('SIGHUP');
    },
    async startAgain() {
      shell = start(new URL(address).port);
      await nextWindow();
    },
    async close() {
      await end('SIGTERM');
      await rm(home, { recursive: true });
    },
  };
}
