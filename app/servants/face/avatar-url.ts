import { readVaultBytes } from '~/vault/files/files';

const types: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
]);

// A changed picture gets another path, so an address holds as long as the page.
const addresses = new Map<string, Promise<string | null>>();

/** An address under which the page can show a picture of the vault, or null where it can't be read. */
export function avatarUrl(path: string): Promise<string | null> {
  const known = addresses.get(path);
  if (known) return known;
  const reading = readPicture(path).catch(() => null);
  addresses.set(path, reading);
  void reading.then((url) => {
    // The next one who asks tries again.
    if (url === null) addresses.delete(path);
  });
  return reading;
}

async function readPicture(path: string): Promise<string | null> {
  const bytes = await readVaultBytes(path);
  if (!bytes) return null;
  const ending = path.slice(path.lastIndexOf('.') + 1).toLowerCase();
  const type = types.get(ending) ?? 'image/webp';
  return URL.createObjectURL(new Blob([new Uint8Array(bytes)], { type }));
}
