import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawTitle, layoutTitle } from '../../kit/drawing/diagram-titles';
import { layer } from '../../kit/drawing/drawing-frame';
import { baselineShift } from '../../kit/drawing/label-drawing';
import {
  labelWrapWidth,
  pickNarrowLayout,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawRule, strokeAttr } from './draw-rule';
import { measureRule } from './measure';
import type { RailroadModel, RailroadRule } from './model';
import { readSettings, type RailroadSettings } from './settings';

const titleGap = 16;
/** The piece of track before the first box of a rule and behind its last. */
const leadIn = 12;
const belowName = 6;
const betweenRules = 18;
const leastBudget = 80;
const defaultWidth = 320;

/** Draws the rules of a grammar below each other; in a narrow place long sequences take several rows. */
export function renderRailroad(
  model: RailroadModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  return pickNarrowLayout(options, (narrow) =>
    draw(model, readSettings(config, options, narrow), options, narrow),
  );
}

function draw(
  model: RailroadModel,
  settings: RailroadSettings,
  options: RenderOptions,
  narrow: boolean,
): Drawing {
  const { fontSize = 16, padding = 8, maxWidth = 0 } = options;
  const { markerRadius, trackGap, textSize } = settings;
  const measurer = measurerOf(options);
  const titleWidth = narrow ? labelWrapWidth(options) : unwrappedWidth;
  const title = layoutTitle(model.title, measurer, fontSize, titleWidth);
  const place = maxWidth > 0 ? maxWidth : defaultWidth;
  const room = Math.max(leastBudget, place - 2 * padding - 4 * markerRadius - 2 * leadIn - 1);

  let rules = '';
  let top = padding + (title.height && title.height + titleGap);
  let bottom = padding + title.height;
  let contentWidth = title.width;
  for (const rule of model.rules) {
    const drawn = drawNamedRule(rule, padding, top, narrow ? room : Infinity, settings, measurer);
    rules += drawn.svg;
    bottom = drawn.bottom;
    top = bottom + trackGap + betweenRules;
    contentWidth = Math.max(contentWidth, drawn.width);
  }
  const width = Math.ceil(contentWidth + 2 * padding);
  const height = Math.ceil(bottom + padding);
  const attrs = ` transform="translate(0.5,0.5)" font-size="${svgNum(textSize)}" text-anchor="middle"`;
  const body =
    drawTitle(title, width / 2, padding + title.height / 2) + layer('dravik-rules', rules, attrs);
  const svg = wrapSvgDocument('railroad', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

/** A rule below its name. */
function drawNamedRule(
  { name, definition }: RailroadRule,
  left: number,
  top: number,
  budget: number,
  settings: RailroadSettings,
  measurer: TextMeasurer,
): { readonly svg: string; readonly width: number; readonly bottom: number } {
  const { nameSize, markerRadius: m, strokeWidth } = settings;
  const box = measureRule(definition, budget, settings, measurer);
  const nameHeight = Math.round(nameSize * 1.5);
  const y = top + nameHeight + belowName + box.up;
  const start = left + 2 * m;
  const end = start + leadIn + box.width + leadIn;
  const { track, boxes } = drawRule(box, start + leadIn, y, settings);
  track.line(start, start + leadIn, y);
  track.line(end - leadIn, end, y);

  const id = escapeSourceText(name);
  const heading =
    `<text class="dravik-rule-name" x="${svgNum(left)}"` +
    ` y="${svgNum(top + nameHeight / 2 + nameSize * baselineShift)}" font-size="${svgNum(nameSize)}"` +
    ` font-weight="var(--_hw)" text-anchor="start">${id}</text>`;
  const lines =
    `<path class="dravik-edge dravik-track" d="${track.lines}" fill="none" stroke="var(--_l)"` +
    `${strokeAttr(strokeWidth)}/>`;
  const arrows =
    track.arrows && `<path class="dravik-marker" d="${track.arrows}" fill="var(--_l)"/>`;
  const marker = (kind: string, x: number) =>
    `<circle class="dravik-marker dravik-${kind}" cx="${svgNum(x)}" cy="${svgNum(y)}"` +
    ` r="${svgNum(m)}" fill="var(--_l)"/>`;
  const markers = m > 0 ? marker('start', left + m) + marker('end', end + m) : '';
  return {
    svg: `<g class="dravik-rule" data-id="${id}">${heading}${lines}${arrows}${markers}${boxes}</g>`,
    width: Math.max(end + 2 * m - left, measurer.width(name, nameSize, StyleBits.bold)),
    bottom: y + box.down,
  };
}
