import { startBackButton } from '~/ui/back-button';

import { always, type Service } from '../start-services';

/** What works behind the screens on phones alone. Each starts with the page, in this order. */
export const phoneServices: readonly Service[] = [
  { when: always, start: startBackButton },
  { when: always, start: async () => (await import('./alarms')).startPhoneAlarms() },
  { when: always, start: async () => (await import('./widgets')).startPhoneWidgets() },
  {
    when: always,
    start: async () => (await import('./media-controls')).startMediaControls(),
  },
  {
    when: always,
    start: async () => (await import('./storage-offer')).startStorageOffer(),
  },
];
