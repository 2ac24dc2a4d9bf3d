import { useRef, type DragEvent } from 'react';

import { pickZone, preferBefore, type DropTarget } from '~/ui/list-drag';
import { endTabDrag, startTabDrag } from '~/workspace/tabs/tab-drag';

import { dropZones, type TreeItem } from './tree-model';

/** Everything in the tree that can be dropped on: its background and its rows. */
export const treeTargets =
  '.vk-scroll-side-tree[data-tree-kind], .vk-scroll-side-tree [data-tree-kind]';

const folderDrag = 'application/x-vesk-tree';

/** What a row, or the tree around the rows, stands for. */
export function treeItemOf(element: Element): TreeItem {
  const kind = element.getAttribute('data-tree-kind');
  return {
    path: element.getAttribute('data-tree-path') ?? '',
    kind: kind === 'folder' || kind === 'file' ? kind : 'root',
  };
}

/**
 * Handlers for the tree's element that let the mouse drag rows. They use the browser's own dragging,
 * so that scrolls can also be dropped on tab strips and panes.
 */
export function useRowDrag(onDrop: (item: TreeItem, target: DropTarget) => void) {
  const dragged = useRef<(TreeItem & { readonly row: Element }) | null>(null);
  const marked = useRef<DropTarget | null>(null);

  const mark = (target: DropTarget | null) => {
    const old = marked.current;
    old?.el.classList.remove(`is-drop-${old.zone}`);
    target?.el.classList.add(`is-drop-${target.zone}`);
    marked.current = target;
  };
  const targetOf = (event: DragEvent, item: TreeItem): DropTarget | null => {
    const el = event.target instanceof Element ? event.target.closest(treeTargets) : null;
    const zonesOf = (element: Element) => dropZones(item, treeItemOf(element));
    const zone = el && pickZone(el, event.clientY, zonesOf(el));
    return el && zone ? preferBefore({ el, zone }, treeTargets, zonesOf) : null;
  };
  const end = () => {
    dragged.current?.row.classList.remove('is-drag-source');
    dragged.current = null;
    mark(null);
    endTabDrag();
  };

  return {
    onDragStart(event: DragEvent) {
      const row = event.target;
      if (!(row instanceof Element)) return;
      const item = treeItemOf(row);
      dragged.current = { ...item, row };
      // A moment later, or the picture under the pointer would be faint, too.
      requestAnimationFrame(() => dragged.current?.row.classList.add('is-drag-source'));
      if (item.kind === 'file') {
        startTabDrag(event, item.path, '');
      } else {
        event.dataTransfer.setData(folderDrag, item.path);
        event.dataTransfer.effectAllowed = 'move';
      }
    },
    onDragOver(event: DragEvent) {
      if (!dragged.current) return;
      const target = targetOf(event, dragged.current);
      mark(target);
      if (!target) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'move';
    },
    onDragLeave(event: DragEvent) {
      const to = event.relatedTarget;
      if (!(to instanceof Node && event.currentTarget.contains(to))) mark(null);
    },
    onDrop(event: DragEvent) {
      const item = dragged.current;
      const target = marked.current;
      end();
      if (!item || !target) return;
      event.preventDefault();
      onDrop(item, target);
    },
    onDragEnd: end,
  };
}
