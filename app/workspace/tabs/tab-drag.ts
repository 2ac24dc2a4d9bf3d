import { fieldsOf } from '~/base/fields';

const payloadType = 'application/x-vesk-tab';
const draggingClass = 'vk-tab-dragging';

type DragEventLike = { readonly dataTransfer: DataTransfer | null };

export interface TabDrag {
  /** The id of the dragged tab. */
  readonly path: string;
  /** The group it came out of; empty for a scroll from the file tree. */
  readonly from: string;
}

/** Begins the dragging of a tab, or of a scroll from the tree with `from` ''. Ends with `endTabDrag`. */
export function startTabDrag({ dataTransfer }: DragEventLike, id: string, from: string): void {
  if (!dataTransfer) return;
  dataTransfer.setData(payloadType, JSON.stringify({ path: id, from } satisfies TabDrag));
  dataTransfer.effectAllowed = from === '' ? 'copyMove' : 'move';
  document.body.classList.add(draggingClass);
}

export const endTabDrag = (): void => document.body.classList.remove(draggingClass);

/** Whether a tab is being dragged. While it hovers, browsers don't let its data be read. */
export const isTabDrag = ({ dataTransfer }: DragEventLike): boolean =>
  dataTransfer?.types.includes(payloadType) ?? false;

/** What was dropped, or null when it is no tab. */
export function readTabDrag({ dataTransfer }: DragEventLike): TabDrag | null {
  try {
    const payload: unknown = JSON.parse(dataTransfer?.getData(payloadType) ?? '');
    const { path, from } = fieldsOf(payload);
    return typeof path === 'string' && typeof from === 'string' ? { path, from } : null;
  } catch {
    return null;
  }
}
