import type { RailSlot } from './settings';
import { stageAvailable, stageById, stageList } from './stages';

const separator = (id: string): boolean => id.startsWith('sep:');

const on = ({ id }: { readonly id: string }): RailSlot => ({ id, on: true });

/** The whole rail as the user arranged it: every stage once, new ones beside their neighbour. */
export function railOrder(saved: readonly RailSlot[]): readonly RailSlot[] {
  if (saved.length === 0) {
    const daily = stageList.filter((stage) => stage.ritual).map(on);
    const others = stageList.filter((stage) => !stage.ritual).map(on);
    return [...daily, on({ id: 'sep:1' }), ...others];
  }
  const slots: RailSlot[] = [];
  for (const slot of saved) {
    if (slots.some(({ id }) => id === slot.id)) continue;
    if (separator(slot.id)) slots.push(on(slot));
    else if (stageById(slot.id)) slots.push(slot);
  }
  stageList.forEach((stage, index) => {
    if (slots.some(({ id }) => id === stage.id)) return;
    const before = slots.findIndex(({ id }) => id === stageList[index - 1]?.id);
    slots.splice(before < 0 ? slots.length : before + 1, 0, on(stage));
  });
  return slots;
}

/** What the rail draws: the stages that are on and usable here, and separators only between them. */
export function visibleRail(saved: readonly RailSlot[]): readonly RailSlot[] {
  const shown: RailSlot[] = [];
  let endsInStage = false;
  for (const slot of railOrder(saved)) {
    const stage = stageById(slot.id);
    if (stage ? !slot.on || !stageAvailable(stage) : !endsInStage) continue;
    shown.push(slot);
    endsInStage = stage !== undefined;
  }
  return endsInStage ? shown : shown.slice(0, -1);
}
