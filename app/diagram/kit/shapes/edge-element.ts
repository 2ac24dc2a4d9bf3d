import { escapeSourceText, escapeXml } from '../../engine/svg-text';
import { edgeCasing } from '../../layout/casings';
import { edgeInkInGroup, type FilledBox } from '../../layout/group-ink';
import { arrowHead } from '../../layout/markers';
import type { MarkedPath } from '../../layout/records';
import { emptyStyle, type CompiledStyle } from '../drawing/style-compiler';

/** An edge as it is written: its path, and markers that are drawn already. */
export interface EdgeParts {
  /** Follows the class that all edges have, with a blank before it. */
  readonly classes?: string;
  readonly id: string;
  readonly d: string;
  readonly markers: string;
  /** The colour of the whole edge, when it isn't that of its layer. */
  readonly ink?: string | undefined;
  readonly style?: CompiledStyle;
  readonly thick?: boolean;
  /** The lengths of dashes and gaps. */
  readonly dash?: string | undefined;
}

export function edgeElement(edge: EdgeParts): string {
  const { classes = '', id, d, markers, ink, style = emptyStyle, thick = false, dash } = edge;
  const stroke = ink ? ` stroke="${ink}"` : '';
  const width = thick ? ' stroke-width="2.5"' : '';
  const dashes = dash ? ` stroke-dasharray="${dash}"` : '';
  return (
    `<g class="dravik-edge${classes}" data-id="${escapeSourceText(id)}"${stroke}${style.line}>` +
    `<path d="${d}"${width}${dashes}/>${markers}</g>`
  );
}

/** The layer of all edges, which gives them their colour. */
export const edgesLayerAttrs = ' fill="none" stroke="var(--_l)" stroke-linecap="round"';

export interface ArrowEdge extends Omit<EdgeParts, 'd' | 'markers'> {
  readonly path: MarkedPath & { readonly tokens?: readonly number[] };
  /** The names of the markers; "none" for none. */
  readonly startKind: string;
  readonly endKind: string;
}

/**
 * Draws an edge with its arrowheads in an ink that reads on the filled group around it. An edge that crosses the border of
 * one gets a casing, which `wrapCasings` puts under all edges.
 */
export function drawArrowEdge(
  edge: ArrowEdge,
  filledBoxes: readonly FilledBox[],
): { readonly casing: string; readonly edge: string } {
  const { path, startKind, endKind, style = emptyStyle, thick } = edge;
  const { d, sx, sy, sdx, sdy, ex, ey, edx, edy, tokens } = path;
  const groupInk = edgeInkInGroup(d, [sx, sy, ex, ey], filledBoxes, style.line, tokens);
  const ink = groupInk || edge.ink;
  const colour = ink || (style.stroke && escapeXml(style.stroke)) || 'var(--_l)';
  const markers =
    arrowHead(startKind, sx, sy, sdx, sdy, colour) + arrowHead(endKind, ex, ey, edx, edy, colour);
  return {
    casing: groupInk === '' ? edgeCasing(path, startKind, endKind, style.line, thick) : '',
    edge: edgeElement({ ...edge, d, markers, ink }),
  };
}
