import type { IconHook } from '../../engine/type-module';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { iconSvg } from '../../kit/drawing/icon-drawing';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import type { CompiledStyle } from '../../kit/drawing/style-compiler';
import { path } from '../../kit/drawing/svg-path';
import { circle, shapePath, strokes } from '../../kit/shapes/shape-geometry';
import type { UseCaseActor } from './model';

const headMiddle = -21;
const headRadius = 9;
const hollowHeadRadius = 8;
const iconSize = 28;
/** How large the box of an icon is. */
const iconBox = 44;

const hollowBody = 'M-20,-9H20V0H5.5L20,15.5L12,25.5L0,12L-12,25.5L-20,15.5L-5.5,0H-20Z';
const roundBody =
  'M0,-30A11,11 0 1 1 0,-8A11,11 0 1 1 0,-30ZM-20,25C-20,9 -12,-3 0,-3C12,-3 20,9 20,25C20,28 18,30 15,30H-15C-18,30 -20,28 -20,25Z';

/** The figure of an actor around (0, 0). Figures are drawn by their lines. */
export function drawActorFigure(
  { type, business, icon }: UseCaseActor,
  style: CompiledStyle,
  icons: IconHook | undefined,
): string {
  const stroke = ' stroke="var(--_l)"';
  const round = ' stroke-linejoin="round"';
  const line = stroke + style.line;
  const hollow = ` fill="var(--_bg)"${stroke}`;
  // An empty box would say less than a figure.
  const hasIcon = type === 'icon' && icon !== undefined && Boolean(icons?.(icon));
  switch (type === 'icon' && !hasIcon ? 'normal' : type) {
    case 'icon': {
      const paint = withRoundedCorners(nodePaint(style.shape));
      return (
        drawBox(-iconBox / 2, -26, iconBox, iconBox, paint) +
        iconSvg(icon ?? '', -iconSize / 2, -18, iconSize, icons)
      );
    }
    case 'awesome':
      return shapePath(roundBody, ` fill="var(--_l)"${style.shape}`);
    case 'hollow':
      return (
        circle(hollowHeadRadius, hollow + style.shape, 0, headMiddle) +
        shapePath(hollowBody, hollow + round + style.shape) +
        (business ? slash(hollowHeadRadius, line) : '')
      );
    case 'normal':
      return (
        circle(headRadius, ` fill="var(--_s)"${stroke}${style.shape}`, 0, headMiddle) +
        strokes('M0,-12V10M-14,-3H14M0,10L-12,30M0,10L12,30', line) +
        (business ? slash(headRadius, line) : '')
      );
  }
}

/** The stroke through the head of somebody from the business. */
const slash = (radius: number, line: string) =>
  strokes(
    path`M${0.12 * radius},${headMiddle + 0.99 * radius}L${0.92 * radius},${headMiddle - 0.39 * radius}`,
    ` class="dravik-business"${line}`,
  );
