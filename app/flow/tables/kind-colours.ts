import type { EffectId, LinkType } from './effect-names';

/** A colour of the house by its token: "ok" is `--vk-ok`. */
export type KindColour =
  | 'seal'
  | 'ok'
  | 'mana'
  | 'acc-ember'
  | 'acc-blue'
  | 'acc-green'
  | 'acc-purple'
  | 'acc-rose'
  | 'ink-2'
  | 'ink-3';

// Flow's second voice. Number, badge and sign say the same before it, so that nothing is lost in grey. It is
// `acc-ember` and not `ember`, or with another accent two kinds would look alike.

const divisionColours = new Map<number, KindColour>([
  [2, 'seal'],
  [4, 'acc-ember'],
  [8, 'acc-purple'],
  [16, 'ok'],
  [6, 'acc-rose'],
  [12, 'acc-blue'],
  [24, 'acc-green'],
]);

/** By the length of a node's notes. */
export const divisionColour = (div: number): KindColour => divisionColours.get(div) ?? 'mana';

export const effectColours: Readonly<Record<EffectId, KindColour>> = {
  none: 'ink-3',
  reverb: 'acc-purple',
  shimmer: 'acc-purple',
  revverb: 'acc-purple',
  swell: 'acc-purple',
  delay: 'acc-blue',
  chorus: 'acc-blue',
  pingpong: 'acc-blue',
  grain: 'acc-green',
  reso: 'acc-green',
  crush: 'acc-rose',
  stutter: 'acc-rose',
  lpf: 'ink-2',
  radio: 'ink-2',
  hpf: 'seal',
  ring: 'seal',
  bpf: 'mana',
  freeze: 'mana',
  breath: 'ok',
  float: 'ok',
  wobble: 'ok',
  vowel: 'acc-ember',
  sag: 'acc-ember',
};

export const linkColours: Readonly<Record<LinkType, KindColour>> = {
  sync: 'ok',
  pos: 'mana',
  jump: 'acc-ember',
  harm: 'acc-purple',
  answer: 'acc-blue',
  duck: 'ink-2',
  open: 'mana',
  feed: 'ink-2',
  mod: 'ok',
};
