import { shortId } from '~/base/ids';

import { isFileTab } from './tab-ids';

/** A pane with its own strip of tabs. */
export interface TabGroup {
  readonly id: string;
  /** Tab ids in the order of the strip, none of them twice. */
  readonly open: readonly string[];
  /** The tab that shows; null for home. */
  readonly active: string | null;
  /** The share of its column's height, compared with its neighbours. */
  readonly size: number;
}

export interface TabColumn {
  readonly id: string;
  /** The share of the width, compared with the other columns. */
  readonly size: number;
  /** From top to bottom, at least one. */
  readonly groups: readonly TabGroup[];
}

/** What is open in a vault, and where. */
export interface TabLayout {
  /** The main area from left to right, at least one column. */
  readonly cols: readonly TabColumn[];
  /** The main group in which things open. */
  readonly focus: string;
  /** The scrolls opened last, the newest first. */
  readonly recent: readonly string[];
  /** The groups in the right sidebar. */
  readonly dock: TabColumn;
  /** The dock was filled once; from then on it is the user's. */
  readonly docked: boolean;
}

export type SplitSide = 'right' | 'down';

const smallestSize = 0.15;
const longestRecent = 12;

export const makeGroup = (open: readonly string[] = []): TabGroup => ({
  id: shortId(),
  open,
  active: open[0] ?? null,
  size: 1,
});

export const makeColumn = (groups: readonly TabGroup[]): TabColumn => ({
  id: shortId(),
  size: 1,
  groups,
});

export function makeLayout(group = makeGroup()): TabLayout {
  return {
    cols: [makeColumn([group])],
    focus: group.id,
    recent: [],
    dock: makeColumn([makeGroup()]),
    docked: false,
  };
}

export const mainGroups = (layout: TabLayout): readonly TabGroup[] =>
  layout.cols.flatMap((column) => column.groups);

/** The main groups, then those of the dock. */
export const allGroups = (layout: TabLayout): readonly TabGroup[] => [
  ...mainGroups(layout),
  ...layout.dock.groups,
];

const findGroup = (layout: TabLayout, id: string | undefined): TabGroup | undefined =>
  allGroups(layout).find((group) => group.id === id);

/** The main group that has the focus; the first one when the focus names none. */
export const focusedGroup = (layout: TabLayout): TabGroup =>
  mainGroups(layout).reduce((found, group) => (group.id === layout.focus ? group : found));

// Everything below returns the layout that it was given when there is nothing to change, so that
// screens can tell by the object.

/** Opens a tab in place of the group's active one, or behind the others with `newTab`. */
export function openTab(
  layout: TabLayout,
  id: string,
  groupId?: string,
  { newTab = false }: { readonly newTab?: boolean } = {},
): TabLayout {
  const isAtHome = (group: TabGroup) =>
    groupId === undefined && !isFileTab(id) && group.open.includes(id);
  const target =
    allGroups(layout).find(isAtHome) ?? findGroup(layout, groupId) ?? focusedGroup(layout);
  const opened = changeGroup(layout, target.id, (group) => {
    const { open, active } = group;
    if (newTab || open.includes(id) || active === null) return addTab(group, id);
    return { ...group, open: open.map((tab) => (tab === active ? id : tab)), active: id };
  });
  return focusGroup(remember(opened, id), target.id);
}

/** Shows a tab that the group has open. */
export function activateTab(layout: TabLayout, id: string, groupId?: string): TabLayout {
  const target = findGroup(layout, groupId) ?? focusedGroup(layout);
  if (!target.open.includes(id)) return layout;
  const shown = changeGroup(layout, target.id, (group) => withFields(group, { active: id }));
  return focusGroup(shown, target.id);
}

/** Shows home in the focused group. Its tabs stay open. */
export const showHome = (layout: TabLayout): TabLayout =>
  changeGroup(layout, focusedGroup(layout).id, (group) => withFields(group, { active: null }));

/** Closes a tab in one group; a group that loses its last tab goes too, unless it is the only one. */
export function closeTab(
  layout: TabLayout,
  id: string,
  groupId = focusedGroup(layout).id,
): TabLayout {
  const group = findGroup(layout, groupId);
  const index = group?.open.indexOf(id) ?? -1;
  if (!group || index < 0) return layout;
  const open = group.open.filter((tab) => tab !== id);
  if (open.length === 0) {
    const without = removeGroup(layout, groupId);
    if (without !== layout) return without;
  }
  const active = group.active === id ? (open[index] ?? open.at(-1) ?? null) : group.active;
  return changeGroup(layout, groupId, () => ({ ...group, open, active }));
}

export const closeTabEverywhere = (layout: TabLayout, id: string): TabLayout =>
  allGroups(layout).reduce((next, group) => closeTab(next, id, group.id), layout);

/** Gives a main group the focus. Groups of the dock never take it. */
export function focusGroup(layout: TabLayout, groupId: string): TabLayout {
  const isMain = mainGroups(layout).some((group) => group.id === groupId);
  return isMain ? withFields(layout, { focus: groupId }) : layout;
}

/** Shows a tab in a new group beside its own. A scroll stays open in both, anything else moves. */
export function splitTab(
  layout: TabLayout,
  id: string,
  groupId: string,
  side: SplitSide = 'right',
): TabLayout {
  if (!isFileTab(id)) return moveTabToNewGroup(layout, id, groupId, groupId, side);
  return insertGroup(layout, groupId, side, makeGroup([id]));
}

export function moveTabToNewGroup(
  layout: TabLayout,
  id: string,
  sourceId: string,
  nearId: string,
  side: SplitSide,
): TabLayout {
  const isAlone = findGroup(layout, sourceId)?.open.length === 1;
  if (sourceId === nearId && isAlone) return layout;
  const split = insertGroup(layout, nearId, side, makeGroup([id]));
  return split === layout ? layout : closeTab(split, id, sourceId);
}

export function moveTab(
  layout: TabLayout,
  id: string,
  sourceId: string,
  targetId: string,
): TabLayout {
  if (sourceId === targetId || !findGroup(layout, targetId)) return layout;
  const added = changeGroup(layout, targetId, (group) => addTab(group, id));
  return closeTab(focusGroup(added, targetId), id, sourceId);
}

/** Removes a group with its tabs. The last main group and the last one of the dock stay. */
function removeGroup(layout: TabLayout, groupId: string): TabLayout {
  const { dock } = layout;
  const without = (column: TabColumn): TabColumn =>
    withFields(column, { groups: filtered(column.groups, (group) => group.id !== groupId) });
  if (dock.groups.some((group) => group.id === groupId)) {
    return dock.groups.length === 1 ? layout : { ...layout, dock: without(dock) };
  }
  const groups = mainGroups(layout);
  const index = groups.findIndex((group) => group.id === groupId);
  const next = groups[index - 1] ?? groups[index + 1];
  if (index < 0 || !next) return layout;
  const cols = layout.cols.map(without).filter((column) => column.groups.length > 0);
  return { ...layout, cols, focus: layout.focus === groupId ? next.id : layout.focus };
}

/** Puts a group beside another one. In the dock it always comes below. */
function insertGroup(
  layout: TabLayout,
  nearId: string,
  side: SplitSide,
  group: TabGroup,
): TabLayout {
  const isNear = ({ id }: TabGroup) => id === nearId;
  const below = (column: TabColumn): TabColumn => ({
    ...column,
    groups: column.groups.flatMap((other) => (isNear(other) ? [other, group] : [other])),
  });
  if (layout.dock.groups.some(isNear)) return { ...layout, dock: below(layout.dock) };
  if (!mainGroups(layout).some(isNear)) return layout;
  const cols = layout.cols.flatMap((column) => {
    if (!column.groups.some(isNear)) return [column];
    return side === 'down' ? [below(column)] : [column, makeColumn([group])];
  });
  return { ...layout, cols, focus: group.id };
}

export const resizeColumns = (layout: TabLayout, sizes: readonly number[]): TabLayout =>
  withFields(layout, { cols: resized(layout.cols, sizes) });

/** Resizes the groups of a column or of the dock. */
export const resizeGroups = (
  layout: TabLayout,
  columnId: string,
  sizes: readonly number[],
): TabLayout =>
  changeColumns(layout, (column) =>
    column.id === columnId ? withFields(column, { groups: resized(column.groups, sizes) }) : column,
  );

/** Fills the dock once with those of the tabs that are not open in the main area. */
export function setupDock(
  layout: TabLayout,
  tabs: readonly string[],
  active: string | null = null,
): TabLayout {
  if (layout.docked) return layout;
  const taken = new Set(mainGroups(layout).flatMap((group) => group.open));
  const group = makeGroup(tabs.filter((tab) => !taken.has(tab)));
  const shown = active !== null && group.open.includes(active) ? active : group.active;
  return { ...layout, dock: makeColumn([{ ...group, active: shown }]), docked: true };
}

/** The layout of a window that shows one tab and nothing else. */
export const singleTabLayout = (_: TabLayout, id: string): TabLayout => ({
  ...makeLayout(makeGroup([id])),
  recent: isFileTab(id) ? [id] : [],
  docked: true,
});

/** Closes the scrolls that are no longer among the files, except those that `keep` names. */
export function dropMissingTabs(
  layout: TabLayout,
  files: readonly string[],
  keep: (path: string) => boolean = () => false,
): TabLayout {
  const known = new Set(files);
  const missing = allGroups(layout)
    .flatMap((group) => group.open)
    .filter((tab) => isFileTab(tab) && !known.has(tab) && !keep(tab));
  const recent = filtered(layout.recent, (path) => known.has(path));
  return missing.reduce(closeTabEverywhere, withFields(layout, { recent }));
}

/** Lets tabs follow their files. */
export function renameTabPaths(layout: TabLayout, renames: ReadonlyMap<string, string>): TabLayout {
  const renamed = (id: string) => renames.get(id) ?? id;
  const renamedAll = (ids: readonly string[]) =>
    ids.some((id) => renames.has(id)) ? [...new Set(ids.map(renamed))] : ids;
  const moved = changeGroups(layout, (group) =>
    withFields(group, {
      open: renamedAll(group.open),
      active: group.active === null ? null : renamed(group.active),
    }),
  );
  return withFields(moved, { recent: renamedAll(layout.recent) });
}

const addTab = (group: TabGroup, id: string): TabGroup =>
  withFields(group, {
    open: group.open.includes(id) ? group.open : [...group.open, id],
    active: id,
  });

function remember(layout: TabLayout, id: string): TabLayout {
  if (!isFileTab(id) || layout.recent[0] === id) return layout;
  const others = layout.recent.filter((path) => path !== id);
  return { ...layout, recent: [id, ...others].slice(0, longestRecent) };
}

function resized<Part extends { readonly size: number }>(
  parts: readonly Part[],
  sizes: readonly number[],
): readonly Part[] {
  if (sizes.length !== parts.length) return parts;
  return mapped(parts, (part, index) => {
    const size = Math.max(smallestSize, sizes[index] ?? 1);
    return size === part.size ? part : { ...part, size };
  });
}

const changeGroup = (
  layout: TabLayout,
  groupId: string,
  change: (group: TabGroup) => TabGroup,
): TabLayout => changeGroups(layout, (group) => (group.id === groupId ? change(group) : group));

const changeGroups = (layout: TabLayout, change: (group: TabGroup) => TabGroup): TabLayout =>
  changeColumns(layout, (column) => withFields(column, { groups: mapped(column.groups, change) }));

const changeColumns = (layout: TabLayout, change: (column: TabColumn) => TabColumn): TabLayout =>
  withFields(layout, { cols: mapped(layout.cols, change), dock: change(layout.dock) });

/** `map`, but the same array when no item changed. */
function mapped<Item>(
  items: readonly Item[],
  change: (item: Item, index: number) => Item,
): readonly Item[] {
  const next = items.map(change);
  return next.some((item, index) => item !== items[index]) ? next : items;
}

/** `filter`, but the same array when every item stays. */
function filtered<Item>(items: readonly Item[], stays: (item: Item) => boolean): readonly Item[] {
  return items.every(stays) ? items : items.filter(stays);
}

/** The object with these fields; the same object when it has them. */
function withFields<Whole extends object>(whole: Whole, fields: Partial<Whole>): Whole {
  for (const key in fields) if (fields[key] !== whole[key]) return { ...whole, ...fields };
  return whole;
}
