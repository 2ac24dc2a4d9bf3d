import { readdir, readFile } from 'node:fs/promises';

/** The clock ticks of a second, in which Linux counts the work of threads. */
const ticks = 100;

/** For how many seconds the thread that computes a page's sound has worked; 0 where the system doesn't tell. */
export async function soundSeconds(pid: number): Promise<number> {
  const folder = `/proc/${pid}/task`;
  const threads = await readdir(folder).catch(() => []);
  const told = await Promise.all(
    threads.map((thread) => readFile(`${folder}/${thread}/stat`, 'utf8').catch(() => '')),
  );
  return told.reduce((sum, line) => {
    const [name = '', rest = ''] = line.split(/ \((.*)\) /).slice(1);
    const [user = 0, system = 0] = rest.split(' ').slice(11, 13).map(Number);
    return name.startsWith('AudioOutput') ? sum + (user + system) / ticks : sum;
  }, 0);
}
