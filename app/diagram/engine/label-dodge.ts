/** The distance kept between the drawing and the buttons. */
const gap = 4;

/**
 * Makes the drawing narrower when the box covers one of its labels, unless that would cost half of its width.
 * Returns what puts its styles back.
 */
export function dodgeLabels(host: HTMLElement, svg: SVGSVGElement, box: Element): () => void {
  const boxRect = box.getBoundingClientRect();
  const svgRect = svg.getBoundingClientRect();
  const limit = boxRect.left - gap;
  const isCovered = Array.from(svg.querySelectorAll('text')).some((label) =>
    overlaps(label.getBoundingClientRect(), boxRect),
  );
  if (!isCovered || svgRect.right - limit >= svgRect.width / 2) return () => {};

  const hostRect = host.getBoundingClientRect();
  const screenScale = host.offsetWidth === 0 ? 1 : hostRect.width / host.offsetWidth;
  const padding = Number.parseFloat(getComputedStyle(host).paddingRight) || 0;
  const contentRight = hostRect.left + (host.clientLeft + host.clientWidth - padding) * screenScale;

  const undo = [
    setStyle(svg, 'max-width', (limit - svgRect.left) / screenScale),
    setStyle(svg, 'margin-right', Math.max(contentRight - limit, 0) / screenScale),
  ];
  const undoAll = () => undo.forEach((step) => step());
  if (svg.getBoundingClientRect().right > limit + 1) undoAll();
  return undoAll;
}

const overlaps = (one: DOMRect, other: DOMRect) =>
  one.left < other.right &&
  one.right > other.left &&
  one.top < other.bottom &&
  one.bottom > other.top;

/** Returns what restores the value, unless somebody else changed it meanwhile. */
function setStyle(svg: SVGSVGElement, name: string, length: number): () => void {
  const before = svg.style.getPropertyValue(name);
  svg.style.setProperty(name, `${length}px`);
  const written = svg.style.getPropertyValue(name);
  return () => {
    if (svg.style.getPropertyValue(name) === written) svg.style.setProperty(name, before);
  };
}
