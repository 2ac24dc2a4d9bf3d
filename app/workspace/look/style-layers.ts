import { byKorean } from '~/base/sorting';

import { keepLocal } from './local-styles';

/** Whose style sheet it is. Later kinds override earlier ones. */
const kinds = ['mode', 'theme', 'snippet'] as const;

export type StyleKind = (typeof kinds)[number];

interface StyleLayer {
  readonly kind: StyleKind;
  readonly name: string;
  readonly element: HTMLStyleElement;
}

const layers = new Map<string, StyleLayer>();
/** How many screens want to be seen without them. */
let bare = 0;

/** Some browsers read a style sheet anew when its element gets a place or a medium: then it has to be cleaned again. */
function dress({ element }: StyleLayer): void {
  element.media = bare === 0 ? '' : 'not all';
  // Nor does anybody see into it while they fetch what it imports. Below a rule, imports don't count.
  if (!element.sheet) element.prepend('*{}');
  if (element.sheet) keepLocal(element.sheet);
}

/**
 * Takes the vault's style sheets off the page, and returns the way to put them on again. They could give a
 * question about the vault other words, and tell a server what is typed: wherever that is a secret, they are off.
 */
export function takeOffStyleLayers(): () => void {
  bare += 1;
  layers.forEach(dress);
  let isOff = true;
  return () => {
    if (isOff) bare -= 1;
    isOff = false;
    layers.forEach(dress);
  };
}

/** Puts a style sheet of the vault over those of the application, or with null takes it away. */
export function setStyleLayer(kind: StyleKind, name: string, css: string | null): void {
  const key = `${kind}:${name}`;
  const element = layers.get(key)?.element ?? document.createElement('style');
  if (css === null) {
    element.remove();
    layers.delete(key);
    return;
  }
  element.dataset.vesk = key;
  if (element.textContent !== css) element.textContent = css;
  layers.set(key, { kind, name, element });
  const inOrder = [...layers.values()].toSorted(
    (a, b) => kinds.indexOf(a.kind) - kinds.indexOf(b.kind) || byKorean(a.name, b.name),
  );
  document.body.append(...inOrder.map((layer) => layer.element));
  inOrder.forEach(dress);
}
