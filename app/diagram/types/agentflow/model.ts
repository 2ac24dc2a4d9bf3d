import { isDataMap, type DataMap, type DataValue } from '../../engine/config';
import { DravikError } from '../../engine/dravik-error';
import { sourcePosition } from '../../engine/positions';
import { claimMembers, type GroupEntry } from '../../kit/keeping/group-members';
import { dataEntry } from '../../kit/keeping/shape-data';
import { isShapeName } from '../../kit/keeping/shape-names';
import { StyleCopies } from '../../kit/keeping/style-classes';
import { FlowchartModel, labelTypeOf } from '../flowchart/model';
import type {
  FlowchartOptions,
  FlowchartSubgraph,
  FlowchartVertex,
  LabelText,
  ShapeDataText,
  VertexPart,
} from '../flowchart/records';
import { shapeWordFor } from './kinds';
import { readMetadata } from './metadata';

/** What an agent workflow says. Its groups are flows; connectors stand among the nodes. */
export class AgentflowModel extends FlowchartModel {
  override readonly type = 'agentflow';
  protected override readonly copies = new StyleCopies('agentflow', 'Agentflow');
  private readonly connectors = new Set<string>();
  /** They lie in no flow. */
  private readonly globalNodes = new Set<string>();

  constructor(
    private readonly source: string,
    options: FlowchartOptions,
  ) {
    super(options);
  }

  isConnector(id: string): boolean {
    return this.connectors.has(id);
  }

  /** Data may also describe a flow or a link by its id. */
  override addVertex(id: string, { shapeData, ...part }: VertexPart = {}): void {
    if (!id.trim()) return;
    const data = shapeData && readMetadata(id, shapeData, this.source);
    const flow = this.subgraphLookup.get(id);
    if (shapeData && (flow || this.connectors.has(id))) {
      for (const [key, value] of data ?? []) flow?.metadata.set(key, value);
      return;
    }
    if (id === 'connectors') return;
    const edge = this.edgeById.get(id);
    if (edge) {
      edge.interpolate = (data && dataEntry(data, 'curve')) ?? edge.interpolate;
      return;
    }
    super.addVertex(id, part);
    if (data && shapeData) this.describe(this.vertexOf(id), data, shapeData);
  }

  private describe(vertex: FlowchartVertex, data: DataMap, shapeData: ShapeDataText): void {
    const shape = data.get('shape');
    if (shape) vertex.type = this.checkedShape(shape, shapeData);
    const label = dataEntry(data, 'label');
    if (label === undefined) return;
    vertex.text = label;
    vertex.labelType = labelTypeOf(data.get('labelType'));
  }

  private checkedShape(shape: DataValue, { place }: ShapeDataText): string {
    const fail = (name: string, hint = ''): never => {
      const position = sourcePosition(this.source, place);
      const details = { type: this.type, ...position };
      throw new DravikError(`No such shape: ${name}.${hint}`, 'semantic', details);
    };
    if (typeof shape !== 'string') return fail(jsonOf(shape));
    if (shape !== shape.toLowerCase() || shape.includes('_')) {
      return fail(shape, ' Shape names should be lowercase.');
    }
    const word = shapeWordFor(shape);
    return isShapeName(word) || word === 'constructor' ? word : fail(word);
  }

  /** Closes a flow, or adds to one that was closed before, and returns its id. */
  override addSubGraph(
    identifier: LabelText | undefined,
    entries: readonly GroupEntry[],
    title: LabelText | undefined,
  ): string {
    const id = identifier?.text.trim() || `subGraph${this.subCount}`;
    this.subCount++;
    const { members, direction } = claimMembers(id, entries, this.members);
    const known = this.subgraphLookup.get(id);
    const newTitle = title?.text.trim();
    const flow: FlowchartSubgraph = {
      id,
      nodes: [...(known?.nodes ?? []), ...members],
      title: newTitle || (known?.title ?? ''),
      labelType: (newTitle && title?.type) || (known?.labelType ?? 'text'),
      classes: known?.classes ?? [],
      dir: direction ?? known?.dir ?? (this.options.inheritDir ? this.direction : undefined),
      metadata: known?.metadata ?? new Map(),
    };
    if (known) this.subgraphs[this.subgraphs.indexOf(known)] = flow;
    else this.subgraphs.push(flow);
    this.subgraphLookup.set(id, flow);
    return id;
  }

  addGlobal(entries: readonly GroupEntry[]): void {
    for (const entry of entries) {
      const ids = typeof entry === 'string' ? [entry] : 'direction' in entry ? [] : entry;
      for (const id of ids) this.globalNodes.add(id);
    }
  }

  /** Returns its id; empty when it has none. */
  addConnector(identifier: LabelText | undefined, title: LabelText | undefined): string {
    const id = identifier?.text.trim() ?? '';
    const text = title?.text.trim();
    const known = this.connectors.has(id) ? this.nodes.get(id) : undefined;
    if (known) {
      known.text = text || known.text;
    } else if (id) {
      this.connectors.add(id);
      this.nodes.set(id, { id, text: text || id, labelType: 'text', styles: [], classes: [] });
    }
    return id;
  }

  /** When all is read, global nodes leave their flows, and of flows that lie in each other the last one holds the others. */
  settleFlows(): void {
    const parents = new Map<string, string>();
    const settled = new Set<string>();
    const liesIn = (id: string, outer: string) => {
      let at: string | undefined = id;
      while (at !== undefined && at !== outer) at = parents.get(at);
      return at !== undefined;
    };
    for (const [place, flow] of [...this.subgraphs.entries()].toReversed()) {
      const { id } = flow;
      const nodes = flow.nodes.filter(
        (node) => !this.globalNodes.has(node) && !(settled.has(node) && liesIn(id, node)),
      );
      for (const node of nodes) parents.set(node, id);
      settled.add(id);
      this.subgraphs[place] = { ...flow, nodes };
    }
  }
}

const jsonOf = (value: DataValue): string =>
  JSON.stringify(value, (_, entry: DataValue) =>
    isDataMap(entry) ? Object.fromEntries(entry) : entry,
  );
