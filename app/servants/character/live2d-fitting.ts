import type { Framing, Margins, Size } from './placement';

export interface Box extends Size {
  readonly x: number;
  readonly y: number;
}

/** How a model is laid on the canvas: its size, and where its upper left corner comes to lie. */
export interface Fit {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
}

/**
 * Fits a model into the canvas without its margins. `bounds` is what can be seen of the model, in its own
 * measure.
 */
export function fitModel(bounds: Box, canvas: Size, margins: Margins, framing: Framing): Fit {
  const area = {
    width: Math.max(1, canvas.width - 2 * margins.side),
    height: Math.max(1, canvas.height - margins.top),
  };
  const shown = framing === 'bust' ? bustOf(bounds) : bounds;
  const scale =
    Math.min(area.width / shown.width, area.height / shown.height) *
    (framing === 'full' ? 0.96 : 1);
  return {
    scale,
    x: margins.side + area.width / 2 - scale * (shown.x + shown.width / 2),
    y: margins.top + area.height - scale * (shown.y + shown.height),
  };
}

/** Head and shoulders, with a little air above. */
function bustOf({ x, y, width, height }: Box): Box {
  const side = 0.42 * height;
  return {
    x: x + width / 2 - side / 2,
    y: y - 0.03 * side,
    width: side,
    height: 1.03 * side,
  };
}

/** The box around all that was drawn, in pixels from the upper left. The rows of `pixels` begin below. */
export function drawnBox(pixels: Uint8Array, { width, height }: Size): Box | null {
  let [left, right, top, bottom] = [width, -1, height, -1];
  for (let row = 0; row < height; row++) {
    for (let x = 0; x < width; x++) {
      if ((pixels[4 * (row * width + x) + 3] ?? 0) <= 8) continue;
      const y = height - 1 - row;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = Math.max(bottom, y);
    }
  }
  if (right < 0) return null;
  return { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
}

/** What was seen of a model with this fit, in the model's own measure, with some air but below. */
export function boundsFrom(drawn: Box, fit: Fit, dots: number): Box {
  const width = drawn.width / dots / fit.scale;
  const height = drawn.height / dots / fit.scale;
  return {
    x: (drawn.x / dots - fit.x) / fit.scale - 0.03 * width,
    y: (drawn.y / dots - fit.y) / fit.scale - 0.03 * height,
    width: 1.06 * width,
    height: 1.03 * height,
  };
}
