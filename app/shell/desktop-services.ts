import { afterFirstText } from '~/base/first-text';

import { always, type Service } from './start-services';

/** What works behind the screens in the desktop's main window alone. Each starts with it, in this order. */
export const desktopServices: readonly Service[] = [
  {
    when: always,
    start: async () => {
      await afterFirstText();
      return (await import('~/guild/chatter/chatter-loop')).startChatter();
    },
  },
  {
    when: always,
    start: async () => (await import('./frame/title-bar')).startTitleBarWatcher(),
  },
  {
    when: always,
    start: async () => (await import('~/servants/character/portraits')).startPortraitWatch(),
  },
  {
    when: always,
    start: async () => {
      const { announce } = await import('~/servants/work/work-cards');
      (await import('~/servants/work/work-link')).startWorkLink(announce);
    },
  },
];
