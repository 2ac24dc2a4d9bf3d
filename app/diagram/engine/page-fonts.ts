import { forgetTextWidths } from './measuring';

/** The fonts that the page's style sheet gives a diagram. */
export interface DiagramFonts {
  readonly family?: string | undefined;
  readonly monospace?: string | undefined;
}

export function readFonts(element: Element): DiagramFonts {
  const style = getComputedStyle(element);
  return {
    family: style.getPropertyValue('--dravik-font').trim() || style.fontFamily || undefined,
    monospace: style.getPropertyValue('--dravik-font-mono').trim() || undefined,
  };
}

export const sameFonts = (one: DiagramFonts, other: DiagramFonts): boolean =>
  one.family === other.family && one.monospace === other.monospace;

const readyNotices = new WeakMap<FontFaceSet, Promise<void>>();

/** Tells the listener, if it still exists, when the fonts that load now are there; false when none loads. */
export function whenFontsLoad(
  element: Element,
  listener: WeakRef<{ fontsLoaded(): void }>,
): boolean {
  const fontSets = new Set([element.ownerDocument.fonts, document.fonts]);
  const loading = [...fontSets].filter((fonts) => fonts.status === 'loading');
  if (loading.length === 0) return false;
  void Promise.all(loading.map(readyNotice)).then(() => listener.deref()?.fontsLoaded());
  return true;
}

/** One for all diagrams, so that the widths are forgotten once. */
function readyNotice(fonts: FontFaceSet): Promise<void> {
  const pending = readyNotices.get(fonts);
  if (pending) return pending;
  const notice = fonts.ready.then(() => {
    readyNotices.delete(fonts);
    forgetTextWidths();
  });
  readyNotices.set(fonts, notice);
  return notice;
}
