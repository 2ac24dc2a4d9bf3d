import type { DiffLine } from '~/base/line-diff';
import { LongList } from '~/ui/long-list';

import './diff-view.css';

/** How many equal lines are shown around a change. */
const around = 3;

interface Gap {
  readonly kind: 'gap';
  readonly hidden: number;
}

/** The changed lines with those around them; what lies between becomes gaps. */
function shownLines(lines: readonly DiffLine[]): readonly (DiffLine | Gap)[] {
  const shown = new Set<number>();
  lines.forEach(({ kind }, index) => {
    if (kind === '=') return;
    for (let near = index - around; near <= index + around; near++) shown.add(near);
  });
  const rows: (DiffLine | Gap)[] = [];
  let hidden = 0;
  const closeGap = () => {
    if (hidden > 0) rows.push({ kind: 'gap', hidden });
    hidden = 0;
  };
  lines.forEach((line, index) => {
    if (!shown.has(index)) hidden++;
    else {
      closeGap();
      rows.push(line);
    }
  });
  closeGap();
  return rows;
}

const looks = {
  '=': { className: 'is-same', mark: ' ' },
  '+': { className: 'is-add', mark: '+' },
  '-': { className: 'is-del', mark: '−' },
} as const;

const keyOf = (_: unknown, index: number): string => String(index);

/** What changed between two texts, line by line. */
export function DiffView({ lines }: { readonly lines: readonly DiffLine[] }) {
  return (
    <LongList
      items={shownLines(lines)}
      keyOf={keyOf}
      row={(row) => {
        if (row.kind === 'gap') {
          return <p className="vk-diff-gap">… 같은 줄 {row.hidden.toLocaleString('ko')}개</p>;
        }
        const { className, mark } = looks[row.kind];
        return (
          <div className={`vk-diff-line ${className}`}>
            <span>{mark}</span>
            <span>{row.text || ' '}</span>
          </div>
        );
      }}
    />
  );
}
