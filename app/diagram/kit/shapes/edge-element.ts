import { contrastInk } from '../../engine/colours';
import { escapeSourceText, escapeXml, svgNum } from '../../engine/svg-text';
import { casingFor } from '../../layout/casings';
import {
  entersGroup,
  groupAt,
  inksAlong,
  recolorMarkers,
  type FilledBox,
  type InkedStretch,
} from '../../layout/group-ink';
import { arrowHead } from '../../layout/markers';
import { pathTokens } from '../../layout/path-points';
import type { MarkedPath } from '../../layout/records';
import { emptyStyle, type CompiledStyle } from '../drawing/style-compiler';

/** An edge as it is written: its path, and markers that are drawn already. */
interface EdgeParts {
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
  /** The path in parts of different inks. */
  readonly stretches?: readonly InkedStretch[];
}

export function edgeElement(edge: EdgeParts): string {
  const { classes = '', id, d, markers, ink, style = emptyStyle, thick = false, dash } = edge;
  const stroke = ink ? ` stroke="${ink}"` : '';
  const attrs = (thick ? ' stroke-width="2.5"' : '') + (dash ? ` stroke-dasharray="${dash}"` : '');
  const line = edge.stretches
    ? edge.stretches.map((stretch) => drawStretch(stretch, attrs, dash)).join('')
    : `<path d="${d}"${attrs}/>`;
  return (
    `<g class="dravik-edge${classes}" data-id="${escapeSourceText(id)}"${stroke}${style.line}>` +
    `${line}${markers}</g>`
  );
}

function drawStretch({ d, ink, start }: InkedStretch, attrs: string, dash?: string): string {
  const stroke = ink ? ` stroke="${ink}"` : '';
  const offset = dash ? ` stroke-dashoffset="${svgNum(start)}"` : '';
  return `<path class="dravik-stretch" d="${d}"${stroke}${attrs}${offset}/>`;
}

/** The layer of all edges, which gives them their colour. */
export const edgesLayerAttrs = ' fill="none" stroke="var(--_l)" stroke-linecap="round"';

interface EdgeOnPath extends Omit<EdgeParts, 'd' | 'markers'> {
  readonly path: MarkedPath & { readonly tokens?: readonly number[] };
}

interface ArrowEdge extends EdgeOnPath {
  /** The names of the markers; "none" for none. */
  readonly startKind: string;
  readonly endKind: string;
}

/** Draws an edge with its arrowheads as `drawEdgeOnGround` does. */
export function drawArrowEdge(
  { startKind, endKind, ...edge }: ArrowEdge,
  filledBoxes: readonly FilledBox[],
): DrawnEdge {
  const { sx, sy, sdx, sdy, ex, ey, edx, edy } = edge.path;
  return drawEdgeOnGround(
    edge,
    (colour, outline) => arrowHead(startKind, sx, sy, sdx, sdy, colour, outline),
    (colour, outline) => arrowHead(endKind, ex, ey, edx, edy, colour, outline),
    filledBoxes,
  );
}

/** Draws the marker of an end in the edge's colour. */
type MarkerDrawer = (colour: string, outline?: string) => string;

interface DrawnEdge {
  /** For `wrapCasings`, which puts it under all edges. */
  readonly casing: string;
  readonly edge: string;
}

/** How far behind its tip a marker lies, more or less. */
const markerMiddle = 4;

/**
 * Draws an edge so that it is seen on the filled groups that it comes through: over each of them it takes the ink that reads
 * there. Only where none is known it gets a casing. An author's colour stays as it is.
 */
export function drawEdgeOnGround(
  edge: EdgeOnPath,
  drawStart: MarkerDrawer,
  drawEnd: MarkerDrawer,
  filledBoxes: readonly FilledBox[],
): DrawnEdge {
  const { path, style = emptyStyle, thick } = edge;
  const { d, sx, sy, sdx, sdy, ex, ey, edx, edy, tokens = pathTokens(d) } = path;
  if (style.stroke || !entersGroup(d, [sx, sy, ex, ey], filledBoxes, tokens)) {
    const colour = (style.stroke && escapeXml(style.stroke)) || edge.ink || 'var(--_l)';
    const markers = drawStart(colour) + drawEnd(colour);
    return { casing: '', edge: edgeElement({ ...edge, d, markers }) };
  }

  const { stretches, isUnclear } = inksAlong(tokens, filledBoxes);
  const [first] = stretches;
  const isOfOneInk = stretches.length === 1;
  const ink = (isOfOneInk && first?.ink) || edge.ink;
  const markerAt = (x: number, y: number, draw: MarkerDrawer) => {
    const group = groupAt({ x, y }, filledBoxes);
    const inkThere = group && contrastInk(group.shape);
    if (!inkThere) return draw(ink ?? 'var(--_l)');
    const marker = recolorMarkers(draw(inkThere), group);
    return inkThere === ink || !marker ? marker : `<g stroke="${inkThere}">${marker}</g>`;
  };
  const markers =
    markerAt(sx - sdx * markerMiddle, sy - sdy * markerMiddle, drawStart) +
    markerAt(ex - edx * markerMiddle, ey - edy * markerMiddle, drawEnd);
  const halos = isUnclear
    ? drawStart(background, background) + drawEnd(background, background)
    : '';
  const parts = { ...edge, d, markers, ink };
  return {
    casing: isUnclear ? casingFor(d, halos, style.line, thick) : '',
    edge: edgeElement(isOfOneInk ? parts : { ...parts, stretches }),
  };
}

const background = 'var(--_bg)';
