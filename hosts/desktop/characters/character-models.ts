import { createHash, randomBytes } from 'node:crypto';
import { createReadStream, existsSync, readFileSync } from 'node:fs';
import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { homedir } from 'node:os';
import { extname, join, relative, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';

import type { HostRequests } from '../servant-bridge';

interface CharacterModels {
  readonly requests: HostRequests;
  /** Answers for the files of the models. False for paths that lead elsewhere. */
  send(path: string, response: ServerResponse): boolean;
}

const { env, platform } = process;

/** The folder in the user's documents where their character models lie. */
export function modelFolder(): string {
  const home = homedir();
  const places = [join(home, 'Documents'), join(home, '문서')];
  if (platform === 'win32' && env.OneDrive) {
    places.unshift(join(env.OneDrive, 'Documents'), join(env.OneDrive, '문서'));
  }
  if (platform === 'linux') places.unshift(...namedDocuments(home));
  const documents = places.find((place) => existsSync(place)) ?? join(home, 'Documents');
  return join(documents, 'Servant');
}

/** Linux desktops name it in the user's language, and note where it is. */
function namedDocuments(home: string): readonly string[] {
  try {
    const notes = readFileSync(join(home, '.config/user-dirs.dirs'), 'utf8');
    const [, place] = /^XDG_DOCUMENTS_DIR="(.+)"$/m.exec(notes) ?? [];
    return place ? [place.replace('$HOME', home)] : [];
  } catch {
    return [];
  }
}

const deepest = 4;
const kinds = [
  ['vrm', /\.vrm$/i],
  ['live2d', /\.model3\.json$/i],
] as const;
const types = new Map([
  ['.json', 'application/json'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
]);
const coreName = 'live2dcubismcore.min.js';

/**
 * Offers the character models of a folder to pages. Their addresses hold a key: other users of the computer reach
 * the shell's port, too.
 */
export function makeCharacterModels(folder: string): CharacterModels {
  const root = `/models/${randomBytes(18).toString('base64url')}/`;

  const listModels = async () => {
    const files = await filesIn(folder, deepest);
    const models = files.flatMap((file) => {
      const id = relative(folder, file).split(sep).join('/');
      const [kind, ending] = kinds.find(([, each]) => each.test(id)) ?? [];
      if (!kind || !ending) return [];
      const name = (id.split('/').at(-1) ?? id).replace(ending, '');
      return [{ id, name, kind, url: root + id.split('/').map(encodeURIComponent).join('/') }];
    });
    return models.toSorted((one, other) => one.name.localeCompare(other.name, 'ko'));
  };

  const answer = async (name: string, response: ServerResponse) => {
    const place = await placeInside(folder, name);
    const type = name === coreName ? 'text/javascript' : types.get(extname(name).toLowerCase());
    if (!place) {
      // What may lie beside a model is looked for each time, and missing it is no failure.
      response.writeHead(/(^|\/)vesk-[^/]+\.json$/.test(name) ? 204 : 404, headers).end();
      return;
    }
    response.writeHead(200, {
      ...headers,
      'content-type': type ?? 'application/octet-stream',
      'content-length': (await stat(place)).size,
    });
    await pipeline(createReadStream(place), response);
  };

  return {
    requests: {
      models: listModels,
      /** The runtime of Live2D models, which the user puts there: the page checks it by this. */
      async 'models.core'() {
        const place = await placeInside(folder, coreName);
        if (!place) return null;
        const hash = createHash('sha384').update(await readFile(place));
        return `sha384-${hash.digest('base64')}`;
      },
    },
    send(path, response) {
      const name =
        path === `/vendor/${coreName}`
          ? coreName
          : path.startsWith(root)
            ? decoded(path.slice(root.length))
            : null;
      if (name === null) return false;
      answer(name, response).catch(() => response.destroy());
      return true;
    },
  };
}

const headers = {
  'cache-control': 'no-cache',
  'x-content-type-options': 'nosniff',
  'cross-origin-resource-policy': 'same-origin',
  // Whatever lies there, it is never a page of Vesk.
  'content-security-policy': "default-src 'none'; sandbox",
};

function decoded(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}

async function filesIn(folder: string, depth: number): Promise<readonly string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const found = entries
    .filter(({ name }) => !name.startsWith('.'))
    .map(async (entry) => {
      const place = join(folder, entry.name);
      if (!entry.isDirectory()) return [place];
      return depth > 1 ? filesIn(place, depth - 1) : [];
    });
  return (await Promise.all(found)).flat();
}

/** Where a file of the folder really lies. Null when there is none, or when a link leads out. */
async function placeInside(folder: string, name: string): Promise<string | null> {
  if (name.includes('\0')) return null;
  try {
    const inside = (await realpath(folder)) + sep;
    const place = await realpath(join(folder, name));
    return place.startsWith(inside) && (await stat(place)).isFile() ? place : null;
  } catch {
    return null;
  }
}
