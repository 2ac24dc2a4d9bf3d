import { OpenLevels } from '../../kit/keeping/open-levels';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface TreeViewNode {
  readonly name: string;
  readonly nodeType: 'directory' | 'file';
  /** "none" for no icon. */
  readonly icon?: string | undefined;
  readonly cssClass?: string | undefined;
  readonly description?: string | undefined;
}

/** A node in its place: the outermost ones have no parent. */
export interface TreeViewEntry {
  readonly node: TreeViewNode;
  readonly parent: TreeViewEntry | undefined;
  readonly depth: number;
}

export interface TreeViewModel extends DocumentTexts {
  readonly type: 'treeView';
  /** In the order of the source: what lies in a node follows it. */
  readonly entries: TreeViewEntry[];
}

/** Adds nodes, each with its indentation, to those that they lie in; files may hold others, too. */
export function treeViewNodes({ entries }: TreeViewModel) {
  const open = new OpenLevels<TreeViewEntry>();
  return (level: number, node: TreeViewNode): void => {
    const parent = open.parentAt(level);
    const entry = { node, parent, depth: parent ? parent.depth + 1 : 0 };
    entries.push(entry);
    open.add(level, entry);
  };
}
