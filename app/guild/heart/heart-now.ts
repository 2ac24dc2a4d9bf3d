import type { ServantRecord, Traits } from '../people/servant-record';
import { bondOf } from './bond';
import { decayFeeling, getFeeling } from './feeling';
import { feelingLine } from './feeling-words';
import { getOutlook, outlookText } from './outlook';
import { shiftedTraits } from './traits';

/** The servant's character as its feeling, its bond and the hour shift it now. */
export const traitsNow = (
  { id, traits }: ServantRecord,
  now: number,
  stage: number = bondOf(id).stage,
): Traits =>
  shiftedTraits(traits, {
    feeling: decayFeeling(getFeeling(id), now),
    stage,
    hour: new Date(now).getHours(),
  });

/** How the servant feels, as prompts tell it; "" when nothing stands out. */
export function feelingPromptText(servantId: string): string {
  const now = Date.now();
  return [feelingLine(getFeeling(servantId), now), outlookText(getOutlook(servantId), now)]
    .filter((text) => text !== '')
    .join('\n\n');
}
