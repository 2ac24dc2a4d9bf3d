import { fieldsOf, textsOf } from '~/base/fields';
import { joinStops } from '~/base/join-stops';
import { legacyFolders, legacyPath } from '~/grammar/places';
import {
  fileNameOf,
  folderOf,
  isWithin,
  joinPath,
  movedPath,
  pathsBelow,
} from '~/grammar/vault-paths';

import { vaultJsonStore } from '../files/json-file';
import { vaultState } from '../session';

/**
 * How the user arranged folders: the folder's path ('' for the root) → the names in it, folders with
 * a "/" behind them before the scrolls.
 */
export type ScrollOrder = ReadonlyMap<string, readonly string[]>;

const orderFile = vaultJsonStore<ScrollOrder>(
  '.vesk/settings/scroll-order.json',
  parseOrder,
  new Map(),
);

export const scrollOrderStore = orderFile.store;

function parseOrder(json: unknown): ScrollOrder {
  const lists = Object.entries(fieldsOf(json)).filter(([, names]) => Array.isArray(names));
  return new Map(lists.map(([folder, names]) => [folder, textsOf(names)]));
}

/** The items in the user's order of the folder; those that it does not name follow as they were. */
export function applyUserOrder<Item>(
  order: ScrollOrder,
  folder: string,
  items: readonly Item[],
  entryOf: (item: Item) => string,
): readonly Item[] {
  const names = order.get(folder);
  if (!names) return items;
  const places = new Map(names.map((name, index) => [name, index]));
  const placeOf = (item: Item) => places.get(entryOf(item)) ?? names.length;
  return items.toSorted((a, b) => placeOf(a) - placeOf(b));
}

const isFolderEntry = (name: string): boolean => name.endsWith('/');

/** Puts an entry before or after another one of its kind. `siblings` are all of that kind, as shown. */
export async function reorderEntries(
  folder: string,
  siblings: readonly string[],
  moved: string,
  anchor: string,
  where: 'before' | 'after',
): Promise<void> {
  const names = siblings.filter((name) => name !== moved);
  const index = names.indexOf(anchor);
  if (index < 0) return;
  names.splice(where === 'after' ? index + 1 : index, 0, moved);
  await orderFile.update((order) => {
    const others = (order.get(folder) ?? []).filter(
      (name) => isFolderEntry(name) !== isFolderEntry(moved),
    );
    const next = isFolderEntry(moved) ? [...names, ...others] : [...others, ...names];
    return new Map(order).set(folder, next);
  });
}

/**
 * The order with the paths that folders and scrolls have today; the same one when none of them changed.
 * What lies in another folder now loses its place.
 */
function withPaths(order: ScrollOrder, currentPath: (path: string) => string): ScrollOrder {
  const next = new Map<string, readonly string[]>();
  let changed = false;
  for (const [oldFolder, oldNames] of order) {
    const folder = currentPath(oldFolder);
    const names = oldNames.flatMap((name) => {
      const end = isFolderEntry(name) ? '/' : '';
      const path = currentPath(joinPath(oldFolder, name.slice(0, name.length - end.length)));
      return folderOf(path) === folder ? [fileNameOf(path) + end] : [];
    });
    next.set(folder, [...new Set([...(next.get(folder) ?? []), ...names])]);
    changed ||= folder !== oldFolder || names.join('\n') !== oldNames.join('\n');
  }
  return changed ? next : order;
}

/** The order with the names that folders of older vaults have today. */
export function repairScrollOrder(order: ScrollOrder, files: readonly string[]): ScrollOrder {
  // An old folder that was left where it is keeps its name here too.
  const kept = legacyFolders.filter(([old]) => pathsBelow(files, old).length > 0);
  return withPaths(order, (path) =>
    kept.some(([old]) => isWithin(path, old)) ? path : legacyPath(path),
  );
}

/** Lets the saved order follow a folder or scroll of the open vault that was renamed or moved. */
export function moveInOrder(from: string, to: string): void {
  const moved = (order: ScrollOrder) => withPaths(order, (path) => movedPath(path, from, to));
  const order = scrollOrderStore.get();
  // Where it can't be written, only the place in the list is lost.
  if (moved(order) !== order) orderFile.update(moved).catch(() => undefined);
}

/** Keeps the saved order in step with folders that got new names. */
export function startScrollOrder(): () => void {
  let checked: readonly unknown[] = [];
  const repair = () => {
    const { files, listed } = vaultState.get();
    const order = scrollOrderStore.get();
    if (!listed || (checked[0] === files && checked[1] === order)) return;
    checked = [files, order];
    if (repairScrollOrder(order, files) === order) return;
    // An order that stays as it was is repaired at the next opening.
    orderFile.update((current) => repairScrollOrder(current, files)).catch(() => undefined);
  };
  return joinStops([scrollOrderStore.subscribe(repair), vaultState.subscribe(repair)]);
}
