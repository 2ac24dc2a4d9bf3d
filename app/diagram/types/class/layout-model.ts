import type { ClassModel, ClassNode, RelationEnd, RelationSide } from './model';

export interface ClassGraphNode {
  readonly id: string;
  readonly kind: 'namespace' | 'class' | 'note' | 'interface';
  readonly label: string;
  /** The index of the namespace around it; -1 for none. */
  readonly parent: number;
  /** What only classes have. */
  readonly record?: ClassNode;
}

export interface ClassGraphEdge {
  readonly id: string;
  readonly src: number;
  readonly dst: number;
  readonly label: string;
  readonly startKind: RelationEnd;
  readonly endKind: RelationEnd;
  readonly startCardinality: string;
  readonly endCardinality: string;
  /** The lengths of dashes and gaps. */
  readonly dash?: string | undefined;
  /** It ties a note to its class. */
  readonly isNote: boolean;
}

export interface ClassGraph {
  readonly nodes: readonly ClassGraphNode[];
  readonly edges: readonly ClassGraphEdge[];
}

const relationDash = '6 4';
const noteDash = '2 4';

/** The nodes and edges that are drawn. Unless namespaces are `nested`, only those with a block of their own are, side by side. */
export function toClassGraph(model: ClassModel, nested: boolean): ClassGraph {
  const nodes: ClassGraphNode[] = [];
  const namespaces = new Map<string, number>();
  for (const { id, label, parent = '', isExplicit } of model.namespaces.values()) {
    if (!nested && !isExplicit) continue;
    const around = nested ? (namespaces.get(parent) ?? -1) : -1;
    namespaces.set(id, nodes.length);
    nodes.push({ id, kind: 'namespace', label: nested ? label : id, parent: around });
  }
  /** A namespace that isn't drawn leaves its members to the one around it. */
  const placeOf = (id: string | undefined) => {
    let at = id;
    while (at !== undefined && !namespaces.has(at)) at = model.namespaces.get(at)?.parent;
    return at === undefined ? -1 : (namespaces.get(at) ?? -1);
  };

  const classes = new Map<string, number>();
  for (const record of model.classes.values()) {
    const { id, label, parent } = record;
    classes.set(id, nodes.length);
    nodes.push({ id, kind: 'class', label, parent: placeOf(parent), record });
  }

  const edges: ClassGraphEdge[] = [];
  for (const [index, { id, text, about, parent }] of model.notes.entries()) {
    const dst = classes.get(about ?? '');
    if (dst !== undefined) {
      edges.push({
        id: `edgeNote${index}`,
        src: nodes.length,
        dst,
        label: '',
        startKind: 'none',
        endKind: 'none',
        startCardinality: '',
        endCardinality: '',
        dash: noteDash,
        isNote: true,
      });
    }
    nodes.push({ id, kind: 'note', label: text, parent: placeOf(parent) });
  }

  const interfaces = new Map<string, number>();
  for (const { id, label, classId } of model.interfaces) {
    const parent = nodes[classes.get(classId) ?? -1]?.parent ?? -1;
    interfaces.set(id, nodes.length);
    nodes.push({ id, kind: 'interface', label, parent });
  }

  const endOf = ({ id, isInterface }: RelationSide) => (isInterface ? interfaces : classes).get(id);
  for (const [index, { start, end, isDashed, label }] of model.relations.entries()) {
    const src = endOf(start);
    const dst = endOf(end);
    if (src === undefined || dst === undefined) continue;
    edges.push({
      id: `id_${start.id}_${end.id}_${index + 1}`,
      src,
      dst,
      label,
      startKind: start.kind,
      endKind: end.kind,
      startCardinality: start.cardinality,
      endCardinality: end.cardinality,
      dash: isDashed ? relationDash : undefined,
      isNote: false,
    });
  }
  return { nodes, edges };
}
