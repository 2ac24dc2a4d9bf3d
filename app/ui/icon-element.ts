import { railIcons, uiIcons, type Drawing, type RailIconId, type UiIconId } from './icon-drawings';

/** An interface icon for what is drawn without the component framework. */
export const iconElement = (id: UiIconId, size = 16): SVGSVGElement =>
  drawIcon(uiIcons[id], { class: 'vk-i', size, pen: 1.6 });

/** The same for a stage's icon. */
export const railIconElement = (id: RailIconId, size = 22): SVGSVGElement =>
  drawIcon(railIcons[id], { class: 'vk-r', size, pen: 1.5 });

interface IconLook {
  readonly class: string;
  readonly size: number;
  readonly pen: number;
}

function drawIcon({ line, dots, width }: Drawing, look: IconLook): SVGSVGElement {
  const icon = svgElement('svg', {
    class: look.class,
    width: look.size,
    height: look.size,
    viewBox: '0 0 24 24',
    fill: 'none',
    stroke: 'currentColor',
    'stroke-width': look.pen,
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
    'aria-hidden': true,
  });
  if (line) icon.append(svgElement('path', { d: line }));
  if (dots) icon.append(svgElement('path', { d: dots, 'stroke-width': width ?? look.pen }));
  return icon;
}

function svgElement<Name extends keyof SVGElementTagNameMap>(
  name: Name,
  attributes: Readonly<Record<string, string | number | boolean>>,
): SVGElementTagNameMap[Name] {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name);
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
  return element;
}
