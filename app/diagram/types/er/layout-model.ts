import type { Cardinality, ErEntity, ErModel } from './model';

/** An entity, or a subgraph. */
export interface ErNode {
  /** The name of an entity or the id of a subgraph. */
  readonly id: string;
  readonly label: string;
  /** The index of the subgraph around it; -1 for none. */
  readonly parent: number;
  readonly cssClasses: readonly string[];
  /** Its own style declarations, which come after those of its classes. */
  readonly styles: readonly string[];
  /** What only entities have. */
  readonly entity?: ErEntity;
  /** A subgraph's own direction. */
  readonly direction?: string | undefined;
}

export interface ErEdge {
  readonly id: string;
  readonly src: number;
  readonly dst: number;
  readonly label: string;
  readonly startCardinality: Cardinality;
  readonly endCardinality: Cardinality;
  readonly isIdentifying: boolean;
}

export interface ErGraph {
  readonly nodes: readonly ErNode[];
  readonly edges: readonly ErEdge[];
}

/** The nodes and edges that are drawn: an entity with the name of a subgraph means that subgraph. */
export function toErGraph({ subgraphs, entities, relationships }: ErModel): ErGraph {
  const outerFirst = subgraphs.toReversed();
  const parents = new Map<string, number>();
  const places = new Map<string, number>();
  for (const [place, { id, members }] of outerFirst.entries()) {
    for (const member of members) parents.set(member, place);
    if (!places.has(id)) places.set(id, place);
  }
  const parentOf = (name: string) => parents.get(name) ?? -1;

  const nodes = outerFirst.map(({ id, title, direction, cssClasses, styles }): ErNode => {
    return { id, label: title, parent: parentOf(id), cssClasses, styles, direction };
  });
  for (const entity of entities.values()) {
    const { id, name, alias, cssClasses, styles } = entity;
    const subgraph = places.get(name);
    if (subgraph === undefined) {
      places.set(id, nodes.length);
      nodes.push({
        id: name,
        label: alias || name,
        parent: parentOf(name),
        cssClasses,
        styles,
        entity,
      });
    } else {
      places.set(id, subgraph);
    }
  }

  const edges = relationships.flatMap((relationship, index): readonly ErEdge[] => {
    const { start, end } = relationship;
    const src = places.get(start);
    const dst = places.get(end);
    if (src === undefined || dst === undefined) return [];
    return [{ ...relationship, id: `id_${start}_${end}_${index}`, src, dst }];
  });
  return { nodes, edges };
}
