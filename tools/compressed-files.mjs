import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress } from 'node:zlib';

const compress = promisify(brotliCompress);
const worthIt = /\.(?:js|css|html|svg|txt|md|json)$/;

/**
 * Puts a compressed copy beside each text file of the page, under its name and ".br": the site sends that.
 * @returns {import('vite').Plugin}
 */
export function compressedFiles() {
  return {
    name: 'vesk-compressed-files',
    applyToEnvironment: ({ name }) => name === 'client',
    async writeBundle({ dir = '' }) {
      const names = await readdir(dir, { recursive: true });
      const places = names.filter((name) => worthIt.test(name)).map((name) => join(dir, name));
      await Promise.all(
        places.map(async (place) =>
          writeFile(`${place}.br`, await compress(await readFile(place))),
        ),
      );
    },
  };
}
