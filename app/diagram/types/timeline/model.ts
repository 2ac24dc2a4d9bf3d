import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface TimelineModel extends DocumentTexts {
  readonly type: 'timeline';
  /** "TD" runs down whatever the place is like. */
  direction: 'LR' | 'TD';
  /** The sections with their periods; those before the first section have none. */
  readonly groups: TimelineGroup[];
}

interface TimelineGroup {
  readonly section: string | undefined;
  readonly periods: TimelinePeriod[];
}

export interface TimelinePeriod {
  readonly text: string;
  readonly events: string[];
}

export const newTimelineModel = (): TimelineModel => ({
  type: 'timeline',
  direction: 'LR',
  groups: [],
});

export function addSection({ groups }: TimelineModel, section: string): void {
  groups.push({ section, periods: [] });
}

export function addPeriod({ groups }: TimelineModel, text: string): void {
  const period = { text, events: [] };
  const group = groups.at(-1);
  if (group) group.periods.push(period);
  else groups.push({ section: undefined, periods: [period] });
}

/** The event belongs to the period before it, even when a section began in between. */
export function addEvent({ groups }: TimelineModel, text: string): void {
  const period = groups.findLast(({ periods }) => periods.length > 0)?.periods.at(-1);
  if (!period) {
    const message = 'An event needs a time period before it.';
    throw new DravikError(message, 'semantic', { type: 'timeline' });
  }
  period.events.push(text);
}
