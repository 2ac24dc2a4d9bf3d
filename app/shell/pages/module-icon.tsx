import { Icon, RailIcon, SlotIcon } from '~/ui/icon';
import { modeRegistry } from '~/workspace/mode-registry';
import { moduleInfo } from '~/workspace/modules';

/** The icon of a built-in module or of a plug-in's view. */
export function ModuleIcon({ id, size = 15 }: { readonly id: string; readonly size?: number }) {
  const icon = moduleInfo(
    id,
    modeRegistry.use((registry) => registry.views),
  )?.icon;
  if (icon && 'rail' in icon) return <RailIcon id={icon.rail} size={size + 1} />;
  if (icon && 'ui' in icon) return <Icon id={icon.ui} size={size} />;
  return <SlotIcon svg={icon?.svg} size={size} />;
}
