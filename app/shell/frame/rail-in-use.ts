import { modeRegistry } from '~/workspace/mode-registry';
import { visibleRail } from '~/workspace/rail-order';
import { appSettings, type RailSlot } from '~/workspace/settings';

const worthwhile = (slots: readonly RailSlot[], buttons: number): boolean =>
  visibleRail(slots).length + buttons > 1;

/** Whether there is more than one place to choose from. A rail with a single button only takes room. */
export const railInUse = (): boolean =>
  worthwhile(appSettings.get().rail, modeRegistry.get().ribbon.length);

/** For screens: `railInUse`, followed live. */
export function useRailInUse(): boolean {
  const slots = appSettings.use((settings) => settings.rail);
  const buttons = modeRegistry.use((registry) => registry.ribbon.length);
  return worthwhile(slots, buttons);
}
