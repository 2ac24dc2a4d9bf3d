import { seededRandom } from '~/diagram/layout/seeded-random';

const branches = 3;

/** A flowchart whose nodes lie in groups three deep. The same numbers give the same one every time. */
export function seededFlowchart(nodes: number, edges: number): string {
  const random = seededRandom(nodes + edges);
  const links = Array.from({ length: edges }, () => {
    const from = Math.floor(random() * nodes);
    // Most links lead to a node nearby, some far away or back.
    const reach = random() < 0.9 ? Math.min(nodes, 8) : nodes;
    const to = (from + 1 + Math.floor(random() * (reach - 1))) % nodes;
    return `n${from} ${random() < 0.2 ? '-- 다음 -->' : '-->'} n${to}`;
  });
  return ['flowchart TD', ...group(0, nodes, 3), ...links].join('\n');
}

/** The nodes of a range, divided into groups that lie in one another so deep. */
function group(from: number, to: number, depth: number): string[] {
  const size = Math.ceil((to - from) / branches);
  if (depth === 0 || size < 2) {
    return Array.from(
      { length: to - from },
      (_, index) => `n${from + index}[할 일 ${from + index}]`,
    );
  }
  return Array.from({ length: branches }, (_, branch) => {
    const start = Math.min(to, from + branch * size);
    const inner = group(start, Math.min(to, start + size), depth - 1);
    return [`subgraph g${depth}_${start}[묶음 ${start}]`, ...inner, 'end'];
  }).flat();
}
