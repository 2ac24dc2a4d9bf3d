/** From where to where something reaches; nothing at first. */
export class Extent {
  constructor(
    public left = Infinity,
    public right = -Infinity,
  ) {}

  get width(): number {
    return this.right - this.left;
  }

  get middle(): number {
    return (this.left + this.right) / 2;
  }

  get isEmpty(): boolean {
    return this.left > this.right;
  }

  /** Makes it reach over all of another one, and that much beyond it. */
  widen({ left, right }: Pick<Extent, 'left' | 'right'>, beyond = 0): void {
    this.left = Math.min(this.left, left - beyond);
    this.right = Math.max(this.right, right + beyond);
  }
}
