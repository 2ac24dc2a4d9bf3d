import type { RailSlot } from '~/workspace/settings';

/** The rail with one slot moved before or after another. Nothing changes when either isn't there. */
export function moveSlot(
  slots: readonly RailSlot[],
  id: string,
  besideId: string | null | undefined,
  after: boolean,
): readonly RailSlot[] {
  const moved = slots.find((slot) => slot.id === id);
  const others = slots.filter((slot) => slot !== moved);
  const beside = others.findIndex((slot) => slot.id === besideId);
  if (!moved || beside < 0) return slots;
  return others.toSpliced(beside + (after ? 1 : 0), 0, moved);
}
