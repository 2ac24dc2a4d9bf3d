/** What a node does in a workflow. */
export type AgentKind =
  | 'tool'
  | 'task'
  | 'decision'
  | 'input'
  | 'refdoc'
  | 'connector'
  | 'action'
  | 'flow';

/** How each kind is drawn: the colour of which series it has, and in what shape. */
export const kindLooks: Readonly<
  Record<AgentKind, { readonly series: number; readonly shape: string }>
> = {
  tool: { series: 0, shape: 'subroutine' },
  task: { series: 1, shape: 'roundedRect' },
  decision: { series: 2, shape: 'diamond' },
  input: { series: 3, shape: 'lean-right' },
  refdoc: { series: 4, shape: 'lin-doc' },
  connector: { series: 5, shape: 'roundedRect' },
  action: { series: 6, shape: 'hexagon' },
  flow: { series: 7, shape: 'collapsedGroup' },
};

const shapeWords: ReadonlyMap<string, string> = new Map([
  ...(['task', 'tool', 'input', 'decision', 'refdoc', 'action'] as const).map(
    (kind) => [kind, kindLooks[kind].shape] as const,
  ),
  ['round', 'rect'],
]);

/** A kind may be named where a shape is asked for. */
export const shapeWordFor = (word: string): string => shapeWords.get(word) ?? word;

const kindsByShape: ReadonlyMap<string, AgentKind> = new Map([
  ['subroutine', 'tool'],
  ['subprocess', 'tool'],
  ['subproc', 'tool'],
  ['framed-rectangle', 'tool'],
  ['hexagon', 'action'],
  ['hex', 'action'],
  ['lean-right', 'input'],
  ['lean_right', 'input'],
  ['lin-doc', 'refdoc'],
  ['lined-document', 'refdoc'],
  ['diamond', 'decision'],
]);

/** The kind that a shape stands for; all others are tasks. */
export const kindOfShape = (shape: string | undefined): AgentKind =>
  kindsByShape.get(shape ?? '') ?? 'task';
