import { boardDevices, boardModulators, isDevice, type PartId } from '../tables/device-names';
import { effectNames, type EffectId } from '../tables/effect-names';

/** What a person took in hand for the board: an effect for nodes ("none" takes effects away), or a part to put down. */
export type HeldTool =
  | { readonly kind: 'fx'; readonly id: EffectId | 'rev' }
  | { readonly kind: 'part'; readonly id: PartId };

export function toolName({ kind, id }: HeldTool): string {
  if (kind === 'part') return (isDevice(id) ? boardDevices[id] : boardModulators[id]).title;
  if (id === 'rev') return '거꾸로';
  return id === 'none' ? '끄기' : effectNames[id];
}
