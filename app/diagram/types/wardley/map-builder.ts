import { DravikError } from '../../engine/dravik-error';
import { portFlow, toMapPoint, toMapX } from './coordinates';
import type {
  Accelerator,
  MapPoint,
  WardleyAnnotation,
  WardleyAxes,
  WardleyLink,
  WardleyMap,
  WardleyNode,
  WardleyNote,
  WardleyTrend,
} from './model';
import type { LinkStatement, MapStatements, PipelineStatement } from './parser';

/** Puts a map together. */
class MapBuilder {
  private readonly nodes = new Map<string, WardleyNode>();
  private readonly pipelines = new Map<string, string[]>();
  /** The first pipeline component of each label: links name it so. */
  private readonly pipelineLabels = new Map<string, string>();
  readonly links: WardleyLink[] = [];
  readonly trends: WardleyTrend[] = [];
  readonly notes: WardleyNote[] = [];
  readonly annotations: WardleyAnnotation[] = [];
  readonly accelerators: Accelerator[] = [];
  annotationsBox: MapPoint | undefined;
  size: WardleyMap['size'] = {};
  axes: WardleyAxes = { stages: [], boundaries: [] };

  /** A later node of the same id takes the place of the earlier one. */
  addNode(node: WardleyNode): void {
    this.nodes.set(node.id, node);
  }

  getNode(id: string): WardleyNode | undefined {
    return this.nodes.get(id);
  }

  addPipelineComponent(parentId: string, node: WardleyNode): void {
    this.addNode(node);
    const members = this.pipelines.get(parentId) ?? [];
    this.pipelines.set(parentId, members);
    members.push(node.id);
    if (!this.pipelineLabels.has(node.label)) this.pipelineLabels.set(node.label, node.id);
  }

  resolveNodeId(name: string): string {
    return this.nodes.has(name) ? name : (this.pipelineLabels.get(name) ?? name);
  }

  build(texts: Pick<WardleyMap, 'title' | 'accTitle' | 'accDescr'>): WardleyMap {
    const { nodes, links, trends, notes, annotations, annotationsBox, accelerators } = this;
    const pipelines = Array.from(this.pipelines, ([nodeId, componentIds]) => ({
      nodeId,
      componentIds,
    }));
    const { size, axes } = this;
    return {
      ...texts,
      size,
      axes,
      nodes,
      links,
      trends,
      pipelines,
      notes,
      annotations,
      annotationsBox,
      accelerators,
    };
  }
}

export function buildWardleyMap(
  statements: MapStatements,
  frontTitle: string | undefined,
): WardleyMap {
  const { title, accTitle, accDescr, stages, size } = statements;
  const builder = new MapBuilder();
  builder.size = size;
  builder.axes = {
    stages: stages.map(({ name }) => name),
    boundaries: stages.flatMap(({ boundary }) => boundary ?? []),
  };
  for (const anchor of statements.anchors) {
    const { name } = anchor;
    const place = toMapPoint(anchor, `Anchor "${name}"`);
    builder.addNode({ id: name, label: name, kind: 'anchor', ...place });
  }
  for (const component of statements.components) {
    const { name, labelOffset, inertia, strategy } = component;
    const place = toMapPoint(component, `Component "${name}"`);
    const node = { id: name, label: name, kind: 'component', ...place } as const;
    builder.addNode({ ...node, labelOffset, inertia, strategy });
  }
  for (const note of statements.notes) {
    builder.notes.push({ text: note.text, ...toMapPoint(note, `Note "${note.text}"`) });
  }
  for (const pipeline of statements.pipelines) addPipeline(builder, pipeline);
  for (const link of statements.links) builder.links.push(toLink(builder, link));
  for (const { component, target } of statements.evolves) {
    const node = builder.getNode(component);
    if (!node) continue;
    const x = toMapX(target, `Evolve target for "${component}"`);
    builder.trends.push({ nodeId: component, target: { x, y: node.y } });
  }
  const [box] = statements.annotationBoxes;
  if (box) builder.annotationsBox = toMapPoint(box, 'Annotations box');
  for (const annotation of statements.annotations) {
    const { number, text } = annotation;
    const place = toMapPoint(annotation, `Annotation ${number}`);
    builder.annotations.push({ number, text, ...place });
  }
  for (const [kind, named] of [
    ['Accelerator', statements.accelerators],
    ['Deaccelerator', statements.deaccelerators],
  ] as const) {
    for (const item of named) {
      const place = toMapPoint(item, `${kind} "${item.name}"`);
      builder.accelerators.push({ name: item.name, isBrake: kind === 'Deaccelerator', ...place });
    }
  }
  return builder.build({ title: title || frontTitle, accTitle, accDescr });
}

function addPipeline(builder: MapBuilder, { parent, components }: PipelineStatement) {
  const node = builder.getNode(parent);
  if (!node) {
    const message = `Pipeline "${parent}" must reference an existing component with coordinates.`;
    throw new DravikError(message, 'semantic', { type: 'wardley' });
  }
  for (const { name, evolution, labelOffset } of components) {
    builder.addPipelineComponent(parent, {
      id: `${parent}_${name}`,
      label: name,
      kind: 'pipeline-component',
      x: toMapX(evolution, `Pipeline component "${name}" evolution`),
      y: node.y,
      labelOffset,
    });
  }
}

function toLink(builder: MapBuilder, link: LinkStatement): WardleyLink {
  const { from, to, fromPort, toPort, arrow, label } = link;
  // Only such arrows have a flow and a label of their own: +'money'>
  const [, ownLabel = '', head] = /^\+'([^']*)'(.*)$/.exec(arrow) ?? [];
  return {
    source: builder.resolveNodeId(from),
    target: builder.resolveNodeId(to),
    dashed: arrow.includes('-.->'),
    label: ownLabel || label,
    flow: portFlow(fromPort) ?? portFlow(toPort) ?? portFlow(head),
  };
}
