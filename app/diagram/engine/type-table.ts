import type { Detection } from './type-module';
import type { TypeLoader, TypeLoaders } from './type-registry';

/** All that is known of a diagram type before its code is fetched. */
interface TypeRow {
  readonly type: string;
  /** What its sources begin with, by the name of the language's variant; the first that matches wins. */
  readonly begins: Readonly<Record<string, RegExp>>;
  /** Absent as long as nobody has written the type. */
  readonly load?: TypeLoader;
}

export const typeTable: readonly TypeRow[] = [
  {
    type: 'agentflow',
    begins: { agentflow: /^agentflow-beta\b/ },
    load: () => import('../types/agentflow'),
  },
  {
    type: 'architecture',
    begins: { architecture: /^architecture/ },
    load: () => import('../types/architecture'),
  },
  { type: 'block', begins: { block: /^block/ }, load: () => import('../types/block') },
  {
    type: 'c4',
    begins: { c4: /^C4(?:Context|Container|Component|Dynamic|Deployment)/ },
    load: () => import('../types/c4'),
  },
  {
    type: 'class',
    begins: { classDiagram: /^classDiagram/ },
    load: () => import('../types/class'),
  },
  {
    type: 'cynefin',
    begins: { cynefin: /^cynefin-beta(?=[\s:]|$)/ },
    load: () => import('../types/cynefin'),
  },
  { type: 'er', begins: { er: /^erDiagram/ }, load: () => import('../types/er') },
  {
    type: 'eventmodeling',
    begins: { eventmodeling: /^eventmodeling/ },
    load: () => import('../types/eventmodeling'),
  },
  {
    type: 'flowchart',
    begins: { 'flowchart-elk': /^flowchart-elk/, 'flowchart-v2': /^(?:graph|flowchart)/ },
    load: () => import('../types/flowchart'),
  },
  { type: 'gantt', begins: { gantt: /^gantt/ }, load: () => import('../types/gantt') },
  { type: 'gitGraph', begins: { gitGraph: /^gitGraph/ }, load: () => import('../types/gitGraph') },
  { type: 'info', begins: { info: /^info/ }, load: () => import('../types/info') },
  {
    type: 'ishikawa',
    begins: { ishikawa: /^ishikawa(?:-beta)?\b/i },
    load: () => import('../types/ishikawa'),
  },
  { type: 'journey', begins: { journey: /^journey/ }, load: () => import('../types/journey') },
  { type: 'kanban', begins: { kanban: /^kanban/ }, load: () => import('../types/kanban') },
  { type: 'mindmap', begins: { mindmap: /^mindmap/ }, load: () => import('../types/mindmap') },
  { type: 'packet', begins: { packet: /^packet/ }, load: () => import('../types/packet') },
  { type: 'pie', begins: { pie: /^pie/ }, load: () => import('../types/pie') },
  {
    type: 'quadrantChart',
    begins: { quadrantChart: /^quadrantChart/ },
    load: () => import('../types/quadrantChart'),
  },
  { type: 'radar', begins: { radar: /^radar-beta/ }, load: () => import('../types/radar') },
  {
    type: 'railroad',
    begins: {
      railroad: /^railroad-beta/i,
      railroadEbnf: /^railroad-ebnf-beta/i,
      railroadAbnf: /^railroad-abnf-beta/i,
      railroadPeg: /^railroad-peg-beta/i,
    },
    load: () => import('../types/railroad'),
  },
  {
    type: 'requirement',
    begins: { requirement: /^requirement/ },
    load: () => import('../types/requirement'),
  },
  { type: 'sankey', begins: { sankey: /^sankey/ }, load: () => import('../types/sankey') },
  {
    type: 'sequence',
    begins: { sequence: /^sequenceDiagram/ },
    load: () => import('../types/sequence'),
  },
  {
    type: 'state',
    begins: { stateDiagram: /^stateDiagram/ },
    load: () => import('../types/state'),
  },
  {
    type: 'swimlane',
    begins: { swimlane: /^swimlane-beta\b/ },
    load: () => import('../types/swimlane'),
  },
  { type: 'timeline', begins: { timeline: /^timeline/ }, load: () => import('../types/timeline') },
  {
    type: 'treeView',
    begins: { treeView: /^treeView-beta/ },
    load: () => import('../types/treeView'),
  },
  { type: 'treemap', begins: { treemap: /^treemap/ }, load: () => import('../types/treemap') },
  {
    type: 'usecase',
    begins: { usecase: /^usecase-beta(?=\s|$)/ },
    load: () => import('../types/usecase'),
  },
  { type: 'venn', begins: { venn: /^venn-beta/ }, load: () => import('../types/venn') },
  {
    type: 'wardley',
    begins: { wardley: /^wardley-beta/i },
    load: () => import('../types/wardley'),
  },
  { type: 'xychart', begins: { xychart: /^xychart/ }, load: () => import('../types/xychart') },
];

/** The diagram types, each fetched when a diagram first needs it. */
export const typeLoaders: TypeLoaders = new Map(
  typeTable.flatMap(({ type, load }) => (load ? [[type, load] as const] : [])),
);

/** The type that the first word of a prepared text names. */
export function detectDiagram(text: string): Detection | null {
  const start = text.trimStart();
  for (const { type, begins } of typeTable) {
    const variant = Object.entries(begins).find(([, pattern]) => pattern.test(start));
    if (variant) return { type, mermaidType: variant[0] };
  }
  return null;
}
