import { ResizeHandle } from '~/ui/resize-handle';

import './split-handle.css';
import { shiftedSizes } from './split-sizes';

const labels = { x: '칸 너비', y: '칸 높이' } as const;

interface SplitHandleProps {
  /** "x" between columns, "y" between the groups of a column. */
  readonly axis: 'x' | 'y';
  /** The handle stands before this one of the siblings. */
  readonly index: number;
  readonly siblings: readonly { readonly size: number }[];
  readonly apply: (sizes: readonly number[]) => void;
}

/** The gap between two panes: drag it, or move it with the arrow keys. */
export function SplitHandle({ axis, index, siblings, apply }: SplitHandleProps) {
  const label = labels[axis];
  const before = siblings[index - 1]?.size ?? 1;
  const after = siblings[index]?.size ?? 1;
  const grab = (handle: Element) => {
    const lengths = [...(handle.parentElement?.children ?? [])]
      .filter((element) => !element.matches('[role="separator"]'))
      .map((element) => element.getBoundingClientRect()[axis === 'x' ? 'width' : 'height']);
    return (travel: number) => apply(shiftedSizes(lengths, index, travel));
  };
  return (
    <ResizeHandle
      axis={axis}
      onGrab={grab}
      className={`vk-split is-${axis}`}
      aria-label={label}
      aria-valuenow={Math.round((100 * before) / (before + after))}
      title={`끌어서 ${label} 조절 · 두 번 누르면 똑같이`}
      onDoubleClick={() => apply(siblings.map(() => 1))}
    />
  );
}
