import { escapeSourceText } from '../../engine/svg-text';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import type { IconHook } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { layoutLabel } from '../../kit/drawing/label-layout';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import type { Point } from '../../layout/route-points';
import type { DomainName } from './model';

const badgeWidth = 200;
const badgePadX = 10;
const badgePadY = 4;
const badgeGap = 6;
const belowTexts = 4;
const mostConfusion = 3;

interface DomainTexts {
  readonly title: string;
  readonly lines: readonly string[];
}

/** What the frame says of each domain, whatever is in it. */
const texts: Readonly<Record<DomainName, DomainTexts>> = {
  complex: { title: 'Complex', lines: ['Probe → Sense → Respond', 'Emergent Practices'] },
  complicated: { title: 'Complicated', lines: ['Sense → Analyse → Respond', 'Good Practices'] },
  chaotic: { title: 'Chaotic', lines: ['Act → Sense → Respond', 'Novel Practices'] },
  clear: { title: 'Clear', lines: ['Sense → Categorise → Respond', 'Best Practices'] },
  confusion: { title: 'Confusion', lines: ['Disorder'] },
};

interface BlockSettings {
  readonly measurer: TextMeasurer;
  readonly base: number;
  /** How wide texts may be. */
  readonly maxWidth: number;
  readonly hasDescriptions: boolean;
}

interface Badge {
  /** Nothing for the one that counts those left out. */
  readonly item?: string;
  readonly label: LabelLayout;
  readonly w: number;
  readonly h: number;
}

/** The texts of a domain, one below the other. */
export interface DomainBlock {
  readonly name: DomainName;
  readonly title: LabelLayout;
  readonly lines: readonly LabelLayout[];
  readonly badges: readonly Badge[];
  readonly w: number;
  readonly h: number;
}

export function layoutBlock(
  name: DomainName,
  items: readonly string[],
  { measurer, base, maxWidth, hasDescriptions }: BlockSettings,
): DomainBlock {
  const { title: word, lines: descriptions } = texts[name];
  const title = layoutLabel(word, false, measurer, base, maxWidth, StyleBits.bold);
  const lines = (hasDescriptions ? descriptions : []).map((line) =>
    layoutLabel(line, false, measurer, base * 0.8125, maxWidth, StyleBits.italic),
  );
  const badgeSize = Math.round(base * 0.875);
  const badge = (text: string, item?: string): Badge => {
    const wrap = Math.min(badgeWidth, maxWidth - 2 * badgePadX);
    const label = layoutLabel(text, false, measurer, badgeSize, wrap);
    const w = label.width + 2 * badgePadX;
    const h = Math.max(label.height, Math.round(badgeSize * 1.5)) + 2 * badgePadY;
    return item === undefined ? { label, w, h } : { item, label, w, h };
  };
  const shown = name === 'confusion' ? items.slice(0, mostConfusion) : items;
  const badges = shown.map((item) => badge(item, item));
  const hidden = items.length - shown.length;
  if (hidden > 0) badges.push(badge(`+${hidden} more`));
  const widths = [title, ...lines].map(({ width }) => width).concat(badges.map(({ w }) => w));
  const textHeight = lines.reduce((sum, { height }) => sum + height, title.height);
  const badgeHeight = badges.reduce(
    (sum, { h }) => sum + badgeGap + h,
    badges.length && belowTexts,
  );
  return {
    name,
    title,
    lines,
    badges,
    w: widths.reduce((most, width) => Math.max(most, width), 0),
    h: textHeight + badgeHeight,
  };
}

/** The block with its middle there. */
export function drawBlock(
  block: DomainBlock,
  { x, y }: Point,
  icons: IconHook | undefined,
): string {
  const { name, title, lines, badges } = block;
  let top = y - block.h / 2;
  const titleAttrs = ' class="dravik-label" font-weight="var(--_hw)"';
  let content = drawLabel(title, x, top + title.height / 2, titleAttrs, icons);
  top += title.height;
  for (const line of lines) {
    const attrs = ` class="dravik-cynefin-subtitle" font-size="${line.size}" font-style="italic" fill="var(--_m)"`;
    content += drawLabel(line, x, top + line.height / 2, attrs, icons);
    top += line.height;
  }
  top += belowTexts;
  for (const { item, label, w, h } of badges) {
    top += badgeGap;
    const isCount = item === undefined;
    const id = isCount ? '' : ` data-id="${escapeSourceText(item)}"`;
    const dash = isCount ? ' stroke-dasharray="3 2"' : '';
    const paint = withRoundedCorners(` fill="var(--_bg)" stroke="var(--_b)"${dash}`);
    const ink = isCount ? ' fill="var(--_m)"' : '';
    const attrs = ` class="dravik-label" font-size="${label.size}"${ink}`;
    content +=
      `<g class="dravik-node dravik-card${isCount ? ' dravik-cynefin-overflow' : ''}"${id}>` +
      `${drawBox(x - w / 2, top, w, h, paint)}${drawLabel(label, x, top + h / 2, attrs, icons)}</g>`;
    top += h;
  }
  return `<g class="dravik-cynefin-domain" data-id="${name}">${content}</g>`;
}
