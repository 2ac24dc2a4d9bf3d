import { decodedAddress } from '~/grammar/links';
import { fileNameOf, folderOf, joinPath } from '~/grammar/vault-paths';
import { onAppChange, onExternalChange } from '~/vault/changes';
import { readVaultBytes } from '~/vault/files/files';
import { vaultState, type VaultSession } from '~/vault/session';

const types: readonly (readonly [ending: RegExp, type: string])[] = [
  [/\.svg$/i, 'image/svg+xml'],
  [/\.png$/i, 'image/png'],
  [/\.gif$/i, 'image/gif'],
  [/\.jpe?g$/i, 'image/jpeg'],
];

/** The addresses under which the pictures of one vault are shown, made once for each file. */
interface Shelf {
  readonly session: VaultSession;
  readonly addresses: Map<string, Promise<string | null>>;
  readonly stops: readonly (() => void)[];
}

let shelf: Shelf | null = null;
const listeners = new Set<() => void>();

/** Calls back when a picture may look different, or be there at last. */
export function onPicturesChange(listener: () => void): () => void {
  const entry = () => listener();
  listeners.add(entry);
  return () => void listeners.delete(entry);
}

const tellListeners = (): void => {
  for (const listener of [...listeners]) listener();
};

function forget({ addresses }: Shelf, paths: Iterable<string>): void {
  for (const path of [...paths]) {
    void addresses.get(path)?.then((address) => address && URL.revokeObjectURL(address));
    addresses.delete(path);
  }
}

function openShelf(session: VaultSession): Shelf {
  const addresses: Shelf['addresses'] = new Map();
  const change = (paths: readonly string[]) => {
    const shown = paths.filter((path) => addresses.has(path));
    forget(opened, shown);
    if (shown.length > 0) tellListeners();
  };
  let { files } = vaultState.get();
  const stops = [
    onExternalChange((paths) => change(paths ?? [...addresses.keys()])),
    onAppChange(change),
    vaultState.subscribe(() => {
      const before = files;
      ({ files } = vaultState.get());
      if (files !== before) tellListeners();
    }),
  ];
  const opened = { session, addresses, stops };
  return opened;
}

/** The shelf of the open vault. What the vault before had on its own is let go. */
function shelfOf(session: VaultSession): Shelf {
  if (shelf?.session === session) return shelf;
  const before = shelf;
  shelf = openShelf(session);
  if (before) {
    for (const stop of before.stops) stop();
    forget(before, before.addresses.keys());
  }
  return shelf;
}

async function readAddress(path: string, session: VaultSession): Promise<string | null> {
  const bytes = await readVaultBytes(path, session);
  if (!bytes) return null;
  const type = types.find(([ending]) => ending.test(path))?.[1] ?? 'image/webp';
  return URL.createObjectURL(new Blob([bytes.slice()], { type }));
}

const pathsByName = new WeakMap<readonly string[], ReadonlyMap<string, string>>();

/** The first file of each name, in the one Unicode form in which names are compared. */
function filesByName(files: readonly string[]): ReadonlyMap<string, string> {
  let paths = pathsByName.get(files);
  if (!paths) {
    const entries = files.map((path) => [fileNameOf(path).normalize(), path] as const);
    paths = new Map(entries.reverse());
    pathsByName.set(files, paths);
  }
  return paths;
}

/** The file that a scroll means by a picture's source: the one at that path, else any of that name. */
export function findPicture(
  source: string,
  scroll: string,
  files: readonly string[],
): string | null {
  const path: string[] = [];
  for (const segment of joinPath(folderOf(scroll), decodedAddress(source)).split('/')) {
    if (segment === '..') path.pop();
    else if (segment !== '' && segment !== '.') path.push(segment);
  }
  const wanted = path.join('/');
  if (files.includes(wanted)) return wanted;
  return filesByName(files).get(fileNameOf(wanted).normalize()) ?? null;
}

/** What an `<img>` in the scroll shows for a source; null when the vault has no such picture. */
export async function imageUrl(
  source: string,
  scroll: string,
  session: VaultSession,
): Promise<string | null> {
  if (/^(?:https?|data):/i.test(source)) return source;
  if (!session.isOpen) return null;
  const { addresses } = shelfOf(session);
  const path = findPicture(source, scroll, vaultState.get().files);
  if (path === null) return null;
  const address = addresses.get(path) ?? readAddress(path, session).catch(() => null);
  addresses.set(path, address);
  const found = await address;
  // What can't be read now may be there the next time.
  if (found === null && addresses.get(path) === address) addresses.delete(path);
  return found;
}
