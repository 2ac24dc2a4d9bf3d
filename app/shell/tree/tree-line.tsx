import type { PointerEvent } from 'react';

import { Icon } from '~/ui/icon';
import { liftKeys } from '~/ui/key-drag';
import { Progress } from '~/ui/progress';
import { underWay } from '~/vault/under-way';

import { RenameField } from './rename-field';
import type { TreeRow } from './tree-model';

interface TreeLineProps {
  readonly row: TreeRow;
  readonly tabIndex: 0 | -1;
  /** The scroll that the user has before them. */
  readonly current: boolean;
  readonly renaming: boolean;
  readonly draggable: boolean;
  readonly onPointerDown: (event: PointerEvent) => void;
  readonly onNamed: (path: string) => void;
}

/** A folder or scroll of the tree, or the field in which it gets another name. */
export function TreeLine({ row, current, renaming, onNamed, ...rest }: TreeLineProps) {
  const { path, kind, title, depth, open = false, count = 0 } = row;
  const place = {
    role: 'treeitem',
    'aria-level': depth + 1,
    'aria-posinset': row.place,
    'aria-setsize': row.siblings,
    'aria-expanded': kind === 'folder' ? open : undefined,
    style: { '--d': depth },
  };
  if (renaming) {
    return (
      <div className={kind === 'folder' ? 'vk-rename is-folder' : 'vk-rename'} {...place}>
        <HowFar path={path} />
        {kind === 'folder' && <Icon id="chevronRight" size={13} />}
        <RenameField row={row} current={current} onNamed={onNamed} />
      </div>
    );
  }
  const { tabIndex, draggable, onPointerDown } = rest;
  return (
    <div
      className={kind === 'folder' ? 'vk-row is-folder' : 'vk-row'}
      {...place}
      aria-selected={current}
      aria-current={current ? 'page' : undefined}
      tabIndex={tabIndex}
      data-tree-path={path}
      data-tree-kind={kind}
      data-drag-row
      {...liftKeys}
      draggable={draggable}
      onPointerDown={onPointerDown}
    >
      {kind === 'folder' && <Icon id={open ? 'chevronDown' : 'chevronRight'} size={13} />}
      <span>{title}</span>
      {count > 0 && <span className="vk-n">{count}</span>}
      <HowFar path={path} />
    </div>
  );
}

/** While a folder or scroll is being moved or deleted: how far that is. */
function HowFar({ path }: { readonly path: string }) {
  const share = underWay.use((changes) => changes.get(path));
  if (share === undefined) return null;
  return <Progress label="옮기는 중" share={share} />;
}
