import { toLayoutModel, type FlowEdge, type FlowNode } from '../flowchart/layout-model';
import { kindLooks, kindOfShape, type AgentKind } from './kinds';
import type { AgentflowModel } from './model';

interface AgentNode extends FlowNode {
  readonly kind: AgentKind;
}

export interface AgentGraph {
  readonly nodes: AgentNode[];
  readonly edges: readonly FlowEdge[];
}

/** The nodes and edges that are drawn. The shape of a node follows from its kind, whatever brackets it was written in. */
export function toAgentGraph(model: AgentflowModel, defaultCurve: string | undefined): AgentGraph {
  const { nodes, edges } = toLayoutModel(model, defaultCurve, true);
  return {
    nodes: nodes.map((node) => {
      const kind = kindOf(node, model);
      return { ...node, kind, shape: kindLooks[kind].shape };
    }),
    edges,
  };
}

function kindOf({ id, vertex }: FlowNode, model: AgentflowModel): AgentKind {
  if (!vertex) return 'flow';
  return model.isConnector(id) ? 'connector' : kindOfShape(vertex.type);
}
