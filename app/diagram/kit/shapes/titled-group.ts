import { contrastInk, fillOf, hasVisibleFill, labelInkAttr } from '../../engine/colours';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import type { FilledBox } from '../../layout/group-ink';
import type { Box, CompoundNode } from '../../layout/records';
import { drawGroupBox, inkWash } from '../drawing/box-drawing';
import { drawLabel } from '../drawing/label-drawing';
import type { LabelLayout } from '../drawing/label-types';
import type { CompiledStyle } from '../drawing/style-compiler';
import { drawGroupTitle, placeGroupTitle, titleHitsEdge, type RouteXs } from './group-titles';
import { groupElement } from './node-element';

/** A node of a drawing in its place. `box.parent` is an index in the list of all nodes. */
interface PlacedNode {
  readonly box: CompoundNode;
  readonly style: CompiledStyle;
}

interface TitledGroup extends PlacedNode {
  readonly id: string;
  readonly label: LabelLayout;
  /** Follow the class that all groups have, with a blank before each. */
  readonly classes: string;
}

const titleMargin = 8;
const deepestShade = 8;

/**
 * Groups in the order in which they are drawn: one that lies in another covers it, whichever was written first. The
 * layouts take their nodes as they were written.
 */
export function outerFirst<Node extends { readonly box: CompoundNode }>(
  nodes: readonly Node[],
): readonly Node[] {
  const depthOf = ({ box }: Node) => {
    let depth = 0;
    for (let at = box.parent; at >= 0 && depth < nodes.length; depth++) {
      at = nodes[at]?.box.parent ?? -1;
    }
    return depth;
  };
  return nodes
    .map((node) => ({ node, depth: depthOf(node) }))
    .sort((one, other) => one.depth - other.depth)
    .map(({ node }) => node);
}

/** The groups with a fill, on which edges need an ink that reads there. `groups` are in the order in which they are drawn. */
export const filledBoxesOf = (
  groups: readonly { readonly box: Readonly<Box>; readonly style: CompiledStyle }[],
): readonly FilledBox[] =>
  groups
    .filter(({ style }) => hasVisibleFill(style.shape))
    .map(({ box: { x, y, w, h }, style: { shape } }) => ({
      box: [x - w / 2, y - h / 2, x + w / 2, y + h / 2],
      shape,
    }));

/** Draws a group of `nodes`. Its title is drawn apart, over the edges, when one runs through it. */
export function drawTitledGroup(
  group: TitledGroup,
  nodes: readonly PlacedNode[],
  routeXs: RouteXs,
  icons?: IconHook,
): { readonly group: string; readonly title: string } {
  const { id, box, style, label, classes } = group;
  const x = placeGroupTitle(box, label.width, routeXs, box.padX);
  const y = box.y - box.h / 2 + titleMargin + label.height / 2;
  const { inside, above } = drawTitle(group, x, y, nodes, routeXs, icons, 'var(--_m)');
  const frame = drawGroupBox(box, style.shape, inkAround(group, nodes));
  return { group: groupElement(classes, id, frame + inside), title: above };
}

/** The title of a group with its middle at (x, y): `inside` the group, or `above` all edges when one runs through it. */
export function drawTitle(
  group: Omit<TitledGroup, 'classes'>,
  x: number,
  y: number,
  nodes: readonly PlacedNode[],
  routeXs: RouteXs,
  icons?: IconHook,
  usualInk?: string,
): { readonly inside: string; readonly above: string } {
  const { id, box, style, label } = group;
  const ink = labelInkAttr(style, inkAround(group, nodes) ?? usualInk);
  const attrs = ` class="dravik-cluster-label"${ink}${style.text}`;
  if (!titleHitsEdge(box, label.width, x, routeXs)) {
    return { inside: drawLabel(label, x, y, attrs, icons), above: '' };
  }
  const ground = groundIn(group, nodes);
  const above = drawGroupTitle(label, x, y, attrs, escapeSourceText(id), ground, icons);
  return { inside: '', above };
}

/** The ink that reads on the author's fill around a group, if there is one and the group has none itself. */
export function inkAround(group: PlacedNode, nodes: readonly PlacedNode[]): string | undefined {
  const { filled, depth } = fillUnder(group, nodes);
  return filled && depth > 0 ? contrastInk(filled.style.shape) : undefined;
}

/** The colour inside a group: its fill, or a shade of what is around it, which is darker the deeper it lies. */
function groundIn(group: PlacedNode, nodes: readonly PlacedNode[]): string {
  const { filled, depth } = fillUnder(group, nodes);
  const ground = (filled && fillOf(filled.style.shape)?.trim()) ?? 'var(--_bg)';
  if (depth === 0) return ground;
  const ink = inkAround(group, nodes);
  const share = 1 - (1 - (ink === undefined ? 0.5 : inkWash)) ** depth;
  return `color-mix(in srgb,${ink ?? 'var(--_a)'} ${svgNum(100 * share)}%,${ground})`;
}

/** The innermost group with a fill that holds the group, or is it, and how many without one lie over it. */
function fillUnder(group: PlacedNode, nodes: readonly PlacedNode[]) {
  let depth = 0;
  let filled: PlacedNode | undefined = group;
  while (filled && depth < deepestShade && !hasVisibleFill(filled.style.shape)) {
    filled = nodes[filled.box.parent];
    depth++;
  }
  return { filled: filled && hasVisibleFill(filled.style.shape) ? filled : undefined, depth };
}
