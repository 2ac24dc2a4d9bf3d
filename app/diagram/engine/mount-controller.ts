import { createErrorDisplay } from './error-display';
import { readFonts, sameFonts, whenFontsLoad, type DiagramFonts } from './page-fonts';
import { watchSize } from './size-watch';
import type { ParseOptions, RenderOptions, RenderResult } from './type-module';
import { createZoomViewer, type ZoomOptions, type ZoomViewer } from './zoom-viewer';

export interface MountOptions extends ParseOptions, RenderOptions {
  /** "auto" (the default) zooms only drawings that are shown scaled down. */
  readonly zoom?: 'auto' | boolean | ZoomOptions;
  /** Makes what is put into the element; without it the SVG becomes the element's markup. */
  readonly sanitize?: (svg: string) => Node;
  /** Called after every drawing that changed the element. */
  readonly onRender?: (result: RenderResult) => void;
  /** Called with every failure that is shown. */
  readonly onError?: (error: unknown) => void;
}

/** Keeps the drawing of a source in an element: fitted to its width, in its fonts, with failures in place. */
export interface MountController {
  /** The drawing that is shown. */
  readonly result: RenderResult | undefined;
  readonly source: string;
  /** The failure that is shown. */
  readonly error: unknown;
  readonly zoom: ZoomViewer | undefined;
  update(source: string, options?: MountOptions): void;
  /** Looks again at the element's size and fonts. */
  refresh(): void;
  /** Leaves the drawing where it is. */
  destroy(): void;
}

interface Engine {
  parse(text: string, options: ParseOptions): object;
  render(model: object, options: RenderOptions): RenderResult;
}

/** What the drawing was made for. */
interface Fit {
  fonts: DiagramFonts;
  /** The drawing without a limit to its width. */
  natural?: RenderResult;
  /** Whether a limit changes the drawing; unknown until it was tried. */
  adapts?: boolean | undefined;
  width: number;
  /** The whole drawing is due again. */
  stale: boolean;
}

interface FittedDrawing {
  readonly fit: Readonly<Fit>;
  readonly result: RenderResult;
}

const controllers = new WeakMap<HTMLElement, MountController>();

let pageToken: string | undefined;
let controllerCount = 0;

/** An element has one controller: a new one ends the one before. */
export function createMountController(
  engine: Engine,
  element: HTMLElement,
  source: string,
  options: MountOptions = {},
): MountController {
  controllers.get(element)?.destroy();
  const controller = new MountedDiagram(engine, element, source, options);
  controllers.set(element, controller);
  return controller;
}

class MountedDiagram implements MountController {
  result: RenderResult | undefined;
  source: string;
  error: unknown;
  zoom: ZoomViewer | undefined;

  readonly #engine: Engine;
  readonly #element: HTMLElement;
  readonly #showError: ReturnType<typeof createErrorDisplay>;
  readonly #size: ReturnType<typeof watchSize>;
  readonly #idPrefix: string;
  #options: MountOptions;

  #model: object | undefined;
  /** Whether the model belongs to the current source and options. */
  #parsed = false;
  /** The model of the drawing that is shown. */
  #committedModel: object | undefined;
  #drawing: SVGElement | null = null;
  #fit: Readonly<Fit> = { fonts: {}, width: -1, stale: false };

  #zoomSetting: MountOptions['zoom'] = false;
  #awaitsFonts = false;
  #destroyed = false;

  constructor(engine: Engine, element: HTMLElement, source: string, options: MountOptions) {
    pageToken ??= Math.random().toString(36).slice(2, 7);
    this.#idPrefix = `dravik-${pageToken}-${++controllerCount}`;
    this.#engine = engine;
    this.#element = element;
    this.#showError = createErrorDisplay(element);
    this.#size = watchSize(element, () => this.refresh());
    this.source = source;
    this.#options = options;

    try {
      if (this.#parse()) this.#drawSource();
    } catch (failure) {
      this.destroy();
      throw failure;
    }
    this.#syncZoom();
    this.#size.follow();
  }

  update(source: string, options: MountOptions = this.#options): void {
    const before = this.#options;
    const mustParse =
      !this.#parsed ||
      source !== this.source ||
      options.limit !== before.limit ||
      options.maxEdges !== before.maxEdges ||
      options.config !== before.config;
    this.source = source;
    this.#options = options;
    try {
      if (mustParse && !this.#parse()) return;
      // A hidden element has no width to draw for; the notice that it got one draws.
      if (this.#element.isConnected && this.#element.clientWidth === 0) {
        this.#fit = { ...this.#fit, stale: true };
      } else {
        this.#drawSource();
      }
    } finally {
      this.#syncZoom();
    }
  }

  refresh(): void {
    if (this.#destroyed) return;
    this.#size.follow();
    if (!this.#model || !this.#element.isConnected || this.#element.clientWidth === 0) return;
    const shown = this.result;
    try {
      this.#redraw();
    } catch (failure) {
      if (this.result !== shown) throw failure;
      this.#fit = { ...this.#fit, stale: false };
      this.#fallBack(failure, this.#parsed ? failure : this.error);
    }
    this.zoom?.resized();
    this.#awaitFonts();
  }

  destroy(): void {
    this.#destroyed = true;
    this.#size.stop();
    this.zoom?.destroy();
    if (controllers.get(this.#element) === this) controllers.delete(this.#element);
  }

  /** Called when all fonts that were loading are there. */
  fontsLoaded(): void {
    this.#awaitsFonts = false;
    this.#fit = { ...this.#fit, stale: true };
    this.refresh();
  }

  #parse(): boolean {
    try {
      this.#model = this.#engine.parse(this.source, this.#options);
      this.#parsed = true;
    } catch (failure) {
      this.#parsed = false;
      this.#report(failure, failure);
    }
    return this.#parsed;
  }

  /** Draws the model of a new source. A failure that comes after the drawing was shown is the caller's. */
  #drawSource(): void {
    const shown = this.result;
    try {
      this.#draw(true, false);
    } catch (failure) {
      if (this.result !== shown) throw failure;
      this.#parsed = false;
      this.#fallBack(failure, failure);
    }
  }

  /** Back to the model whose drawing is shown. */
  #fallBack(failure: unknown, shownError: unknown): void {
    if (this.#model !== this.#committedModel) {
      this.#model = this.#committedModel;
      this.#parsed = false;
    }
    this.#report(failure, shownError);
  }

  #report(failure: unknown, shownError: unknown): void {
    this.error = shownError;
    this.#showError(shownError, this.#drawingInPlace());
    this.#options.onError?.(failure);
  }

  /** The drawing, unless the host put something else into the element. */
  #drawingInPlace(): SVGElement | undefined {
    return this.#drawing?.parentNode === this.#element ? this.#drawing : undefined;
  }

  /** Draws again when size, fonts or the host's doings ask for it. */
  #redraw(): void {
    const { fonts, adapts, width, stale } = this.#fit;
    const isLost = this.result !== undefined && !this.#drawingInPlace();
    if (stale || isLost || !sameFonts(fonts, readFonts(this.#drawingInPlace() ?? this.#element))) {
      this.#draw(true, true);
    } else if (adapts !== false && this.#options.maxWidth === undefined) {
      const available = contentWidth(this.#element);
      if (available !== width && available !== this.result?.width) this.#draw(false, true);
    }
  }

  /** `whole` begins with the natural drawing; `compare` leaves the element alone when nothing changed. */
  #draw(whole: boolean, compare: boolean): void {
    const inPlace = this.#drawingInPlace();
    const fit = { ...this.#fit };
    if (whole) {
      fit.fonts = readFonts(inPlace ?? this.#element);
      fit.stale = !this.#element.isConnected;
    }
    let drawn = this.#fitted(fit, whole);
    if (compare && inPlace && drawn.result.svg === this.result?.svg) {
      this.#commit(drawn.fit, whole);
      this.#showError(this.error, inPlace);
      return;
    }
    this.#insert(drawn.result);
    if (whole && !inPlace) drawn = this.#inOwnFonts(drawn);
    this.result = drawn.result;
    this.#commit(drawn.fit, whole);
    this.#showError(this.error, this.#drawingInPlace());
    this.zoom?.refresh();
    this.#awaitFonts();
    this.#options.onRender?.(drawn.result);
  }

  #commit(fit: Readonly<Fit>, whole: boolean): void {
    this.#fit = fit;
    if (whole) this.#committedModel = this.#model;
    if (this.#parsed) this.error = undefined;
  }

  /** The page's style sheet may give a drawing other fonts than its element had before. */
  #inOwnFonts(drawn: FittedDrawing): FittedDrawing {
    const drawing = this.#drawingInPlace();
    const fonts = drawing && readFonts(drawing);
    if (!fonts || sameFonts(fonts, drawn.fit.fonts)) return drawn;
    try {
      const again = this.#fitted({ ...drawn.fit, fonts }, true);
      this.#insert(again.result);
      return again;
    } catch {
      return drawn;
    }
  }

  #insert({ svg, width }: RenderResult): void {
    const { sanitize } = this.#options;
    if (sanitize) this.#element.replaceChildren(sanitize(svg));
    else this.#element.innerHTML = svg;
    this.#drawing = this.#element.querySelector<SVGElement>(':scope > *');
    // A host that lets its element scroll may say how far a drawing is scaled down at most.
    this.#drawing?.style.setProperty(
      'min-width',
      `calc(${width}px * var(--dravik-least-scale, 0))`,
    );
  }

  /** Renders for the width at hand: the natural drawing, unless it is too wide and its type can adapt. */
  #fitted(before: Readonly<Fit>, whole: boolean): FittedDrawing {
    const natural = (!whole && before.natural) || this.#render(before, undefined);
    const width = this.#options.maxWidth ?? contentWidth(this.#element);
    let adapts = whole ? undefined : before.adapts;
    let result = natural;
    if (width > 0 && width < natural.width && adapts !== false) {
      result = this.#render(before, width);
      // One that stays the same here may still change in a narrower place.
      adapts ||= result.svg !== natural.svg || this.#render(before, 1).svg !== natural.svg;
    }
    return { fit: { ...before, natural, adapts, width }, result };
  }

  #render({ fonts }: Readonly<Fit>, maxWidth: number | undefined): RenderResult {
    if (!this.#model) throw new Error('There is no diagram to draw.');
    const options = this.#options;
    return this.#engine.render(this.#model, {
      ...options,
      idPrefix: options.idPrefix ?? this.#idPrefix,
      fontFamily: options.fontFamily ?? fonts.family,
      fontFamilyMono: options.fontFamilyMono ?? fonts.monospace,
      maxWidth,
    });
  }

  #awaitFonts(): void {
    if (this.#awaitsFonts || this.#destroyed) return;
    this.#awaitsFonts = whenFontsLoad(this.#element, new WeakRef(this));
  }

  #syncZoom(): void {
    const setting = this.#options.zoom ?? 'auto';
    if (setting === this.#zoomSetting) return;
    this.#zoomSetting = setting;
    this.zoom?.destroy();
    const options = typeof setting === 'object' ? setting : { always: setting === true };
    this.zoom = setting === false ? undefined : createZoomViewer(this.#element, options);
  }
}

function contentWidth(element: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element);
  const padding = (Number.parseFloat(paddingLeft) || 0) + (Number.parseFloat(paddingRight) || 0);
  return Math.max(0, element.clientWidth - padding);
}
