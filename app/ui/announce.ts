import { createStore } from '~/base/store';

/** What screen readers were told last. The same words told again are another message. */
export const announced = createStore<{ readonly text: string; readonly count: number }>({
  text: '',
  count: 0,
});

/** Tells screen readers alone how something turned out that everybody else sees. */
export const announce = (text: string): void =>
  announced.set(({ count }) => ({ text, count: count + 1 }));
