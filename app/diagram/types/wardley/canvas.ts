import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import type { IconHook } from '../../engine/type-module';
import { layoutLabel } from '../../kit/drawing/label-layout';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { DrawingBounds } from '../../layout/drawing-bounds';
import type { Point } from '../../layout/route-points';
import type { MapPoint } from './model';

const leastLabelWidth = 64;
const mostLabelWidth = 120;

interface MapFonts {
  readonly measurer: TextMeasurer;
  readonly icons: IconHook | undefined;
  readonly labelSize: number;
  readonly smallSize: number;
}

/** The field between the axes: its size, and what is drawn beyond it. */
export class MapCanvas {
  readonly bounds = new DrawingBounds();
  /** The width of a label that has nothing to itself. */
  readonly labelWidth: number;

  constructor(
    readonly width: number,
    readonly height: number,
    /** It is being fitted into a narrower place. */
    readonly shrunk: boolean,
    readonly fonts: MapFonts,
  ) {
    this.bounds.add({ x: width / 2, y: height / 2, w: width, h: height });
    this.labelWidth = this.fitted(Math.max(leastLabelWidth, Math.min(mostLabelWidth, width / 2)));
  }

  /** A width that only holds while the map is being fitted. */
  fitted(width: number): number {
    return this.shrunk ? width : unwrappedWidth;
  }

  pointAt({ x, y }: MapPoint): Point {
    return { x: (x / 100) * this.width, y: this.height - (y / 100) * this.height };
  }

  layout(
    text: string,
    size = this.fonts.labelSize,
    maxWidth = this.labelWidth,
    isBold = false,
  ): LabelLayout {
    const bits = isBold ? StyleBits.bold : 0;
    return layoutLabel(text, false, this.fonts.measurer, size, maxWidth, bits);
  }
}
