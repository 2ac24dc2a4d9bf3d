/** A diagram type, and the name of the language's variant that selects it. */
export interface Detection {
  readonly type: string;
  readonly mermaidType: string;
}

/** The first row whose pattern matches wins: longer names stand before those that they begin with. */
const rows: readonly (readonly [leading: RegExp, type: string, mermaidType?: string])[] = [
  [/^flowchart-elk/, 'flowchart', 'flowchart-elk'],
  [/^mindmap/, 'mindmap'],
  [/^architecture/, 'architecture'],
  [/^agentflow-beta\b/, 'agentflow'],
  [/^C4(?:Context|Container|Component|Dynamic|Deployment)/, 'c4'],
  [/^kanban/, 'kanban'],
  [/^classDiagram/, 'class', 'classDiagram'],
  [/^erDiagram/, 'er'],
  [/^gantt/, 'gantt'],
  [/^info/, 'info'],
  [/^pie/, 'pie'],
  [/^requirement/, 'requirement'],
  [/^sequenceDiagram/, 'sequence'],
  [/^swimlane-beta\b/, 'swimlane'],
  [/^(?:graph|flowchart)/, 'flowchart', 'flowchart-v2'],
  [/^timeline/, 'timeline'],
  [/^gitGraph/, 'gitGraph'],
  [/^stateDiagram/, 'state', 'stateDiagram'],
  [/^journey/, 'journey'],
  [/^quadrantChart/, 'quadrantChart'],
  [/^sankey/, 'sankey'],
  [/^packet/, 'packet'],
  [/^xychart/, 'xychart'],
  [/^block/, 'block'],
  [/^eventmodeling/, 'eventmodeling'],
  [/^treeView-beta/, 'treeView'],
  [/^radar-beta/, 'radar'],
  [/^ishikawa(?:-beta)?\b/i, 'ishikawa'],
  [/^treemap/, 'treemap'],
  [/^railroad-beta/i, 'railroad'],
  [/^railroad-ebnf-beta/i, 'railroad', 'railroadEbnf'],
  [/^railroad-abnf-beta/i, 'railroad', 'railroadAbnf'],
  [/^railroad-peg-beta/i, 'railroad', 'railroadPeg'],
  [/^venn-beta/, 'venn'],
  [/^wardley-beta/i, 'wardley'],
  [/^cynefin-beta(?=[\s:]|$)/, 'cynefin'],
  [/^usecase-beta(?=\s|$)/, 'usecase'],
];

/** The type that the first word of a prepared text names. */
export function detectDiagram(text: string): Detection | null {
  const start = text.trimStart();
  const row = rows.find(([leading]) => leading.test(start));
  return row ? { type: row[1], mermaidType: row[2] ?? row[1] } : null;
}
