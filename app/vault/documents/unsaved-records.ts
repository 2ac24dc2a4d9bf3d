import {
  localChange,
  localDelete,
  localGet,
  localKeys,
  localPut,
  localScan,
} from '~/base/device-database';
import { day, minute } from '~/base/durations';
import { fieldsOf } from '~/base/fields';
import { windowId } from '~/base/window-id';

import type { VaultSession } from '../session';
import { noFile, type DocBuffer } from './doc-buffer';
import {
  packRecord,
  readRecord,
  storedForm,
  unpackRecord,
  type LongFile,
  type UnsavedRecord,
} from './record-forms';

/*
 * What was typed and isn't in its file survives the window as a record. It lies in the device's database, which
 * keeps it even if the browser is killed a moment later. Only a page that ends has no time for that: its last
 * words go to the page's own storage, which takes little. Where both have one, the higher number counts.
 */

/** Where this window has noted a scroll. */
interface Notes {
  inDatabase: boolean;
  inPage: boolean;
  /** Killed browsers bring removed records back that were in the page's storage. */
  wasInPage: boolean;
  /** The text of a long file as the database has it, and since when. */
  longFile: (LongFile & { readonly at: number }) | null;
}

const notesOf = new WeakMap<DocBuffer, Notes>();

function notesFor(buffer: DocBuffer): Notes {
  const notes = notesOf.get(buffer) ?? {
    inDatabase: false,
    inPage: false,
    wasInPage: false,
    longFile: null,
  };
  notesOf.set(buffer, notes);
  return notes;
}

type Key = Pick<VaultSession, 'key'>;

let lastNumber = 0;

// A record's name says whose it is: the vault, the window and the scroll in it.
const namesOf = ({ key }: Key): string => `${key}/`;
const nameOf = ({ session, id }: DocBuffer): string => `${namesOf(session)}${windowId()}/${id}`;

const inDatabase = (name: string): string => `typed:${name}`;
const longFileOf = (name: string): string => `typed-on:${name}`;
const inPage = (name: string): string => `vesk:typed:${name}`;

const recordOf = ({ path, file, text, unanswered }: DocBuffer): UnsavedRecord => ({
  number: ++lastNumber,
  window: windowId(),
  path,
  file: file ?? noFile,
  text,
  unanswered,
});

/** Notes on the device what isn't in the file. Completes when it is safe there. */
export async function keepOnDevice(buffer: DocBuffer): Promise<void> {
  notesFor(buffer).inDatabase = true;
  await localPut(inDatabase(nameOf(buffer)), storedForm(recordOf(buffer)));
}

/** Notes the same at once, for a page that may end now. */
export function keepInPage(buffer: DocBuffer): void {
  const notes = notesFor(buffer);
  try {
    localStorage.setItem(inPage(nameOf(buffer)), packRecord(recordOf(buffer), notes.longFile));
    notes.inPage = true;
    notes.wasInPage = true;
  } catch {
    // Where that storage is full, the database may catch it after all.
    void keepOnDevice(buffer).catch(() => undefined);
  }
}

export function hasRecord(buffer: DocBuffer): boolean {
  const { inDatabase: isStored, inPage: isLeft } = notesFor(buffer);
  return isStored || isLeft;
}

/** Brings the record up to date, if there is one: it has to know every text that may reach the file. */
export async function renewRecord(buffer: DocBuffer): Promise<void> {
  const notes = notesFor(buffer);
  if (notes.inPage) keepInPage(buffer);
  if (notes.inDatabase) await keepOnDevice(buffer).catch(() => undefined);
}

/** Removes the record of a scroll whose file holds all, or whose words the user let go. */
export async function dropRecord(buffer: DocBuffer): Promise<void> {
  if (!hasRecord(buffer)) return;
  const notes = notesFor(buffer);
  notes.inDatabase = false;
  notes.inPage = false;
  const name = nameOf(buffer);
  if (!notes.wasInPage) return localDelete(inDatabase(name));
  await localPut(inDatabase(name), doneMark(++lastNumber));
  localStorage.removeItem(inPage(name));
}

const longLength = 100_000;
/** Storing a long text takes a moment, and what a minute's typing changed is small. */
const longFileLife = minute;

/** Puts the text of a long file into the database, before anybody writes on: a page that ends has no room for it. */
export async function keepLongFile(buffer: DocBuffer): Promise<void> {
  const notes = notesFor(buffer);
  const { raw } = buffer.file ?? noFile;
  const now = performance.now();
  // A record in the page's storage may count on the text that is stored.
  if (raw.length < longLength || notes.inPage || raw === notes.longFile?.raw) return;
  if (notes.longFile && now - notes.longFile.at < longFileLife) return;
  const file = { number: ++lastNumber, raw, at: now };
  notes.longFile = null;
  await localPut(longFileOf(nameOf(buffer)), file);
  notes.longFile = file;
}

/** Removes the texts of long files that windows stored which are gone and left no record. */
export async function forgetLongFiles(
  vault: Key,
  isGone: (window: string) => Promise<boolean>,
): Promise<void> {
  const records = await storedRecords(vault);
  for (const key of await localKeys(longFileOf(namesOf(vault)))) {
    const name = key.slice(longFileOf('').length);
    const [window = ''] = name.slice(namesOf(vault).length).split('/');
    if (!records.has(name) && (await isGone(window))) await localDelete(key);
  }
}

/** Stands where a record was that is done, with its number, so that it isn't taken up when it comes back. */
const doneMark = (number: number) => ({ done: number, at: Date.now() });
/** A browser writes its pages' storage to the disk within a minute. */
const doneMarkLife = day;

/** The vault's records by their names, each in its newest form. */
export async function storedRecords(vault: Key): Promise<ReadonlyMap<string, UnsavedRecord>> {
  await takeOverOlderRecords(vault).catch(() => undefined);
  const prefix = inDatabase(namesOf(vault));
  const stored = new Map(await localScan(prefix).catch(() => []));
  const left = new Map(recordsInPage(namesOf(vault)));
  const records = new Map<string, UnsavedRecord>();
  for (const name of new Set([...left.keys(), ...[...stored.keys()].map(nameInDatabase)])) {
    const own = stored.get(inDatabase(name));
    const { done = 0, at } = fieldsOf(own);
    const packed = left.get(name);
    const readLongFile = () => localGet(longFileOf(name));
    const forms = [readRecord(own), packed ? await unpackRecord(packed, readLongFile) : null];
    const [newest] = forms
      .filter((form) => form !== null)
      .sort((one, other) => other.number - one.number);
    if (newest && newest.number > Number(done)) records.set(name, newest);
    else if (packed === undefined && Date.now() - Number(at) > doneMarkLife) {
      void localDelete(inDatabase(name)).catch(() => undefined);
    }
  }
  return records;
}

/** The keys of all vaults that have records. */
export async function vaultsWithRecords(): Promise<ReadonlySet<string>> {
  const stored = (await localKeys(inDatabase(''))).map(nameInDatabase);
  const names = [...stored, ...recordsInPage('').map(([name]) => name)];
  return new Set(names.map((name) => name.replace(/\/[^/]*\/[^/]*$/, '')));
}

const nameInDatabase = (key: string): string => key.slice(inDatabase('').length);

/** The packed records whose names begin so. */
function recordsInPage(start: string): readonly (readonly [name: string, packed: string])[] {
  try {
    const prefix = inPage(start);
    return Array.from(localStorage, (_, index) => localStorage.key(index) ?? '')
      .filter((key) => key.startsWith(prefix))
      .map((key) => [key.slice(inPage('').length), localStorage.getItem(key) ?? '']);
  } catch {
    return [];
  }
}

/** Whether the record belongs to a scroll that is in memory here. */
export const isOwnRecord = (name: string, buffers: readonly DocBuffer[]): boolean =>
  buffers.some((buffer) => nameOf(buffer) === name);

/** Ends a record whose words the buffer has now. In the same moment, the buffer's own takes over. */
export async function takeOverRecord(
  name: string,
  { number }: UnsavedRecord,
  buffer: DocBuffer,
): Promise<void> {
  const changes = new Map<string, unknown>([
    [inDatabase(name), doneMark(number)],
    [longFileOf(name), undefined],
  ]);
  if (buffer.dirty) {
    notesFor(buffer).inDatabase = true;
    changes.set(inDatabase(nameOf(buffer)), storedForm(recordOf(buffer)));
  }
  await localChange(changes).catch(() => buffer.dirty && keepInPage(buffer));
  globalThis.localStorage?.removeItem(inPage(name));
}

/** Versions before this one had one record for all windows of a vault, in the page's storage. */
async function takeOverOlderRecords(vault: Key): Promise<void> {
  const key = `vesk:unsaved:${vault.key}`;
  const older: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
  if (!Array.isArray(older) || older.length === 0) return;
  const records = older.map(fieldsOf).map(({ path, typed, hash, raw, bom }, index) => {
    const name = `${namesOf(vault)}older/${index}`;
    // It may have reached the file: only its hash was noted.
    const unanswered = [{ number: 0, run: null, text: typed }];
    const record = { number: Date.now(), window: 'older', path, file: { hash, raw, bom } };
    return [inDatabase(name), { ...record, text: typed, unanswered }] as const;
  });
  await localChange(new Map(records));
  localStorage.removeItem(key);
}
