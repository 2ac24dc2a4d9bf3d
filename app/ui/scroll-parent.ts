const scrolls = (element: Element): boolean =>
  /auto|scroll/.test(getComputedStyle(element).overflowY);

/** The nearest ancestor that scrolls down and up, whether or not there is anything to scroll yet. */
export function findScrollFrame(element: Element | null): HTMLElement | null {
  for (let parent = element?.parentElement; parent; parent = parent.parentElement) {
    if (scrolls(parent)) return parent;
  }
  return null;
}

/** The nearest ancestor that scrolls down and up and holds more than it can show. */
export function findScrollParent(element: Element | null): HTMLElement | null {
  const frame = findScrollFrame(element);
  if (!frame || frame.scrollHeight > frame.clientHeight) return frame;
  return findScrollParent(frame);
}

/** Scrolls by the least way, and only the list itself: never the page around it. */
export function bringIntoSight(row: Element | null): void {
  const frame = findScrollFrame(row);
  if (!row || !frame) return;
  const { top, height } = row.getBoundingClientRect();
  const above = top - frame.getBoundingClientRect().top;
  const below = above + height - frame.clientHeight;
  if (above < 0) frame.scrollTop += above;
  else if (below > 0) frame.scrollTop += Math.min(below, above);
}
