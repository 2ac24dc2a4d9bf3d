import { OpenLevels } from '../../kit/keeping/open-levels';

export interface IshikawaNode {
  readonly text: string;
  /** 0 for the effect, 1 for categories, more for causes. */
  readonly depth: number;
  readonly parent: IshikawaNode | undefined;
  readonly children: IshikawaNode[];
}

export class IshikawaModel {
  readonly type = 'ishikawa';
  /** In the order of the source: the effect first. */
  readonly nodes: IshikawaNode[] = [];
  private readonly open = new OpenLevels<IshikawaNode>();
  private baseLevel: number | undefined;

  constructor(readonly title: string | undefined) {}

  /** The first line is the effect; whatever stands further left than the first category is one, too. */
  addNode(level: number, text: string): void {
    const [root] = this.nodes;
    if (root) this.baseLevel ??= level;
    const depth = root ? Math.max(1, level - (this.baseLevel ?? 0) + 1) : 0;
    const parent = this.open.parentAt(depth);
    const node = { text, depth: parent ? parent.depth + 1 : 0, parent, children: [] };
    parent?.children.push(node);
    this.nodes.push(node);
    this.open.add(depth, node);
  }
}
