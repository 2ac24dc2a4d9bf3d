import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';

/** What servants may perceive, by the names under which it is remembered. */
export const senseNames = [
  'work',
  'music',
  'writing',
  'todos',
  'journal',
  'market',
  'web',
  'browse',
  'news',
  'claude',
] as const;

export type SenseName = (typeof senseNames)[number];
type SenseSwitches = Readonly<Record<SenseName, boolean>>;

const allOn: SenseSwitches = {
  work: true,
  music: true,
  writing: true,
  todos: true,
  journal: true,
  market: true,
  web: true,
  browse: true,
  news: true,
  claude: true,
};

/** The switches of this device, for all servants. */
export const senseSwitchStore = createStore(allOn, {
  key: 'vesk-servant-senses-v1',
  restore: restoreSenses,
});

export function restoreSenses(saved: unknown): SenseSwitches {
  const switches = fieldsOf(saved);
  const known = senseNames.filter((name) => typeof switches[name] === 'boolean');
  return { ...allOn, ...Object.fromEntries(known.map((name) => [name, switches[name]])) };
}

export const senseOn = (name: SenseName): boolean => senseSwitchStore.get()[name];

export const setSense = (name: SenseName, on: boolean): void =>
  senseSwitchStore.set((switches) => ({ ...switches, [name]: on }));
