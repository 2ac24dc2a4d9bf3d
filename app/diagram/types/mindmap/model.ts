import { DravikError } from '../../engine/dravik-error';
import { OpenLevels } from '../../kit/keeping/open-levels';
import type { OutlineBuilder } from '../../kit/reading/outline-parser';
import { outlineShape, type OutlineShape } from '../../kit/reading/outline-shape';

/** How many branches have a class of their own before these repeat. */
const sectionCount = 11;

export interface MindmapNode {
  /** Its place in the list of all nodes. */
  readonly id: number;
  /** The name that was written before its brackets, or its text. */
  readonly nodeId: string;
  readonly descr: string;
  readonly type: OutlineShape;
  readonly children: MindmapNode[];
  /** Which branch it lies in; the root lies in none. */
  readonly section: number | undefined;
  icon?: string;
  class?: string;
}

export class MindmapModel implements OutlineBuilder {
  readonly type = 'mindmap';
  /** In the order of the source: the root first, parents before their children. */
  readonly nodes: MindmapNode[] = [];
  readonly getType = outlineShape;
  private readonly open = new OpenLevels<MindmapNode>();

  constructor(readonly title: string | undefined) {}

  addNode(level: number, nodeId: string, descr: string, type: OutlineShape): void {
    const parent = this.open.parentAt(level);
    if (!parent && this.nodes.length > 0) {
      const message = `There can be only one root. No parent could be found for ("${descr}")`;
      throw new DravikError(message, 'semantic', { type: 'mindmap' });
    }
    const section = parent && (parent.section ?? parent.children.length % sectionCount);
    const node = { id: this.nodes.length, nodeId, descr, type, children: [], section };
    parent?.children.push(node);
    this.nodes.push(node);
    this.open.add(level, node);
  }

  decorateNode(decoration: { readonly icon: string } | { readonly class: string }): void {
    Object.assign(this.nodes.at(-1) ?? {}, decoration);
  }
}
