import type { Fields } from '~/base/fields';

/** What the phone was asked to ring for, to draw in its widgets, to show on its lock screen and to open. */
export interface PhoneRecords {
  /** Each request of a kind, the newest last. */
  readonly alarms: Fields[];
  readonly widgets: Fields[];
  readonly media: Fields[];
  /** The addresses that the phone's browser was sent to. */
  readonly visits: string[];
  /** A tap on a widget that the page hasn't asked for yet. */
  widgetTap: { readonly day: string; readonly compose: boolean } | null;
}

export const makePhoneRecords = (): PhoneRecords => ({
  alarms: [],
  widgets: [],
  media: [],
  visits: [],
  widgetTap: null,
});

/** The requests that end in the records. */
export const recordingActions = (
  records: PhoneRecords,
): Readonly<Record<string, (input: Fields) => unknown>> => ({
  alarms: (input) => void records.alarms.push(input),
  widgets: (input) => void records.widgets.push(input),
  media: (input) => void records.media.push(input),
  takeOpen() {
    const tap = records.widgetTap;
    records.widgetTap = null;
    return tap;
  },
});
