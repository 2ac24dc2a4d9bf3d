import { diagramKinds } from './diagram-kinds';
import type { OfferSource } from './offers';

/** One diagram of each kind that people often draw. */
const templates = [
  { kind: 'pie', lines: ['pie', '  "항목 하나" : 3', '  "항목 둘" : 2'] },
  {
    kind: 'xychart',
    lines: ['xychart', '  x-axis ["월", "화", "수"]', '  bar [3, 5, 2]'],
  },
  {
    kind: 'timeline',
    lines: ['timeline', '  11월 : 시작', '  12월 : 마무리'],
  },
  {
    kind: 'mindmap',
    lines: ['mindmap', '  중심', '    가지 하나', '    가지 둘'],
  },
  {
    kind: 'flowchart',
    lines: ['flowchart LR', '  A[시작] --> B[다음] --> C[끝]'],
  },
  {
    kind: 'gantt',
    lines: [
      'gantt',
      '  dateFormat YYYY-MM-DD',
      '  할 일 하나 : 2026-11-04, 3d',
      '  할 일 둘 : 2026-11-07, 2d',
    ],
  },
  {
    kind: 'kanban',
    lines: ['kanban', '  할일[할 일]', '    a[첫 일]', '  끝[끝냄]', '    b[지난 일]'],
  },
  {
    kind: 'sequence',
    lines: ['sequenceDiagram', '  나->>서번트: 안녕', '  서번트-->>나: 반가워'],
  },
] as const;

const closingFence = '\n```';

/** "%" on a line of its own writes a diagram to start from. */
export const diagramOffers: OfferSource = ({ line, sign, cursor }) => {
  const before = line.text.slice(0, sign - line.from);
  const after = line.text.slice(cursor - line.from);
  if (`${before}${after}`.trim() !== '') return [];
  return templates.map(({ kind, lines }) => {
    const text = ['```mermaid', ...lines].join('\n');
    const { from, to } = line;
    const insert = text + closingFence;
    return {
      label: diagramKinds[kind],
      hint: kind,
      group: '그림',
      from,
      to,
      insert,
      cursorAt: text.length,
    };
  });
};
