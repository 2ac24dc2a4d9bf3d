import { fieldsOf, numberOr, textOf } from '~/base/fields';
import { createStore } from '~/base/store';

import { banterDay, cueKinds, type BanterCue, type BanterCueState } from './banter-cues';

/** What this device remembers of the lines that nobody asked for, whoever said them. */
type BanterState = Pick<
  BanterCueState,
  'lastBanter' | 'lastAsked' | 'teased' | 'lastByKind' | 'greetedOn' | 'lateOn'
>;

export const banterState = createStore<BanterState>(restoreBanterState(null), {
  key: 'vesk-servant-banter-state-v1',
  restore: restoreBanterState,
});

export function restoreBanterState(saved: unknown): BanterState {
  const state = fieldsOf(saved);
  const byKind = fieldsOf(state.lastByKind);
  const taken = cueKinds.filter((kind) => typeof byKind[kind] === 'number');
  return {
    lastBanter: numberOr(state.lastBanter, 0),
    lastAsked: state.lastAsked === true,
    teased: state.teased === true,
    lastByKind: Object.fromEntries(taken.map((kind) => [kind, byKind[kind]])),
    greetedOn: textOf(state.greetedOn),
    lateOn: textOf(state.lateOn),
  };
}

/** A servant speaks up, or tried to: the next line has to wait. */
export const noteBanter = (at = Date.now()): void =>
  banterState.set((state) => ({ ...state, lastBanter: at }));

/** A cue is spoken about now, or at least thought about. */
export const noteCue = ({ kind }: BanterCue, now: number): void =>
  banterState.set((state) => ({
    ...state,
    lastByKind: { ...state.lastByKind, [kind]: now },
    ...(kind === 'greeting' && { greetedOn: banterDay(now) }),
    ...(kind === 'late' && { lateOn: banterDay(now) }),
  }));
