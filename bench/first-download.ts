import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** What a browser loads before the first screen, and what the editor adds to it, as the site at this address sends it. */
export async function firstDownload(address: string, folder: string): Promise<Map<string, string>> {
  const page = await readFile(join(folder, 'index.html'), 'utf8');
  const entry = await sizeOf(address, ['workspace', ...filesNamedIn(page)]);
  const main = /<script type="module"[^>]*src="\/([^"]+)"/.exec(page)?.[1] ?? '';
  const later = filesNamedIn(await readFile(join(folder, main), 'utf8'));
  const editor = later.filter((file) => /editor/.test(file));
  return new Map([
    ['first download', `${entry} KB`],
    ['the editor, loaded after it', `${await sizeOf(address, editor)} KB`],
  ]);
}

const filesNamedIn = (text: string): string[] => [
  ...new Set(text.match(/(?<=["'`/])assets\/[\w-]+\.(?:js|css)/g)),
];

async function sizeOf(address: string, files: readonly string[]): Promise<number> {
  const headers = { 'accept-encoding': 'br' };
  const sizes = await Promise.all(
    files.map(async (file) => {
      const answer = await fetch(`${address}/${file}`, { method: 'HEAD', headers });
      return Number(answer.headers.get('content-length'));
    }),
  );
  return Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000);
}
