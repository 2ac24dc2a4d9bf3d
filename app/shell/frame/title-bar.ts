import { desktopShell, isSecondaryWindow } from '~/base/desktop-door';
import { joinStops } from '~/base/join-stops';
import { appSettings } from '~/workspace/settings';
import { shellStore } from '~/workspace/shell-state';

/** Lets the desktop shell draw the window's own bar in the colours of the top bar. */
export function startTitleBarWatcher(): () => void {
  if (!desktopShell()?.setTitleBar || isSecondaryWindow()) return () => undefined;
  let frame = 0;
  let sent = '';
  const tell = () => {
    const { color, symbol } = barColours();
    if (!isHex(color) || !isHex(symbol) || color + symbol === sent) return;
    sent = color + symbol;
    desktopShell()
      ?.setTitleBar?.({ color, symbol })
      .catch(() => undefined);
  };
  // The style sheets answer to a change in the frame after it.
  const tellSoon = (frames = 1) => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => (frames > 1 ? tellSoon(frames - 1) : tell()));
  };
  const stops = [
    shellStore.subscribe(() => tellSoon()),
    appSettings.subscribe(() => tellSoon()),
    () => cancelAnimationFrame(frame),
  ];
  tell();
  tellSoon(2);
  return joinStops(stops);
}

function barColours(): { readonly color: string; readonly symbol: string } {
  const root = getComputedStyle(document.documentElement);
  const bar = document.querySelector('.vk-top');
  const shown = bar ? cssColorToHex(getComputedStyle(bar).backgroundColor) : '';
  return {
    color: shown || root.getPropertyValue('--vk-bg').trim(),
    symbol: root.getPropertyValue('--vk-top-ink-2').trim(),
  };
}

const isHex = (colour: string): boolean => /^#[\da-f]{6}$/i.test(colour);

/** "#rrggbb" of an opaque colour as browsers compute it; an empty text for any other. */
export function cssColorToHex(colour: string): string {
  const numbers = /^rgba?\((\d+), *(\d+), *(\d+)(?:, *([\d.]+))?\)$/.exec(colour);
  if (!numbers) return '';
  const [, red, green, blue, alpha = '1'] = numbers;
  if (Number(alpha) < 1) return '';
  return `#${[red, green, blue].map((part) => Number(part).toString(16).padStart(2, '0')).join('')}`;
}
