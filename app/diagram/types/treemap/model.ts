import { OpenLevels } from '../../kit/keeping/open-levels';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface TreemapNode {
  /** As written between the quotes. */
  readonly name: string;
  readonly classSelector: string | undefined;
  /** A section has children, a leaf a value. */
  readonly children?: TreemapNode[];
  readonly value?: number;
}

export interface TreemapModel extends DocumentTexts {
  readonly type: 'treemap';
  readonly roots: TreemapNode[];
  /** The declarations of each class. */
  readonly classes: Map<string, string[]>;
}

export const newTreemapModel = (): TreemapModel => ({
  type: 'treemap',
  roots: [],
  classes: new Map(),
});

/** Adds rows, each with its indentation, to the sections that they lie in. */
export function treemapRows({ roots }: TreemapModel) {
  const open = new OpenLevels<TreemapNode>();
  return (level: number, node: TreemapNode): void => {
    (open.parentAt(level)?.children ?? roots).push(node);
    if (node.children) open.add(level, node);
  };
}

/** Takes declarations that are parted by commas; one written "\," belongs to a value. */
export function defineClass({ classes }: TreemapModel, name: string, styleText: string): void {
  const declarations = styleText
    .split(/(?<!\\),/)
    .map((declaration) => declaration.replaceAll('\\,', ',').trim())
    .filter(Boolean);
  const known = classes.get(name);
  if (known) known.push(...declarations);
  else classes.set(name, declarations);
}
