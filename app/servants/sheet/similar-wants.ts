import type { Want } from '~/guild/heart/want-steps';
import { nearDuplicate } from '~/guild/words/likeness';

/** Wishes that say much the same: the newest, and how many there are. */
export interface WantGroup {
  readonly want: Want;
  readonly times: number;
}

/** Puts wishes together that say much the same, those with the newest first. */
export function groupSimilarWants(wants: readonly Want[]): readonly WantGroup[] {
  const groups: WantGroup[] = [];
  for (const want of wants.toReversed()) {
    const index = groups.findIndex((group) => nearDuplicate(group.want.text, want.text));
    const group = groups[index];
    if (group) groups[index] = { ...group, times: group.times + 1 };
    else groups.push({ want, times: 1 });
  }
  return groups;
}
