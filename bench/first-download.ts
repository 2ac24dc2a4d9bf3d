import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';

/** What a browser loads before the first screen, and what the editor adds to it, compressed. */
export async function firstDownload(folder: string): Promise<Map<string, string>> {
  const page = await readFile(join(folder, 'index.html'), 'utf8');
  const entry = await sizeOf(folder, ['index.html', ...filesNamedIn(page)]);
  const main = /<script type="module"[^>]*src="\/([^"]+)"/.exec(page)?.[1] ?? '';
  const later = filesNamedIn(await readFile(join(folder, main), 'utf8'));
  const editor = later.filter((file) => /editor/.test(file));
  return new Map([
    ['first download', `${entry} KB`],
    ['the editor, loaded after it', `${await sizeOf(folder, editor)} KB`],
  ]);
}

const filesNamedIn = (text: string): string[] => [
  ...new Set(text.match(/(?<=["'`/])assets\/[\w-]+\.(?:js|css)/g)),
];

async function sizeOf(folder: string, files: readonly string[]): Promise<number> {
  const sizes = await Promise.all(
    files.map(async (file) => gzipSync(await readFile(join(folder, file))).length),
  );
  return Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000);
}
