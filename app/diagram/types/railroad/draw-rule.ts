import { escapeSourceText, escapeXml, svgNum } from '../../engine/svg-text';
import { baselineShift } from '../../kit/drawing/label-drawing';
import { drawBox } from '../../kit/drawing/box-drawing';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { monoFontVar } from '../../kit/drawing/theme-variables';
import { countSize, type RailBox, type RailBranch, type RailLeaf } from './measure';
import type { RailroadSettings } from './settings';
import { Track } from './track';

interface PlacedBox {
  readonly box: RailBox;
  /** Its left end on its track. */
  readonly x: number;
  readonly y: number;
}

const belowLoop = 15;

/** Draws a measured rule with its left end at (x, y): its boxes, and the track that leads through them. */
export function drawRule(
  rule: RailBox,
  x: number,
  y: number,
  settings: RailroadSettings,
): { readonly track: Track; readonly boxes: string } {
  const track = new Track(settings.radius);
  let boxes = '';
  const waiting: PlacedBox[] = [{ box: rule, x, y }];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { box } = next;
    if ('text' in box) {
      boxes += drawLeaf(box, next.x, next.y, settings);
      continue;
    }
    const kids = placeKids(box, next.x, next.y, settings);
    leadTrack(track, box, next.x, next.y, kids, settings);
    if (box.count) boxes += drawCount(box, next.x, next.y);
    for (const kid of kids.toReversed()) waiting.push(kid);
  }
  return { track, boxes };
}

function placeKids(
  { kind, kids, offsets, width }: RailBranch,
  x: number,
  y: number,
  { gap, radius }: RailroadSettings,
): readonly PlacedBox[] {
  if (kind === 'row') {
    let left = x;
    return kids.map((box) => {
      const placed = { box, x: left, y };
      left += box.width + gap;
      return placed;
    });
  }
  return kids.map((box, index) => ({
    box,
    x: kind === 'wrapped' ? x + 2 * radius : x + (width - box.width) / 2,
    y: y + (offsets[index] ?? 0),
  }));
}

function leadTrack(
  track: Track,
  box: RailBranch,
  x: number,
  y: number,
  kids: readonly PlacedBox[],
  { radius: r, trackGap }: RailroadSettings,
): void {
  const end = x + box.width;
  const [first] = kids;
  if (!first) return;
  const firstEnd = first.x + first.box.width;
  switch (box.kind) {
    case 'row':
      for (const [index, kid] of kids.entries()) {
        const next = kids[index + 1];
        if (next) track.line(kid.x + kid.box.width, next.x, y);
      }
      break;
    case 'wrapped':
      track.line(x, x + 2 * r, y);
      for (const [index, kid] of kids.entries()) {
        const next = kids[index + 1];
        track.moveTo(kid.x + kid.box.width, kid.y);
        if (next) {
          const between = kid.y + kid.box.down + Math.max(trackGap, 2 * r) / 2;
          track
            .across(end - 2 * r)
            .upright(between)
            .across(x + r)
            .upright(next.y)
            .across(next.x);
          track.arrow(next.x, next.y, 1);
        } else {
          track
            .across(end - r)
            .upright(y)
            .across(end);
        }
      }
      break;
    case 'choice':
      track.line(x, first.x, y);
      track.line(firstEnd, end, y);
      for (const kid of kids.slice(1))
        leadAlternative(track, kid, x, y, end, r, kid === kids.at(-1));
      break;
    case 'optional': {
      const top = y - box.reach;
      track.line(x, first.x, y);
      track.line(firstEnd, end, y);
      track
        .moveTo(x, y)
        .arc(1, -1, 0)
        .upright(top + r)
        .arc(1, -1, 1);
      track
        .across(end - 2 * r)
        .arc(1, 1, 1)
        .upright(y - r)
        .arc(1, 1, 0);
      break;
    }
    case 'loop': {
      const bottom = y + box.reach;
      track.line(x, first.x, y);
      track.line(firstEnd, end, y);
      track
        .moveTo(x + r, y)
        .arc(-1, 1, 0)
        .upright(bottom - r)
        .arc(1, 1, 0);
      track
        .across(end - r)
        .arc(1, -1, 0)
        .upright(y + r)
        .arc(-1, -1, 0);
      track.arrow((x + end) / 2 - 3.5, bottom, -1);
    }
  }
}

/** The way down to an alternative and back up. The last one has the rails that the others join. */
function leadAlternative(
  track: Track,
  kid: PlacedBox,
  x: number,
  y: number,
  end: number,
  r: number,
  isLast: boolean,
): void {
  const isNarrower = kid.x > x + 2 * r;
  if (isLast)
    track
      .moveTo(x, y)
      .arc(1, 1, 1)
      .upright(kid.y - r);
  else track.moveTo(x + r, kid.y - r);
  track.arc(1, 1, 0);
  if (isNarrower) track.across(kid.x);
  track.moveTo(kid.x + kid.box.width, kid.y);
  if (isNarrower) track.across(end - 2 * r);
  track.arc(1, -1, 0);
  if (isLast) track.upright(y + r).arc(1, -1, 1);
}

const drawCount = ({ width, reach, count }: RailBranch, x: number, y: number) =>
  `<text class="dravik-edge-label dravik-count" x="${svgNum(x + width / 2)}"` +
  ` y="${svgNum(y + reach + belowLoop)}" font-size="${countSize}" fill="var(--_m)">${count}</text>`;

function drawLeaf(
  { kind, text, id, width, up, down }: RailLeaf,
  x: number,
  y: number,
  { textSize, strokeWidth }: RailroadSettings,
): string {
  const border = ` stroke="var(--_b)"${strokeAttr(strokeWidth)}`;
  const paint = {
    terminal: ` rx="${svgNum(up)}" fill="var(--_s)"${border}`,
    nonterminal: withRoundedCorners(` fill="var(--_bg)"${border}`),
    special: withRoundedCorners(` fill="var(--_bg)"${border} stroke-dasharray="4 3"`),
  }[kind];
  const font = {
    terminal: ` font-family="${monoFontVar}"`,
    nonterminal: '',
    special: ' font-style="italic"',
  }[kind];
  const space = /^ | $| {2}/.test(text) ? ' xml:space="preserve"' : '';
  const place = ` x="${svgNum(x + width / 2)}" y="${svgNum(y + textSize * baselineShift)}"`;
  const content = kind === 'special' ? withQuietMarks(text) : escapeXml(text);
  const name = id === undefined ? '' : ` data-id="${escapeSourceText(id)}"`;
  return (
    `<g class="dravik-node dravik-${kind}"${name}>${drawBox(x, y - up, width, up + down, paint)}` +
    `<text${place}${font}${space}>${content}</text></g>`
  );
}

const quiet = (text: string) => `<tspan fill="var(--_m)">${text}</tspan>`;

const withQuietMarks = (text: string) =>
  quiet(text.slice(0, 2)) + escapeXml(text.slice(2, -2)) + quiet(text.slice(-2));

export const strokeAttr = (width: number): string =>
  width > 0 ? ` stroke-width="${svgNum(width)}"` : '';
