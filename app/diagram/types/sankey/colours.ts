import { fillOf } from '../../engine/colours';
import { compileStyles } from '../../kit/drawing/style-compiler';
import { path } from '../../kit/drawing/svg-path';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { contentHash } from './content-hash';
import type { PlacedLink, PlacedNode } from './flow';
import type { SankeySettings } from './settings';

/** Paints nodes and links. The gradients of the links are collected in `gradients`, by their ids. */
export class FlowPaint {
  readonly gradients = new Map<string, string>();
  private readonly linkColor: string;
  /** The styles of nodes whose colour the author sets. */
  private readonly styles = new Map<string, string>();

  constructor(
    settings: SankeySettings,
    private readonly idPrefix: string,
    private readonly nodeWidth: number,
  ) {
    this.linkColor = settings.linkColor;
    for (const [name, colour] of settings.nodeColors) {
      if (typeof colour === 'string') this.styles.set(name, fillStyle(colour));
    }
  }

  /** The attributes of a node's fill. */
  ofNode({ id, index }: PlacedNode): string {
    return ` fill="${seriesColor(index)}"${this.styles.get(id) ?? ''}`;
  }

  ofLink(link: PlacedLink): string {
    const { source, target } = link;
    switch (this.linkColor) {
      case 'target':
        return this.ofNode(target);
      case 'source':
        return this.ofNode(source);
      case 'gradient':
        return this.ofGradient(link);
      default:
        return ` fill="${seriesColor(source.index)}"${fillStyle(this.linkColor)}`;
    }
  }

  /** Ids count in the whole page: without a prefix of the drawing's own there are none. */
  private ofGradient({ source, target }: PlacedLink): string {
    if (!/^[\w-]+$/.test(this.idPrefix)) return this.ofNode(source);
    const stop = (offset: number, node: PlacedNode) =>
      `<stop offset="${offset}" stop-color="${this.colourOf(node)}"/>`;
    const content =
      path`x1="${source.x + this.nodeWidth}" x2="${target.x}">` + stop(0, source) + stop(1, target);
    const id = `${this.idPrefix}-sankey-${contentHash(content)}`;
    this.gradients.set(
      id,
      `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" ${content}</linearGradient>`,
    );
    return ` fill="url(#${id}) ${this.colourOf(source)}"`;
  }

  private colourOf({ id, index }: PlacedNode): string {
    return fillOf(this.styles.get(id) ?? '') ?? seriesColor(index);
  }
}

const fillStyle = (colour: string) => compileStyles([`fill:${colour}`]).shape;
