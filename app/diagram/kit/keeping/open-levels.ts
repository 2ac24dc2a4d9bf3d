/** Finds the parents in an outline whose nodes come one after the other, each with its level: how far it is indented. */
export class OpenLevels<Node> {
  private readonly open: { readonly level: number; readonly node: Node }[] = [];

  /** The last node that is indented less than that, if any. What is indented as far or further takes no more children. */
  parentAt(level: number): Node | undefined {
    while ((this.open.at(-1)?.level ?? -Infinity) >= level) this.open.pop();
    return this.open.at(-1)?.node;
  }

  /** Lets the nodes that follow lie in this one. */
  add(level: number, node: Node): void {
    this.open.push({ level, node });
  }
}
