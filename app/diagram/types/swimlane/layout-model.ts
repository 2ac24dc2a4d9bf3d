import type { FlowLayoutModel } from '../flowchart/layout-model';

const defaultLane = '__swimlane_default__';

/** Makes lanes of the outermost groups. What lies in none of them gets a lane of its own, the first one. */
export function prepareLanes({ nodes }: FlowLayoutModel): void {
  for (const node of nodes) if (node.isGroup) node.dir = undefined;
  const loose = nodes.filter((node) => !node.isGroup && node.parentId === undefined);
  if (loose.length === 0) return;
  for (const node of loose) node.parentId = defaultLane;
  nodes.push({
    id: defaultLane,
    label: '',
    isMarkdown: false,
    declarations: [],
    cssClasses: '',
    shape: 'rect',
    isGroup: true,
  });
}
