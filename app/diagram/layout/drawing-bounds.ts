import type { Box, CompoundEdge } from './records';

/** What a drawing or a part of it takes up. */
export class DrawingBounds {
  left = Infinity;
  top = Infinity;
  right = -Infinity;
  bottom = -Infinity;

  get width(): number {
    return Math.max(0, this.right - this.left);
  }

  get height(): number {
    return Math.max(0, this.bottom - this.top);
  }

  add({ x, y, w, h }: Readonly<Box>): void {
    this.left = Math.min(this.left, x - w / 2);
    this.right = Math.max(this.right, x + w / 2);
    this.top = Math.min(this.top, y - h / 2);
    this.bottom = Math.max(this.bottom, y + h / 2);
  }

  /** An edge with its label. */
  addEdge({ route, labelX, labelY, labelW, labelH }: CompoundEdge): void {
    for (const { x, y } of route) this.add({ x, y, w: 0, h: 0 });
    if (labelW > 0) this.add({ x: labelX, y: labelY, w: labelW, h: labelH });
  }
}
