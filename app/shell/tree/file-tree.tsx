import {
  useEffect,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
} from 'react';

import { errorText } from '~/base/error-text';
import { scrollTitle } from '~/grammar/scroll-names';
import { fileNameOf } from '~/grammar/vault-paths';
import { announce } from '~/ui/announce';
import { holdFocus } from '~/ui/hold-focus';
import { isLiftKey, startKeyDrag, type KeyDrag } from '~/ui/key-drag';
import { startListDrag, type DropTarget } from '~/ui/list-drag';
import { LongList, type LongListHandle } from '~/ui/long-list';
import { useEmptyFolders } from '~/vault/scrolls/empty-folders';
import { scrollOrderStore } from '~/vault/scrolls/scroll-order';
import { vaultState } from '~/vault/session';
import { underWay } from '~/vault/under-way';
import { openScroll } from '~/workspace/tabs/tabs';
import { renameInTree, treeState } from '~/workspace/tree-state';

import { focusPane, openFromList } from '../panes/pane-focus';
import { toggleFolder } from './open-folders';
import { treeItemOf, treeTargets, useRowDrag } from './row-drag';
import { dropTreeItem, isInPlace } from './tree-drop';
import { findTyped, treeStep } from './tree-keys';
import { TreeLine } from './tree-line';
import { TreeMenu, type TreeMenuTarget } from './tree-menu';
import { buildTree, dropZones, visibleRows, type TreeItem, type TreeRow } from './tree-model';

import './file-tree.css';

const keyOf = ({ path }: TreeRow): string => path;

/** The vault's folders and scrolls. `active` is the scroll in the focused pane. */
export function FileTree({ active }: { readonly active: string | null }) {
  const files = vaultState.use((vault) => vault.files);
  const emptyFolders = useEmptyFolders();
  const order = scrollOrderStore.use();
  const { open, renaming } = treeState.use();
  const root = useMemo(() => buildTree(files, emptyFolders), [files, emptyFolders]);
  const rows = useMemo(() => visibleRows(root, order, new Set(open)), [root, order, open]);
  const tree = useRef<HTMLDivElement>(null);
  const list = useRef<LongListHandle>(null);
  const onNamed = useNaming(renaming, active, list);
  const typeAhead = useTypeAhead(rows);
  const [mouseDrags] = useState(() => matchMedia('(pointer: fine)').matches);
  const [menu, setMenu] = useState<TreeMenuTarget | null>(null);
  const [error, setError] = useState('');

  const rowOf = ({ path }: TreeItem) =>
    tree.current?.querySelector<HTMLElement>(`[data-tree-path="${CSS.escape(path)}"]`);
  const drop = async (item: TreeItem, { el, zone }: DropTarget) => {
    setError('');
    const hadFocus = rowOf(item) === document.activeElement;
    try {
      const path = await dropTreeItem(item, treeItemOf(el), zone, { root, order });
      if (hadFocus) list.current?.focusRow(path);
      announce(`${scrollTitle(path)} 옮겼어요`);
    } catch (failure) {
      setError(errorText(failure));
    }
  };
  const rowDrag = useRowDrag((item, target) => void drop(item, target));

  const dragOf = (item: TreeItem): KeyDrag => ({
    targets: treeTargets,
    label: fileNameOf(item.path).replace(/\.md$/i, ''),
    nameOf: (element) => scrollTitle(treeItemOf(element).path) || '볼트',
    zones: (element) => dropZones(item, treeItemOf(element)),
    isThere: ({ el, zone }) => isInPlace(item, treeItemOf(el), zone, { root, order }),
    onDrop: (target) => void drop(item, target),
  });
  const lift = (item: TreeItem) => {
    const row = rowOf(item);
    row?.focus();
    if (row) startKeyDrag(row, dragOf(item));
  };

  const press = ({ path, kind }: TreeItem, newTab: boolean) => {
    if (kind === 'folder') toggleFolder(path);
    // Opened while it goes to the trash, it would take another scroll's tab along.
    if (kind !== 'file' || underWay.get().has(path)) return;
    if (newTab) openScroll(path, undefined, { newTab });
    else openFromList(path);
  };
  const onClick = (event: MouseEvent) => {
    if (event.target instanceof HTMLInputElement) return;
    press(itemAt(event), event.ctrlKey || event.metaKey);
  };
  const onAuxClick = (event: MouseEvent) => {
    const item = itemAt(event);
    if (event.button === 1 && item.kind === 'file') press(item, true);
  };
  const onContextMenu = (event: MouseEvent) => {
    if (event.target instanceof HTMLInputElement) return;
    event.preventDefault();
    setMenu({ item: itemAt(event), at: { x: event.clientX, y: event.clientY } });
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target, currentTarget } = event;
    const item = itemAt(event);
    if (item.kind === 'root' || target instanceof HTMLInputElement || event.altKey) return;
    const at = rows.findIndex(({ path }) => path === item.path);
    const withControl = event.ctrlKey || event.metaKey;
    const step = treeStep(rows, at, key);
    const typed = withControl ? null : typeAhead(at, key);
    if (isLiftKey(event)) lift(item);
    else if (typed !== null) list.current?.focusRow(typed);
    else if (key === 'Enter' || key === ' ') press(item, withControl);
    else if (withControl) return;
    else if (key === 'F2') renameInTree(item.path);
    else if (key === 'Delete' && target instanceof Element) {
      setMenu({ item, at: target, deletes: true });
    } else if (step && 'toggle' in step) toggleFolder(step.toggle);
    else if (step) list.current?.focusRow(rows[step.to]?.path ?? '');
    else return;
    event.preventDefault();
    // Letters that follow the opening of a scroll are meant for its text.
    if (step) holdFocus(currentTarget);
  };

  /** By touch a long press lifts a row: moved, it is dragged; let go where it was, it opens the menu. */
  const onPointerDown = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') return;
    const item = treeItemOf(event.currentTarget);
    startListDrag(event, () => ({ ...dragOf(item), onRest: (at) => setMenu({ item, at }) }));
  };

  return (
    <>
      <div
        ref={tree}
        className="vk-side-list vk-scroll-side-tree"
        role="tree"
        aria-label="폴더"
        data-tree-path=""
        data-tree-kind="root"
        onClick={onClick}
        onMouseDown={(event) => {
          // Otherwise the browser begins to scroll with the pointer.
          if (event.button === 1) event.preventDefault();
        }}
        onMouseUp={(event) => {
          // Nor may it paste what is selected into the scroll that has the focus.
          if (event.button === 1) event.preventDefault();
        }}
        onAuxClick={onAuxClick}
        onContextMenu={onContextMenu}
        onKeyDown={onKeyDown}
        {...rowDrag}
      >
        <LongList
          ref={list}
          items={rows}
          keyOf={keyOf}
          current={active ?? undefined}
          row={(row, { tabIndex }) => (
            <TreeLine
              row={row}
              tabIndex={tabIndex}
              current={row.path === active}
              renaming={row.path === renaming}
              draggable={mouseDrags}
              onPointerDown={onPointerDown}
              onNamed={onNamed}
            />
          )}
        />
      </div>
      {error && (
        <p className="vk-error vk-tree-error" role="alert">
          {error}
        </p>
      )}
      {menu && (
        <TreeMenu
          target={menu}
          onLift={mouseDrags ? lift : undefined}
          onClose={() => setMenu(null)}
        />
      )}
    </>
  );
}

/** The row under the pointer or with the focus; the vault's root beside the rows. */
function itemAt({ target }: { readonly target: EventTarget }): TreeItem {
  const element = target instanceof Element ? target.closest(treeTargets) : null;
  return element ? treeItemOf(element) : { path: '', kind: 'root' };
}

const typingPause = 700;

/** Finds the row that begins with the letters typed one after the other; null for other keys. */
function useTypeAhead(rows: readonly TreeRow[]): (at: number, key: string) => string | null {
  const typed = useRef({ text: '', time: 0 });
  return (at, key) => {
    const now = Date.now();
    const text = now - typed.current.time < typingPause ? typed.current.text : '';
    if (key.length !== 1 || (key === ' ' && text === '')) return null;
    typed.current = { text: text + key, time: now };
    const found = findTyped(rows, at, text + key);
    return rows[found ?? at]?.path ?? null;
  };
}

/**
 * Shows the field for a new name. Once it is gone, the focus belongs to the row again, or to the text
 * when the scroll is the one before the user.
 */
function useNaming(
  renaming: string | null,
  active: string | null,
  list: RefObject<LongListHandle | null>,
): (path: string) => void {
  const named = useRef<string | null>(null);
  useEffect(() => {
    const path = named.current;
    named.current = null;
    if (renaming !== null) list.current?.focusRow(renaming);
    else if (path === null || document.activeElement !== document.body) return;
    else if (path !== active) list.current?.focusRow(path);
    else focusPane();
    // Only the end of a renaming moves the focus, not a change of the scroll.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [renaming]);
  // A tree that was shown for the naming alone gives way to another list.
  useEffect(
    () => () => {
      if (named.current !== null && document.activeElement === document.body) focusPane();
    },
    [],
  );
  return (path) => {
    named.current = path;
    treeState.set((tree) => ({ ...tree, renaming: null }));
  };
}
