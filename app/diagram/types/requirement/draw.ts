import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import {
  pickDirection,
  pickNarrowForm,
  roomInside,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import type { PlacedShape } from '../../kit/shapes/edge-ends-on-shapes';
import { drawEdgeLabel, newLabelledEdge } from '../../kit/shapes/edge-label';
import { frameGraph } from '../../kit/shapes/graph-frame';
import { newGraphLayers, stackGraphLayers } from '../../kit/shapes/graph-layers';
import { addLoopRoom } from '../../kit/shapes/loop-room';
import { authorClasses, nodeElement } from '../../kit/shapes/node-element';
import { arrangeSideEnds } from '../../kit/shapes/side-ends';
import { compoundLayout } from '../../layout/compound-layout';
import { boundsInRows, layOutApart } from '../../layout/packing';
import {
  isHorizontalDir,
  newCompoundNode,
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
} from '../../layout/records';
import { drawRequirementBox, layoutBox, type BoxLayout, type BoxSettings } from './box';
import type { RequirementBox, RequirementModel } from './model';
import { drawRelation, relationPaths, type PlacedRelation } from './relations';

/** Between ends on one side of a box. */
const mostStep = 28;

interface BuildSettings extends BoxSettings {
  readonly options: RenderOptions;
  readonly direction: Direction;
}

interface NodeDrawing extends PlacedShape {
  readonly record: RequirementBox;
  readonly layout: BoxLayout;
}

interface EdgeDrawing extends PlacedRelation {
  readonly label: LabelLayout;
}

/** Draws a requirement diagram; in a narrow place from top to bottom or closer together, when that makes it narrower. */
export function renderRequirementDiagram(
  model: RequirementModel,
  _config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16 } = options;
  const smallSize = Math.round(fontSize * 0.875);
  const shared = { options, labels: rememberLabels(measurerOf(options)), fontSize, smallSize };
  return pickDirection(options, normalizeDirection(model.direction), (direction) =>
    pickNarrowForm(options, 3, (form) =>
      draw(model, { ...shared, direction, compact: form > 0, tight: form > 1 }),
    ),
  );
}

function draw(model: RequirementModel, settings: BuildSettings): Drawing {
  const { options, fontSize, smallSize, direction, compact } = settings;
  const { icons } = options;
  const nodes = measureNodes(model, settings);
  const edges = measureEdges(model, nodes, settings);
  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  const nodeSep = compact ? 16 : 40;
  const place = (some: readonly CompoundNode[], between: readonly CompoundEdge[]) =>
    compoundLayout(some, between, direction, {
      nodeSep,
      edgeSep: compact ? 8 : 16,
      rankSep: 56,
      portSep: 20,
    });
  if (compact) layOutApart(boxes, lines, nodeSep, place);
  else place(boxes, lines);
  arrangeSideEnds(lines, nodes, mostStep);
  // From here on only what is drawn counts.
  for (const { box, w, h } of nodes) Object.assign(box, { w, h });
  const placeLoopLabels = () => {
    relationPaths(edges, nodes);
    return [];
  };
  const room = roomInside(options);
  const bounds = boundsInRows(boxes, lines, placeLoopLabels, room, nodeSep);

  const frame = frameGraph(model.title, nodes, edges, bounds, settings);

  const layers = newGraphLayers();
  for (const [edge, path] of relationPaths(edges, nodes)) {
    const { id, label, box } = edge;
    layers.edges += drawRelation(edge, path);
    layers.labels += drawEdgeLabel(id, label, box.labelX, box.labelY, '', icons);
  }
  for (const { record, layout, box } of nodes) {
    const { name, isElement, cssClasses } = record;
    const kind = isElement ? 'dravik-element' : 'dravik-requirement';
    const classes = kind + authorClasses(cssClasses.join(' '));
    const content = drawRequirementBox(layout, icons);
    layers.nodes += nodeElement(classes, name, box.x, box.y, content);
  }
  const labelAttrs = ` font-size="${smallSize}" fill="var(--_m)"`;
  const body = frame.title + stackGraphLayers(layers, labelAttrs);
  const { width, height } = frame;
  const svg = wrapSvgDocument('requirement', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

function measureNodes(model: RequirementModel, settings: BuildSettings): readonly NodeDrawing[] {
  const records = [...model.requirements.values(), ...model.elements.values()];
  return records.map((record, seq) => {
    const layout = layoutBox(record, settings);
    const { w, h } = layout;
    const box = { ...newCompoundNode(w, h), seq };
    return {
      record,
      layout,
      shape: 'rect',
      w,
      h,
      box,
      isSideways: isHorizontalDir(settings.direction),
    };
  });
}

/** Measures the relations whose ends both have a box. Those that lead back to their box make it larger for the layout. */
function measureEdges(
  { relations }: RequirementModel,
  nodes: readonly NodeDrawing[],
  { labels, smallSize }: BuildSettings,
): readonly EdgeDrawing[] {
  const places = new Map<string, number>();
  // A requirement comes before an element of the same name.
  for (const [place, { record }] of nodes.entries()) {
    if (!places.has(record.name)) places.set(record.name, place);
  }
  return relations.flatMap(({ kind, start, end }, index): readonly EdgeDrawing[] => {
    const src = places.get(start);
    const dst = places.get(end);
    if (src === undefined || dst === undefined) return [];
    const label = labels(`«${kind}»`, false, smallSize, unwrappedWidth);
    const box = newLabelledEdge(src, dst, label);
    const node = nodes[src];
    if (node && src === dst) addLoopRoom(node.box, box, node.isSideways);
    return [{ id: `${start}-${end}-${index}`, kind, label, box }];
  });
}
