import type { DataMap } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import {
  compileNodeStyles,
  emptyStyle,
  type CompiledStyle,
} from '../../kit/drawing/style-compiler';
import { lengthSetting } from '../../kit/keeping/type-settings';
import type { PlacedShape } from '../../kit/shapes/edge-ends-on-shapes';
import {
  isHorizontalDir,
  newCompoundNode,
  normalizeDirection,
  type CompoundNode,
  type Direction,
} from '../../layout/records';
import type { StateGraph, StateKind, StateNode } from './graph';

const sideMargin = 16;
const textMargin = 10;
const leastWidth = 56;
/** Around the line under a state's name. */
export const lineGap = 14;
const compositeInset = 16;
const regionInset = 10;
const widestNote = 320;
const barThickness = 8;
/** In a narrow place. */
const narrowInset = 10;
const narrowNote = 140;
const narrowLabel = 100;

/** What one build of a drawing follows. */
export interface BuildSettings {
  readonly section: DataMap;
  readonly options: RenderOptions;
  readonly labels: LabelMaker;
  readonly fontSize: number;
  readonly smallSize: number;
  /** That of the outermost states. */
  readonly direction: Direction;
  /** The drawing was too wide without it. */
  readonly compact: boolean;
  readonly curve: string | undefined;
}

/**
 * What the layout places: the states, and helpers that nobody sees. An "aside" holds a state with what stands beside it, an
 * "anchor" stands for the border of the composite state around it.
 */
export interface StateItem extends PlacedShape {
  readonly kind: StateKind | 'aside' | 'anchor';
  /** What only states have. */
  readonly node?: StateNode;
  readonly style: CompiledStyle;
  readonly label: LabelLayout;
  readonly lines: readonly LabelLayout[];
  /** The height of a composite state's band with the title. */
  readonly titleHeight: number;
}

const wrapWidth = ({ section }: BuildSettings) => lengthSetting(section, 'wrappingWidth', 200);

export const layOutTransition = (label: string, settings: BuildSettings): LabelLayout => {
  const { labels, smallSize, compact } = settings;
  const width = Math.min(wrapWidth(settings), compact ? narrowLabel : Infinity);
  return labels(label, true, smallSize, width);
};

/** An item that nobody sees. */
export const helperItem = (
  kind: 'aside' | 'anchor',
  box: CompoundNode,
  isSideways: boolean,
): StateItem => ({
  kind,
  style: emptyStyle,
  label: emptyLabel,
  lines: [],
  titleHeight: 0,
  shape: 'rect',
  w: 0,
  h: 0,
  box,
  isSideways,
});

/** Measures all states. */
export function measureStates({ nodes, edges }: StateGraph, settings: BuildSettings): StateItem[] {
  const leaving = nodes.map(() => 0);
  const arriving = nodes.map(() => 0);
  for (const { src, dst, isNote } of edges) {
    if (isNote) continue;
    leaving[src] = (leaving[src] ?? 0) + 1;
    arriving[dst] = (arriving[dst] ?? 0) + 1;
  }
  return nodes.map((node, index): StateItem => {
    const around = nodes[node.parent];
    const flow = around ? normalizeDirection(around.direction) : settings.direction;
    const degree = Math.max(leaving[index] ?? 0, arriving[index] ?? 0);
    return measureState(node, isHorizontalDir(flow), degree, settings);
  });
}

function measureState(
  node: StateNode,
  isSideways: boolean,
  degree: number,
  settings: BuildSettings,
): StateItem {
  const { labels, fontSize, smallSize, compact } = settings;
  const { kind, direction, isParted, parent } = node;
  const style = compileNodeStyles(node.declarations, fontSize);
  const size = style.fontSize ?? fontSize;
  const item = (
    shape: string,
    w: number,
    h: number,
    label = emptyLabel,
    lines: readonly LabelLayout[] = [],
  ): StateItem => ({
    kind,
    node,
    style,
    label,
    lines,
    titleHeight: 0,
    shape,
    w,
    h,
    box: newCompoundNode(w, h, parent),
    isSideways,
  });
  const group = (label: LabelLayout, inset: number): StateItem => {
    const titleHeight = label.height > 0 ? label.height + 12 : 0;
    const plain = item('group', 0, 0, label);
    Object.assign(plain.box, {
      isGroup: true,
      // Regions stand side by side, across the flow; in a narrow place one below the other.
      dir: isParted && compact ? 'LR' : normalizeDirection(direction),
      padX: inset,
      padTop: titleHeight + inset,
      padBottom: inset,
      minW: label.width > 0 ? label.width + 2 * inset : 0,
      span: Infinity,
    });
    return { ...plain, titleHeight };
  };

  switch (kind) {
    case 'composite': {
      const title = labels(node.label, true, size, unwrappedWidth, style.bits);
      return group(title, compact ? narrowInset : compositeInset);
    }
    case 'region':
      return group(emptyLabel, regionInset);
    case 'start':
      return item('sm-circ', 14, 14);
    case 'end':
      return item('fr-circ', 18, 18);
    case 'choice':
      return item('diam', 30, 30);
    case 'fork':
    case 'join': {
      const length = Math.max(72, Math.min(320, 40 * degree + 16));
      return isSideways ? item('fork', barThickness, length) : item('fork', length, barThickness);
    }
    case 'note': {
      const width = compact ? narrowNote : Math.max(wrapWidth(settings), widestNote);
      const label = labels(node.label, true, smallSize, width);
      return item('rect', label.width + 24, label.height + 16, label);
    }
    case 'state': {
      const wrap = wrapWidth(settings);
      const label = labels(node.label, true, size, wrap, style.bits);
      const lines = node.lines.map((line) =>
        labels(line || ' ', true, smallSize, wrap, style.bits),
      );
      const text = lines.reduce((sum, { height }) => sum + height, label.height);
      const widest = lines.reduce((most, { width }) => Math.max(most, width), label.width);
      const w = Math.max(leastWidth, widest + 2 * sideMargin);
      const h = text + 2 * textMargin + (lines.length > 0 ? lineGap : 0);
      const state = item('rect', w, h, label, lines);
      state.box.span = (isSideways ? h : w) - 24;
      return state;
    }
  }
}
