import type { ZoomableDrawing } from './zoomable-drawing';

export interface ZoomLabels {
  readonly zoomIn?: string;
  readonly zoomOut?: string;
  readonly reset?: string;
}

/** One press zooms as far as two keys. */
const buttonStep = 1.25 * 1.25;

const boxStyle =
  '--_bg:var(--dravik-bg,#fff);--_fg:var(--dravik-fg,#1f1f1f);--_b:var(--dravik-border,#8a8a8a);' +
  'position:absolute;top:var(--dravik-zoom-top,8px);right:var(--dravik-zoom-right,8px);' +
  'bottom:var(--dravik-zoom-bottom,auto);left:var(--dravik-zoom-left,auto);display:flex;' +
  'flex-direction:column;gap:2px;padding:2px;width:auto;max-width:none;border:1px solid var(--_b);' +
  'border-radius:var(--dravik-radius,4px);background:var(--_bg);color:var(--_fg);line-height:0';
const pointer = 'var(--dravik-zoom-cursor,pointer)';
const buttonStyle =
  'appearance:none;display:grid;place-items:center;width:24px;height:24px;margin:0;padding:0;border:0;' +
  'border-radius:calc(var(--dravik-radius,4px) - 1px);background:transparent;color:inherit;font:inherit;' +
  `cursor:${pointer}`;

const buttons = [
  { key: 'zoomIn', name: 'in', label: 'Zoom in', path: 'M5 12h14M12 5v14' },
  { key: 'zoomOut', name: 'out', label: 'Zoom out', path: 'M5 12h14' },
  {
    key: 'reset',
    name: 'reset',
    label: 'Reset zoom',
    path: 'M3 12a9 9 0 1 0 9-9 9.75 9.75 0 0 0-6.74 2.74L3 8M3 3v5h5',
  },
] as const;

type ButtonKey = (typeof buttons)[number]['key'];

/** The buttons in the corner of a drawing that can be zoomed, made when they are first needed. */
export function createZoomControls(
  host: HTMLElement,
  drawing: ZoomableDrawing,
  labels: ZoomLabels = {},
) {
  const actions: Readonly<Record<ButtonKey, () => void>> = {
    zoomIn: () => drawing.zoomBy(buttonStep),
    zoomOut: () => drawing.zoomBy(1 / buttonStep),
    reset: () => drawing.reset(),
  };
  const made = new Map<ButtonKey, HTMLButtonElement>();
  let box: HTMLElement | undefined;
  let madeHostRelative = false;

  const makeBox = () => {
    const element = host.ownerDocument.createElement('div');
    element.className = 'dravik dravik-zoom';
    element.style.cssText = boxStyle;
    for (const { key, name, label, path } of buttons) {
      const button = host.ownerDocument.createElement('button');
      button.type = 'button';
      button.className = `dravik-zoom-${name}`;
      button.style.cssText = buttonStyle;
      button.title = labels[key] ?? label;
      button.ariaLabel = button.title;
      button.innerHTML =
        '<svg width="16" height="16" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2"' +
        ` stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="${path}"/></svg>`;
      button.addEventListener('click', actions[key]);
      made.set(key, button);
      element.append(button);
    }
    return element;
  };

  const enable = (key: ButtonKey, isEnabled: boolean) => {
    const button = made.get(key);
    if (!button) return;
    button.disabled = !isEnabled;
    button.style.opacity = isEnabled ? '' : '0.35';
    button.style.cursor = isEnabled ? pointer : 'default';
  };

  return {
    get box() {
      return box;
    },
    contains: (node: Node) => box?.contains(node) ?? false,
    /** Shows what can be done now. */
    sync() {
      if (drawing.active) {
        box ??= makeBox();
        if (getComputedStyle(host).position === 'static') {
          host.style.position = 'relative';
          madeHostRelative = true;
        }
        if (box.parentNode !== host) host.append(box);
      }
      if (!box) return;
      box.style.display = drawing.active ? 'flex' : 'none';
      const pressed = [...made.values()].find((button) => button.matches(':focus'));
      enable('zoomIn', drawing.scale < drawing.greatest * 0.999);
      enable('zoomOut', drawing.isZoomed);
      const reset = made.get('reset');
      if (reset) reset.style.display = drawing.isZoomed ? 'grid' : 'none';
      // A button that is of no more use hands the focus on.
      if (pressed?.disabled || (pressed === reset && !drawing.isZoomed)) {
        made.get(drawing.isZoomed ? 'zoomOut' : 'zoomIn')?.focus({ preventScroll: true });
      }
    },
    remove() {
      box?.remove();
      if (madeHostRelative) host.style.position = '';
      madeHostRelative = false;
    },
  };
}
