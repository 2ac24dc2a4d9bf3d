import { byKorean } from '~/base/sorting';

/** Whose style sheet it is. Later kinds override earlier ones. */
const kinds = ['mode', 'theme', 'snippet'] as const;

export type StyleKind = (typeof kinds)[number];

interface StyleLayer {
  readonly kind: StyleKind;
  readonly name: string;
  readonly element: HTMLStyleElement;
}

const layers = new Map<string, StyleLayer>();
let areWorn = true;

const dress = ({ element }: Pick<StyleLayer, 'element'>): void => {
  element.media = areWorn ? '' : 'not all';
};

/**
 * Takes the vault's style sheets off the page, or puts them on again. They could give a question about
 * the vault itself other words.
 */
export function wearStyleLayers(worn: boolean): void {
  areWorn = worn;
  layers.forEach(dress);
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
  dress({ element });
  layers.set(key, { kind, name, element });
  const inOrder = [...layers.values()].toSorted(
    (a, b) => kinds.indexOf(a.kind) - kinds.indexOf(b.kind) || byKorean(a.name, b.name),
  );
  document.body.append(...inOrder.map((layer) => layer.element));
}
