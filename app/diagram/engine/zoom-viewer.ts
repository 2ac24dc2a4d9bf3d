import { createZoomControls, type ZoomLabels } from './zoom-controls';
import { listenForZoom } from './zoom-gestures';
import { ZoomableDrawing, type ZoomLimits } from './zoomable-drawing';

export interface ZoomOptions extends ZoomLimits {
  /** False shows no buttons. */
  readonly controls?: boolean;
  readonly labels?: ZoomLabels;
}

/** Lets the reader look closer at the drawing in an element, by moving the view box of its SVG. */
export interface ZoomViewer {
  readonly scale: number;
  /** The scale at which the whole drawing shows. */
  readonly fit: number;
  zoomBy(factor: number): void;
  /** The point of the drawing at the given place of the page stays there: by default the middle. */
  zoomTo(scale: number, clientX?: number, clientY?: number): void;
  reset(): void;
  /** Takes up a new drawing. */
  refresh(): void;
  /** For when the element's size may have changed. */
  resized(): void;
  destroy(): void;
}

export function createZoomViewer(host: HTMLElement, options: ZoomOptions = {}): ZoomViewer {
  const drawing = new ZoomableDrawing(host, options, showState);
  const controls =
    options.controls === false ? undefined : createZoomControls(host, drawing, options.labels);
  const gestures = listenForZoom(host, drawing, (node) => controls?.contains(node) ?? false);
  drawing.refresh();

  function showState() {
    gestures.setActive(drawing.active);
    if (!drawing.isPresent) controls?.remove();
    else controls?.sync();
    if (drawing.active && controls?.box) drawing.dodge(controls.box);
  }
  return {
    get scale() {
      return drawing.scale;
    },
    get fit() {
      return drawing.fit;
    },
    zoomBy: (factor) => drawing.zoomBy(factor),
    zoomTo: (scale, clientX, clientY) => drawing.zoomTo(scale, clientX, clientY),
    reset: () => drawing.reset(),
    refresh: () => drawing.refresh(),
    resized: () => drawing.resized(),
    destroy() {
      drawing.release();
      controls?.remove();
      gestures.stop();
    },
  };
}
