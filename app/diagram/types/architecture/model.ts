import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';

/** A side of a service: left, right, top, bottom. */
export type ArchitectureSide = 'L' | 'R' | 'T' | 'B';

export interface ArchitectureNode {
  readonly id: string;
  readonly type: 'service' | 'junction';
  readonly icon?: string | undefined;
  /** Stands in place of an icon. */
  readonly iconText?: string | undefined;
  readonly title?: string | undefined;
  /** The group that holds it. */
  readonly in?: string | undefined;
}

export interface ArchitectureGroup {
  readonly id: string;
  readonly icon?: string | undefined;
  readonly title?: string | undefined;
  readonly in?: string | undefined;
}

export interface ArchitectureEnd {
  readonly id: string;
  readonly side: ArchitectureSide;
  /** It has an arrowhead. */
  readonly into: boolean;
  /** The edge ends at the border of the group around the node. */
  readonly group: boolean;
}

export interface ArchitectureEdge {
  readonly left: ArchitectureEnd;
  readonly right: ArchitectureEnd;
  readonly title?: string | undefined;
}

export interface LayoutHint {
  readonly direction: 'row' | 'column';
  readonly members: readonly string[];
}

function fail(message: string): never {
  throw new DravikError(message, 'semantic', { type: 'architecture' });
}

/** What an architecture diagram says. Drawing it changes nothing here. */
export class ArchitectureModel implements DocumentTexts {
  title: string | undefined;
  accTitle: string | undefined;
  accDescr: string | undefined;
  readonly nodes = new Map<string, ArchitectureNode>();
  readonly groups = new Map<string, ArchitectureGroup>();
  readonly edges: ArchitectureEdge[] = [];
  readonly layoutHints: LayoutHint[] = [];

  /** Groups come before all nodes, and a group before those inside it. */
  addGroup(group: ArchitectureGroup): void {
    this.checkPlace('group', group);
    this.groups.set(group.id, group);
  }

  addNode(node: ArchitectureNode): void {
    this.checkPlace(node.type, node);
    this.nodes.set(node.id, node);
  }

  addEdge(edge: ArchitectureEdge): void {
    const ends = [
      ['left', edge.left],
      ['right', edge.right],
    ] as const;
    for (const [name, { id }] of ends) {
      if (this.nodes.has(id) || this.groups.has(id)) continue;
      fail(
        `The ${name}-hand id [${id}] does not yet exist. ` +
          'Please create the service/group before declaring an edge to it.',
      );
    }
    for (const [name, { id }] of ends) {
      if (!this.groups.has(id)) continue;
      fail(`The ${name}-hand id [${id}] is a group. Add {group} to a service inside it instead.`);
    }
    const [group, otherGroup] = ends.map(([, { id }]) => this.nodes.get(id)?.in);
    for (const [name, { id, group: isAtBorder }] of ends) {
      if (!isAtBorder || group === undefined || group !== otherGroup) continue;
      fail(
        `The ${name}-hand id [${id}] is modified to traverse the group boundary, ` +
          'but the edge does not pass through two groups.',
      );
    }
    this.edges.push(edge);
  }

  addLayoutHint(hint: LayoutHint): void {
    const { direction, members } = hint;
    const seen = new Set<string>();
    for (const id of members) {
      if (!this.nodes.has(id)) {
        fail(`align ${direction} references [${id}], which is not a service or junction`);
      }
      if (seen.has(id)) fail(`align ${direction} lists [${id}] more than once`);
      seen.add(id);
    }
    this.layoutHints.push(hint);
  }

  private checkPlace(kind: string, { id, in: parent }: ArchitectureGroup): void {
    const owner = this.groups.has(id) ? 'group' : this.nodes.has(id) ? 'node' : undefined;
    if (owner) fail(`The ${kind} id [${id}] is already in use by another ${owner}`);
    if (parent === undefined || this.groups.has(parent)) return;
    if (parent === id) fail(`The ${kind} [${id}] cannot be placed within itself`);
    if (this.nodes.has(parent)) fail(`The ${kind} [${id}]'s parent is not a group`);
    fail(
      `The ${kind} [${id}]'s parent does not exist. ` +
        `Please make sure the parent is created before this ${kind}`,
    );
  }
}
