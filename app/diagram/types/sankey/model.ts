import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface SankeyModel extends DocumentTexts {
  readonly type: 'sankey';
  /** By name, in the order in which they are first named. */
  readonly nodes: Map<string, SankeyNode>;
  readonly links: SankeyLink[];
}

interface SankeyNode {
  /** As written; it may hold entity placeholders. */
  readonly id: string;
  readonly index: number;
}

interface SankeyLink {
  readonly source: SankeyNode;
  readonly target: SankeyNode;
  readonly value: number;
}

export const newSankeyModel = (): SankeyModel => ({ type: 'sankey', nodes: new Map(), links: [] });

export function findOrCreateNode({ nodes }: SankeyModel, id: string): SankeyNode {
  const known = nodes.get(id);
  if (known) return known;
  const node = { id, index: nodes.size };
  nodes.set(id, node);
  return node;
}
