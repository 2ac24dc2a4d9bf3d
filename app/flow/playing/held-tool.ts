import { DEVICES, isDevice, MODULATORS, type PartId } from '../tables/device-names';
import { FX_NAME, type EffectId } from '../tables/effect-names';

/** What a person took in hand for the board: an effect for nodes ("none" takes effects away), or a part to put down. */
export type HeldTool =
  | { readonly kind: 'fx'; readonly val: EffectId | 'rev' }
  | { readonly kind: 'part'; readonly val: PartId };

export function toolName({ kind, val }: HeldTool): string {
  if (kind === 'part') return (isDevice(val) ? DEVICES[val] : MODULATORS[val]).title;
  if (val === 'rev') return '거꾸로';
  return val === 'none' ? '끄기' : FX_NAME[val];
}
