import { uiIcons, type Drawing, type UiIconId } from './icon-drawings';

/** An interface icon for what is drawn without the component framework. */
export function iconElement(id: UiIconId, size = 16): SVGSVGElement {
  const drawing: Drawing = uiIcons[id];
  const icon = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  const attributes = {
    class: 'vk-i',
    width: size,
    height: size,
    viewBox: '0 0 24 24',
    fill: 'none',
    stroke: 'currentColor',
    'stroke-width': 1.6,
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
    'aria-hidden': true,
  };
  for (const [name, value] of Object.entries(attributes)) icon.setAttribute(name, String(value));
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  path.setAttribute('d', drawing.line ?? '');
  icon.append(path);
  return icon;
}
