import type { ChangeCounts } from '~/vault/versions/working-changes';

import './line-counts.css';

const figure = (count: number): string => count.toLocaleString('ko');

/** How many lines came and went; "…" until that is known. */
export function LineCounts({ counts }: { readonly counts: ChangeCounts | undefined }) {
  if (!counts) return <span className="vk-counts">…</span>;
  const { added, removed } = counts;
  return (
    <span className="vk-counts">
      {added > 0 && <i className="is-add">+{figure(added)}</i>}
      {removed > 0 && <i className="is-del">−{figure(removed)}</i>}
      {added + removed === 0 && '±0'}
    </span>
  );
}
