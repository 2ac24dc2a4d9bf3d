import { openDB, type DBSchema, type IDBPDatabase } from 'idb';

interface LocalRecords extends DBSchema {
  local: { key: string; value: unknown };
}

let opening: Promise<IDBPDatabase<LocalRecords>> | undefined;

/** The database of what belongs to this device and must not travel with a vault. One for the page. */
function openLocalDb(): Promise<IDBPDatabase<LocalRecords>> {
  opening ??= connect().catch((error: unknown) => {
    opening = undefined;
    throw error;
  });
  return opening;
}

function connect(): Promise<IDBPDatabase<LocalRecords>> {
  return new Promise((resolve, reject) => {
    let refused = false;
    openDB<LocalRecords>('vesk-vault-local-v1', 1, {
      upgrade: (database) => void database.createObjectStore('local'),
      blocked() {
        refused = true;
        reject(new Error('다른 Vesk 창을 닫고 다시 연결해 주세요.'));
      },
      // Another window brings a newer format: let it through, and connect anew when asked next.
      blocking(_current, _blocked, event) {
        opening = undefined;
        if (event.target instanceof IDBDatabase) event.target.close();
      },
      terminated() {
        opening = undefined;
      },
    }).then((database) => (refused ? database.close() : resolve(database)), reject);
  });
}

/** The stored value, or nothing. Values come back as they were cloned in: check what you read. */
export async function localGet(key: string): Promise<unknown> {
  return (await openLocalDb()).get('local', key);
}

/** Completes when the value is safely stored. Anything that can be cloned may be stored, folder handles too. */
export const localPut = (key: string, value: unknown): Promise<void> =>
  localChange(new Map([[key, value]]));

export const localDelete = (key: string): Promise<void> => localChange(new Map([[key, undefined]]));

/** Stores all of these or none; undefined removes what stands under its key. */
export async function localChange(values: ReadonlyMap<string, unknown>): Promise<void> {
  const transaction = (await openLocalDb()).transaction('local', 'readwrite');
  for (const [key, value] of values) {
    const change =
      value === undefined ? transaction.store.delete(key) : transaction.store.put(value, key);
    // Both can fail; the transaction's own failure is the one that tells.
    change.catch(() => undefined);
  }
  // Left to itself, a transaction ends with the answer, for which a page that closes doesn't wait.
  transaction.commit();
  try {
    await transaction.done;
  } catch (error) {
    throw error ?? new Error('복구 기록을 저장하지 못했습니다.');
  }
}

const keysFrom = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);

/** The keys that begin with the prefix. */
export const localKeys = async (prefix: string): Promise<readonly string[]> =>
  (await openLocalDb()).getAllKeys('local', keysFrom(prefix));

/** All records whose key begins with the prefix, in the order of their keys. */
export async function localScan(prefix: string): Promise<[string, unknown][]> {
  const { store } = (await openLocalDb()).transaction('local');
  const range = keysFrom(prefix);
  const [keys, values] = await Promise.all([store.getAllKeys(range), store.getAll(range)]);
  return keys.map((key, index) => [key, values[index]]);
}
