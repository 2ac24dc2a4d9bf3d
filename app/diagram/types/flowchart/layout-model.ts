import { classDeclarations, StyleCopies } from '../../kit/keeping/style-classes';
import { cutParentCycles } from '../../layout/nesting';
import type { FlowchartModel } from './model';
import type { FlowchartEdge, FlowchartSubgraph, FlowchartVertex } from './records';

/** A vertex or a group as it is drawn. */
export interface FlowNode {
  readonly id: string;
  readonly label: string;
  readonly isMarkdown: boolean;
  /** The id of the group around it. */
  parentId?: string | undefined;
  /** The author's style declarations; later ones win. */
  readonly declarations: readonly string[];
  /** The author's classes, separated by blanks. */
  readonly cssClasses: string;
  readonly shape: string;
  /** A group's own direction. */
  dir?: string | undefined;
  readonly isGroup: boolean;
  /** What only vertices have: pictures, links, tooltips. */
  readonly vertex?: FlowchartVertex;
  readonly tooltip?: string | undefined;
}

export interface FlowEdge {
  readonly id: string;
  readonly start: string;
  readonly end: string;
  readonly label: string;
  readonly isMarkdown: boolean;
  /** "normal", "thick", "dotted" or "invisible". */
  readonly stroke: string;
  readonly minlen: number;
  readonly startKind: string;
  readonly endKind: string;
  readonly declarations: readonly string[];
  readonly curve: string | undefined;
}

export interface FlowLayoutModel {
  readonly nodes: FlowNode[];
  readonly edges: readonly FlowEdge[];
}

/**
 * The nodes and edges that are drawn: collapsed groups stand for what they hold, classes are looked up. `keepsLoops` also
 * draws the edges from a hidden node to itself.
 */
export function toLayoutModel(
  model: FlowchartModel,
  defaultCurve: string | undefined,
  keepsLoops = false,
): FlowLayoutModel {
  const copies = new StyleCopies('flowchart', 'Flowchart');
  const declarationsOf = (classes: readonly string[], own: readonly string[]) => {
    const declarations = classDeclarations(model.classes, classes, copies);
    copies.copy(declarations, own);
    return declarations;
  };
  const parentIds = findParents(model.subgraphs);
  const standIns = collapse(model.subgraphs, parentIds);

  const groups = model.subgraphs.filter(({ id }) => !standIns.has(id)).toReversed();
  const nodes = groups.map((group): FlowNode => {
    const vertex = model.nodes.get(group.id);
    const classes = [...new Set([...group.classes, ...(vertex?.classes ?? [])])];
    const isClosed = isCollapsed(group);
    return {
      id: group.id,
      label: group.title,
      isMarkdown: group.labelType === 'markdown',
      parentId: parentIds.get(group.id),
      declarations: declarationsOf(classes, vertex?.styles ?? []),
      cssClasses: classes.join(' '),
      shape: isClosed ? 'collapsedGroup' : 'rect',
      dir: group.dir,
      isGroup: !isClosed,
    };
  });
  for (const vertex of model.nodes.values()) {
    if (standIns.has(vertex.id) || model.subgraph(vertex.id)) continue;
    nodes.push({
      id: vertex.id,
      label: vertex.text,
      isMarkdown: vertex.labelType === 'markdown',
      parentId: parentIds.get(vertex.id),
      declarations: declarationsOf(['default', 'node', ...vertex.classes], vertex.styles),
      cssClasses: vertex.classes.join(' '),
      shape: shapeWordOf(vertex),
      isGroup: false,
      vertex,
      tooltip: model.tooltips.get(vertex.id),
    });
  }

  const edges: FlowEdge[] = [];
  for (const edge of model.edges) {
    const start = standIns.get(edge.start) ?? edge.start;
    const end = standIns.get(edge.end) ?? edge.end;
    const isMoved = start !== edge.start || end !== edge.end;
    const isKept = keepsLoops && edge.start === edge.end;
    if (isMoved && start === end && !isKept) continue;
    const declarations = declarationsOf(edge.classes, model.defaultEdgeStyle);
    copies.copy(declarations, edge.style ?? []);
    const [startKind, endKind] = arrowEnds(edge);
    edges.push({
      id: edge.id,
      start,
      end,
      label: edge.text,
      isMarkdown: edge.labelType === 'markdown',
      stroke: edge.stroke,
      minlen: edge.length,
      startKind,
      endKind,
      declarations,
      curve: edge.interpolate ?? model.defaultInterpolate ?? defaultCurve,
    });
  }
  return { nodes, edges };
}

const isCollapsed = ({ metadata }: FlowchartSubgraph) => metadata.get('view') === 'collapsed';

/** The id of the group around each vertex and group. Groups that name each other don't all lie in one another. */
function findParents(groups: readonly FlowchartSubgraph[]): ReadonlyMap<string, string> {
  const parentIds = new Map(groups.flatMap(({ id, nodes }) => nodes.map((node) => [node, id])));
  const places = new Map(groups.map(({ id }, place) => [id, place]));
  const nesting = groups.map(({ id }) => ({ parent: places.get(parentIds.get(id) ?? '') ?? -1 }));
  cutParentCycles(nesting);
  for (const [place, { id }] of groups.entries()) {
    if (nesting[place]?.parent === -1) parentIds.delete(id);
  }
  return parentIds;
}

/** For everything hidden in a collapsed group the outermost such group, which stands for it. */
function collapse(
  groups: readonly FlowchartSubgraph[],
  parentIds: ReadonlyMap<string, string>,
): ReadonlyMap<string, string> {
  const standIns = new Map<string, string>();
  const collapsed = new Set(groups.filter(isCollapsed).map(({ id }) => id));
  if (collapsed.size === 0) return standIns;
  for (const group of groups) {
    let outermost: string | undefined;
    for (let at: string | undefined = group.id; at !== undefined; at = parentIds.get(at)) {
      if (collapsed.has(at)) outermost = at;
    }
    if (outermost === undefined) continue;
    for (const id of [group.id, ...group.nodes]) {
      if (id !== outermost) standIns.set(id, outermost);
    }
  }
  return standIns;
}

function shapeWordOf({ type, img, icon, form = '' }: FlowchartVertex): string {
  if (img) return 'imageSquare';
  if (icon) return iconShapes.get(form) ?? 'icon';
  if (type === undefined || type === 'square') return 'squareRect';
  return type === 'round' ? 'roundedRect' : type;
}

const iconShapes: ReadonlyMap<string, string> = new Map([
  ['circle', 'iconCircle'],
  ['square', 'iconSquare'],
  ['rounded', 'iconRounded'],
]);

/** The markers at both ends of an edge. Halves that don't agree are drawn as an arrow. */
function arrowEnds({ type, stroke }: FlowchartEdge): readonly [start: string, end: string] {
  if (stroke === 'invisible' || type === 'arrow_open') return ['none', 'none'];
  if (type.startsWith('double_')) {
    const kind = type.slice('double_'.length);
    return [kind, kind];
  }
  return ['none', type === 'INVALID' ? 'arrow_point' : type];
}
