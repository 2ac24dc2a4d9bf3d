import { dodgeLabels } from './label-dodge';

interface Size {
  readonly width: number;
  readonly height: number;
}

const noSize: Size = { width: 0, height: 0 };
const savedStyles = ['width', 'height', 'max-width', 'margin', 'display'] as const;

export interface ZoomLimits {
  /** Acts also on a drawing that is shown at full size. */
  readonly always?: boolean;
  /** The greatest scale: 3 unless given. */
  readonly maxScale?: number;
}

/** The drawing in an element, seen through its view box: whole, or closer and moved about. */
export class ZoomableDrawing {
  readonly #host: HTMLElement;
  readonly #limits: ZoomLimits;
  /** Called after every change but moves. */
  readonly #onChange: () => void;

  #svg: SVGSVGElement | null = null;
  /** The drawing's own size. */
  #natural = noSize;
  /** Its size in the page while it isn't zoomed. */
  #shown = noSize;
  /** What a zoomed drawing covers: its own place, or all of the host where that is larger. */
  #panArea = noSize;
  #savedStyles = new Map<string, string>();
  #undoDodge: (() => void) | undefined;

  /** 0 while the whole drawing shows. */
  #zoomed = 0;
  #viewX = 0;
  #viewY = 0;
  #hostSize: number;

  constructor(host: HTMLElement, limits: ZoomLimits, onChange: () => void) {
    this.#host = host;
    this.#limits = limits;
    this.#onChange = onChange;
    this.#hostSize = host.clientWidth + host.clientHeight;
  }

  get fit(): number {
    const { width } = this.#natural;
    return this.#shown.width > 0 && width > 0 ? this.#shown.width / width : 1;
  }

  get scale(): number {
    return this.#zoomed || this.fit;
  }

  get isZoomed(): boolean {
    return this.#zoomed > 0;
  }

  get greatest(): number {
    return Math.max(this.fit, this.#limits.maxScale || 3);
  }

  /** Whether there is anything to zoom. */
  get active(): boolean {
    const isReduced = this.#limits.always === true || this.fit < 0.999;
    return this.#svg !== null && this.#natural.width > 0 && isReduced;
  }

  get isPresent(): boolean {
    return this.#svg !== null;
  }

  zoomBy(factor: number): void {
    this.zoomTo(this.scale * factor);
  }

  /** The point of the drawing at the given place of the page stays there: by default the middle. */
  zoomTo(scale: number, clientX?: number, clientY?: number): void {
    const svg = this.#svg;
    if (!svg) return;
    this.measure();
    if (!this.active) return;
    const target = Math.max(this.fit, Math.min(this.greatest, scale));
    if (target <= this.fit * 1.001) {
      this.reset();
      return;
    }
    const before = svg.getBoundingClientRect();
    const anchorX = clientX ?? before.left + before.width / 2;
    const anchorY = clientY ?? before.top + before.height / 2;
    const pointX = (this.isZoomed ? this.#viewX : 0) + (anchorX - before.left) / this.scale;
    const pointY = (this.isZoomed ? this.#viewY : 0) + (anchorY - before.top) / this.scale;

    this.#zoomed = target;
    this.#cover(svg);
    const after = svg.getBoundingClientRect();
    this.#setView(
      pointX - (anchorX - after.left) / target,
      pointY - (anchorY - after.top) / target,
    );
    this.setCursor('grab');
    svg.style.userSelect = 'none';
    svg.style.touchAction = 'none';
    this.#onChange();
  }

  /** Moves the drawing by that many pixels of the screen. */
  pan(dx: number, dy: number): void {
    if (!this.isZoomed) return;
    this.#setView(this.#viewX - dx / this.#zoomed, this.#viewY - dy / this.#zoomed);
  }

  setCursor(cursor: string): void {
    if (this.#svg) this.#svg.style.cursor = cursor;
  }

  reset(): void {
    const svg = this.#svg;
    if (svg) {
      this.#restoreStyles(svg);
      this.#zoomed = 0;
      svg.setAttribute('viewBox', `0 0 ${this.#natural.width} ${this.#natural.height}`);
      svg.style.cursor = '';
      svg.style.userSelect = '';
      this.measure();
      // Moving up and down still scrolls the page.
      svg.style.touchAction = this.active ? 'pan-y' : '';
      if (this.active) svg.setAttribute('tabindex', '0');
      else svg.removeAttribute('tabindex');
    }
    this.#onChange();
  }

  /** Takes up a new drawing. */
  refresh(): void {
    if (this.#svg) this.#restoreStyles(this.#svg);
    this.#zoomed = 0;
    const svg = this.#host.querySelector<SVGSVGElement>(':scope > svg:first-child');
    this.#svg = svg;
    if (!svg) {
      this.#onChange();
      return;
    }
    this.#natural = {
      width: Number(svg.getAttribute('width')) || 0,
      height: Number(svg.getAttribute('height')) || 0,
    };
    this.#savedStyles = new Map(
      savedStyles.map((name) => [name, svg.style.getPropertyValue(name)]),
    );
    this.reset();
  }

  /** Shows the whole drawing again when the element has another size. */
  resized(): void {
    const size = this.#host.clientWidth + this.#host.clientHeight;
    if (size === this.#hostSize) return;
    this.#hostSize = size;
    this.reset();
  }

  /** Leaves the drawing as it was found. */
  release(): void {
    this.reset();
    this.#undoDodge?.();
    this.#svg?.style.removeProperty('touch-action');
    this.#svg?.removeAttribute('tabindex');
  }

  /** Keeps the labels of the whole drawing clear of what lies over it. */
  dodge(box: Element): void {
    if (!this.#svg || this.isZoomed) return;
    this.#undoDodge?.();
    this.#undoDodge = dodgeLabels(this.#host, this.#svg, box);
    this.measure();
  }

  /** Takes the sizes in the page; a zoomed drawing keeps those from before. */
  measure(): void {
    if (!this.#svg || this.isZoomed) return;
    const { width, height } = this.#svg.getBoundingClientRect();
    const { clientWidth, clientHeight } = this.#host;
    this.#shown = { width, height };
    this.#panArea =
      clientWidth > width + 1 || clientHeight > height + 1
        ? { width: Math.max(width, clientWidth), height: Math.max(height, clientHeight) }
        : this.#shown;
  }

  /** Lets the zoomed drawing use all of its host, up to the border. */
  #cover(svg: SVGSVGElement): void {
    if (this.#panArea === this.#shown) return;
    const padding = getComputedStyle(this.#host);
    const margins = [
      padding.paddingTop,
      padding.paddingRight,
      padding.paddingBottom,
      padding.paddingLeft,
    ].map((length) => `${-(Number.parseFloat(length) || 0)}px`);
    svg.style.maxWidth = 'none';
    svg.style.margin = margins.join(' ');
    svg.style.display = 'block';
    svg.style.width = `${this.#panArea.width}px`;
    svg.style.height = `${this.#panArea.height}px`;
  }

  #setView(x: number, y: number): void {
    const width = this.#panArea.width / this.#zoomed;
    const height = this.#panArea.height / this.#zoomed;
    this.#viewX = withinView(x, this.#natural.width - width);
    this.#viewY = withinView(y, this.#natural.height - height);
    this.#svg?.setAttribute('viewBox', `${this.#viewX} ${this.#viewY} ${width} ${height}`);
  }

  #restoreStyles(svg: SVGSVGElement): void {
    this.#undoDodge?.();
    this.#undoDodge = undefined;
    if (!this.isZoomed) return;
    for (const [name, value] of this.#savedStyles) svg.style.setProperty(name, value);
  }
}

/** The view shows no more outside the drawing than it must: `room` is what the drawing has beyond the view. */
const withinView = (origin: number, room: number) =>
  Math.max(Math.min(0, room), Math.min(Math.max(0, room), origin));
