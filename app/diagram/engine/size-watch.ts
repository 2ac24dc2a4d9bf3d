/** Calls back after the element changed its size, at most once for each frame. */
export function watchSize(element: Element, onResize: () => void) {
  let view: (Window & typeof globalThis) | null = null;
  let observer: ResizeObserver | undefined;
  let frame: number | undefined;

  const stop = () => {
    observer?.disconnect();
    observer = undefined;
    if (frame !== undefined) view?.cancelAnimationFrame(frame);
    frame = undefined;
  };
  return {
    /** Watches in the window that the element is in now. */
    follow() {
      const current = element.ownerDocument.defaultView;
      if (observer && current === view) return;
      stop();
      view = current;
      if (!current) return;
      observer = new current.ResizeObserver(() => {
        frame ??= current.requestAnimationFrame(() => {
          frame = undefined;
          onResize();
        });
      });
      observer.observe(element);
    },
    stop,
  };
}
