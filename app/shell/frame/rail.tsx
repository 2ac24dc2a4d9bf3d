import { AccountButton } from '~/sync/panel/account-button';
import { useAnnounced } from '~/ui/announce';
import { RailIcon, SlotIcon } from '~/ui/icon';
import { leaveFocus } from '~/ui/leave-focus';
import { isPhoneLayout } from '~/ui/phone-width';
import { runAction } from '~/ui/run-action';
import { modeRegistry } from '~/workspace/mode-registry';
import { visibleRail } from '~/workspace/rail-order';
import { appSettings } from '~/workspace/settings';
import { shellStore } from '~/workspace/shell-state';
import { toggleStageSide } from '~/workspace/stage-switch';
import { stageById, type StageId } from '~/workspace/stages';

import { phoneStageSwitch } from '../phone/phone-stages';
import { SettingsTag } from '../settings/settings-tag';
import { SoundTag } from '../status/sound-tag';
import { SystemTag } from '../status/system-tag';

import './rail.css';

const pressStage = (stage: StageId): void =>
  isPhoneLayout() ? phoneStageSwitch(stage) : toggleStageSide(stage);

/** The stages, and what plug-ins put beside them. */
export function Rail() {
  const slots = visibleRail(appSettings.use((settings) => settings.rail));
  const ribbon = modeRegistry.use((registry) => registry.ribbon);
  const current = shellStore.use((shell) => shell.stage);
  useAnnounced(stageById(current)?.name ?? '');
  return (
    <nav className="vk-rail" aria-label="단계">
      <img src="/favicon.svg?v=3" width={24} height={24} alt="" />
      {slots.map(({ id }) => {
        const stage = stageById(id);
        if (!stage) return <i key={id} className="vk-rail-sep" role="separator" />;
        return (
          <button
            key={id}
            className="vk-stage"
            aria-label={stage.name}
            title={stage.name}
            aria-current={stage.id === current ? 'page' : undefined}
            onMouseDown={leaveFocus}
            onClick={() => pressStage(stage.id)}
          >
            <RailIcon id={stage.icon} size={21} />
          </button>
        );
      })}
      {ribbon.map((button) => (
        <button
          key={`${button.owner} ${button.id}`}
          className="vk-stage"
          aria-label={button.name}
          title={button.name}
          onClick={() => void runAction(button.name, () => button.run())}
        >
          <SlotIcon svg={button.icon} size={20} />
        </button>
      ))}
      <span className="vk-rail-gap" />
      <SoundTag />
      <SystemTag />
      <SettingsTag />
      <AccountButton />
    </nav>
  );
}
