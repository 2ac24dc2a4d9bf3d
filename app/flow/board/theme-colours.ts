import type { KindColour } from '../tables/kind-colours';

const penNames = [
  'bg',
  'surface',
  'ink',
  'ink-2',
  'ink-3',
  'edge',
  'line',
  'line-2',
  'ember',
  'lit',
  'light',
  'halo',
  'seal',
  'ok',
  'mana',
  'acc-ember',
  'acc-blue',
  'acc-green',
  'acc-purple',
  'acc-rose',
] as const;

type PenName = (typeof penNames)[number] | KindColour;

/** What the canvas draws with: the theme's colours, its type, and how light lies on its paper. */
export interface Pens {
  readonly colour: (name: PenName) => string;
  readonly font: string;
  readonly blend: 'multiply' | 'screen';
}

/** Reads them where the canvas stands. To be read anew after a change of theme or accent. */
export function readPens(place: HTMLElement): Pens {
  // A custom property gives its text, such as "color-mix(…)"; only an element's colour is a colour.
  const probe = place.appendChild(document.createElement('i'));
  const look = getComputedStyle(probe);
  const ink = look.color;
  const colours = new Map<PenName, string>();
  for (const name of penNames) {
    probe.style.color = `var(--vk-${name})`;
    colours.set(name, look.color);
  }
  const font = look.fontFamily;
  const blend = look.colorScheme.includes('dark') ? 'screen' : 'multiply';
  probe.remove();
  return { colour: (name) => colours.get(name) ?? ink, font, blend };
}
