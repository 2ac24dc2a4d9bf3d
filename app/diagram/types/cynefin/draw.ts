import { configSection, type DataMap, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { shrinkToMaxWidth, unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { path } from '../../kit/drawing/svg-path';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { numberWithin } from '../../kit/keeping/type-settings';
import { edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { shapePath } from '../../kit/shapes/shape-geometry';
import { drawBlock, layoutBlock } from './blocks';
import { cliff, drawCurve, regionPaths, wobblyLine, type Borders } from './borders';
import { domainNames, type CynefinDiagram, type DomainName } from './model';
import { placeDomains, type FramePlaces } from './places';
import { TransitionDrawer } from './transitions';

const colours: Readonly<Record<DomainName, number>> = {
  complex: 0,
  complicated: 1,
  chaotic: 3,
  clear: 2,
  confusion: 4,
};

const leastWidth = 260;
const leastText = 80;
/** On both sides of the texts in a narrow frame. */
const textMargin = 40;
const titleGap = 12;

interface CynefinSettings {
  readonly width: number;
  readonly height: number;
  readonly amplitude: number;
  readonly seed: number;
  readonly hasDescriptions: boolean;
}

/** The same borders in every drawing, unless the author wants others. */
const usualSeed = 1;

const readSettings = (section: DataMap): CynefinSettings => ({
  width: numberWithin(section.get('width'), 640, 100, 10_000),
  height: numberWithin(section.get('height'), 440, 100, 10_000),
  amplitude: numberWithin(section.get('boundaryAmplitude'), 8, 0, 50),
  seed: numberWithin(section.get('seed'), 0, -1e15, 1e15) || usualSeed,
  hasDescriptions: section.get('showDomainDescriptions') !== false,
});

/** Draws the frame; in a narrow place with its texts in shorter lines. */
export function renderCynefin(
  diagram: CynefinDiagram,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const settings = readSettings(configSection(config, 'cynefin'));
  const least = Math.min(leastWidth, settings.width);
  return shrinkToMaxWidth(options, settings.width, least, (width, shrunk) =>
    draw(diagram, { ...settings, width }, options, shrunk),
  );
}

function draw(
  diagram: CynefinDiagram,
  settings: CynefinSettings,
  options: RenderOptions,
  shrunk: boolean,
): Drawing {
  const { fontSize: base = 16, padding = 8, icons } = options;
  const measurer = measurerOf(options);
  const { width, height, hasDescriptions } = settings;
  const maxWidth = shrunk ? Math.max(leastText, width / 2 - textMargin) : unwrappedWidth;
  const blocks = new Map(
    domainNames.map((name) => {
      const items = diagram.items.get(name) ?? [];
      return [name, layoutBlock(name, items, { measurer, base, maxWidth, hasDescriptions })];
    }),
  );
  const labelSize = base * 0.8125;
  const measured = diagram.transitions.map((transition) => {
    const label = layoutLabel(transition.label, false, measurer, labelSize, unwrappedWidth);
    return { ...transition, labelWidth: label.width };
  });
  const places = placeDomains(blocks, measured, width, height);
  const transitions = new TransitionDrawer(places, measurer, labelSize, icons);
  for (const transition of diagram.transitions) transitions.add(transition);

  const content =
    drawGround(places, settings) +
    Array.from(blocks, ([name, block]) =>
      drawBlock(block, places.blocks.get(name) ?? places.centre, icons),
    ).join('') +
    layer('dravik-edges', transitions.edges, edgesLayerAttrs) +
    layer('dravik-edge-labels', transitions.labels, ` font-size="${labelSize}"`);
  const titleWidth = shrunk ? places.width : unwrappedWidth;
  const title = layoutTitle(diagram.title, measurer, base, titleWidth);
  const frame = frameDrawing(title, titleGap, padding, places.width, places.height);
  const shift = `translate(${svgNum(frame.dx)},${svgNum(frame.dy)})`;
  const body = `${frame.title}<g transform="${shift}">${content}</g>`;
  const svg = wrapSvgDocument('cynefin', frame.width, frame.height, base, options, diagram, body);
  return { svg, width: frame.width, height: frame.height, links: [] };
}

/** The domains in their colours, with the borders between them. */
function drawGround(places: FramePlaces, { seed, amplitude }: CynefinSettings): string {
  const { width, height, centre, rx, ry } = places;
  const toCentre = { amplitude, pinned: 'end' } as const;
  const fromCentre = { amplitude, pinned: 'start' } as const;
  const borders: Borders = {
    upper: wobblyLine(0, centre.y, centre.x, { ...toCentre, seed, isUpright: true }),
    left: wobblyLine(0, centre.x, centre.y, { ...toCentre, seed: seed + 100, isUpright: false }),
    right: wobblyLine(centre.x, width, centre.y, {
      ...fromCentre,
      seed: seed + 200,
      isUpright: false,
    }),
    cliff: cliff(centre, height, width),
  };
  const regions = Array.from(regionPaths(borders, width, height), ([name, d]) =>
    shapePath(d, regionAttrs(name, 0.14)),
  );
  const lines = [borders.upper, borders.left, borders.right].map((border) =>
    shapePath(drawCurve(border), ''),
  );
  const cliffAttrs =
    ' class="dravik-cynefin-cliff" stroke="var(--_l)" stroke-width="2" stroke-dasharray="none" stroke-linecap="round"';
  const ellipse =
    path`M${centre.x - rx},${centre.y}A${rx},${ry} 0 1 1 ${centre.x + rx},${centre.y}` +
    path`A${rx},${ry} 0 1 1 ${centre.x - rx},${centre.y}Z`;
  const dashed = ' stroke="var(--_b)" stroke-dasharray="4 2"';
  return (
    layer('dravik-cynefin-regions', regions.join('')) +
    layer(
      'dravik-cynefin-boundaries',
      lines.join('') + shapePath(drawCurve(borders.cliff), cliffAttrs),
      ' fill="none" stroke="var(--_b)" stroke-dasharray="6 3"',
    ) +
    shapePath(ellipse, ' fill="var(--_bg)"') +
    shapePath(ellipse, regionAttrs('confusion', 0.18) + dashed)
  );
}

const regionAttrs = (name: DomainName, opacity: number) =>
  ` class="dravik-cynefin-region" data-id="${name}" fill="${seriesColor(colours[name])}" fill-opacity="${opacity}"`;
