import type { KeyboardEvent, PointerEvent } from 'react';

import { Icon, RailIcon } from '~/ui/icon';
import { startListDrag } from '~/ui/list-drag';
import { SettingsCard } from '~/ui/settings-rows';
import { railOrder } from '~/workspace/rail-order';
import { appSettings, type RailSlot } from '~/workspace/settings';
import { stageAvailable, stageById, type Stage } from '~/workspace/stages';

import { moveSlot } from './move-slot';

import './rail-page.css';

const save = (rail: readonly RailSlot[]): void =>
  appSettings.set((settings) => ({ ...settings, rail }));

/** Which stages the rail shows, and in which order. */
export function RailPage() {
  const slots = railOrder(appSettings.use((settings) => settings.rail));
  // Those of the desktop keep their place meanwhile.
  const shown = slots.filter(({ id }) => {
    const stage = stageById(id);
    return !stage || stageAvailable(stage);
  });
  const addSeparator = () => save([...slots, { id: `sep:${Date.now().toString(36)}`, on: true }]);
  return (
    <SettingsCard title="레일 단추">
      <ul className="vk-rail-slots">
        {shown.map((slot, index) => (
          <SlotRow
            key={slot.id}
            slots={slots}
            slot={slot}
            above={shown[index - 1]}
            below={shown[index + 1]}
          />
        ))}
      </ul>
      <div className="vk-actions">
        <button type="button" className="vk-button" onClick={addSeparator}>
          구분선 추가
        </button>
        <button type="button" className="vk-button" onClick={() => save([])}>
          기본으로
        </button>
      </div>
      <p>끌어서 순서를 바꿔요(폰은 길게 눌러서). 꺼 둔 단계도 Ctrl&nbsp;K&nbsp;로 갈 수 있어요.</p>
    </SettingsCard>
  );
}

interface SlotRowProps {
  readonly slots: readonly RailSlot[];
  readonly slot: RailSlot;
  readonly above: RailSlot | undefined;
  readonly below: RailSlot | undefined;
}

function SlotRow({ slots, slot, above, below }: SlotRowProps) {
  const stage = stageById(slot.id);
  const name = stage?.name ?? '구분선';
  const drag = (event: PointerEvent) =>
    startListDrag(event, () => ({
      targets: '.vk-rail-slots > li',
      label: name,
      zones: () => ['before', 'after'],
      onDrop: ({ el, zone }) =>
        save(moveSlot(slots, slot.id, el.getAttribute('data-slot'), zone === 'after')),
    }));
  const moveByKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    const isDown = event.key === 'ArrowDown';
    save(moveSlot(slots, slot.id, (isDown ? below : above)?.id, isDown));
  };
  return (
    <li className={slot.on ? undefined : 'is-off'} data-slot={slot.id} onPointerDown={drag}>
      <button
        type="button"
        className="vk-grip"
        aria-label={`${name} 옮기기`}
        title="끌거나 화살표 키로 옮기기"
        onKeyDown={moveByKey}
      />
      {stage ? (
        <StageSlot stage={stage} on={slot.on} slots={slots} />
      ) : (
        <>
          <i role="separator" aria-label="구분선" />
          <button
            type="button"
            className="vk-button is-icon"
            aria-label="구분선 빼기"
            title="구분선 빼기"
            onClick={() => save(slots.filter((other) => other !== slot))}
          >
            <Icon id="minus" />
          </button>
        </>
      )}
    </li>
  );
}

interface StageSlotProps {
  readonly stage: Stage;
  readonly on: boolean;
  readonly slots: readonly RailSlot[];
}

const StageSlot = ({ stage, on, slots }: StageSlotProps) => (
  <>
    <RailIcon id={stage.icon} size={18} />
    <span>{stage.name}</span>
    <button
      type="button"
      className="vk-switch"
      role="switch"
      aria-checked={on}
      aria-label={`${stage.name} ${on ? '끄기' : '켜기'}`}
      onClick={() =>
        save(slots.map((slot) => (slot.id === stage.id ? { ...slot, on: !on } : slot)))
      }
    />
  </>
);
