import { day, hour } from '~/base/durations';
import { fieldsOf, numberOr } from '~/base/fields';

import { foldSpaces } from '../words/blanks';
import { activation } from '../words/forgetting';
import { bigramSimilarity, nearDuplicate } from '../words/likeness';
import { readModelJson, shortText } from '../words/model-json';
import {
  boostDrives,
  driveNames,
  driveNeed,
  driveTable,
  fillDrives,
  formThreshold,
  readDrives,
  wishBoosts,
  type DriveName,
  type Drives,
} from './drives';

/** One thing that a servant wishes for. */
export interface Want {
  readonly id: string;
  readonly drive: DriveName;
  readonly text: string;
  /** It can come true by thinking alone. Others need the user. */
  readonly alone: boolean;
  readonly at: number;
  readonly status: 'open' | 'met' | 'gone';
  /** When it was last told to the user. */
  readonly said?: number;
  /** The last eight times. */
  readonly told?: readonly number[];
  /** How far the user's answers have met it; at 0.5 it is met. */
  readonly got?: number;
  readonly closed?: number;
}

interface WantState {
  readonly drives: Drives;
  readonly wants: readonly Want[];
  /** When a wish was last tried for; 0 for never. */
  readonly lastForm: number;
}

const mostOpen = 3;
const longest = 90;

export function normalizeWants(saved: unknown): WantState {
  const { drives, wants, lastForm } = fieldsOf(saved);
  return {
    drives: readDrives(drives),
    wants: Array.isArray(wants) ? wants.flatMap(readWant) : [],
    lastForm: numberOr(lastForm, 0),
  };
}

function readWant(saved: unknown): readonly Want[] {
  const { id, drive, text, alone, at, status, said, told, got, closed } = fieldsOf(saved);
  const from = driveNames.find((name) => name === drive);
  const state = (['open', 'met', 'gone'] as const).find((name) => name === status);
  const isWhole = typeof id === 'string' && typeof text === 'string' && typeof at === 'number';
  if (!isWhole || !from || !state) return [];
  const optional = {
    said: numberOr(said, undefined),
    told: Array.isArray(told) ? told.filter(Number.isFinite) : undefined,
    got: numberOr(got, undefined),
    closed: numberOr(closed, undefined),
  };
  return [{ id, drive: from, text, alone: alone === true, at, status: state, ...optional }];
}

export const openWants = ({ wants }: WantState): readonly Want[] =>
  wants.filter(({ status }) => status === 'open');

const changeWant = (state: WantState, id: string, change: (want: Want) => Want): WantState => ({
  ...state,
  wants: state.wants.map((want) => (want.id === id ? change(want) : want)),
});

const openWant = (state: WantState, id: string) => openWants(state).find((want) => want.id === id);

/** The drive from which a wish may form now: the emptiest without one. */
export function pickWantDrive(state: WantState, now: number): DriveName | null {
  const open = openWants(state);
  if (open.length >= mostOpen) return null;
  const threshold = formThreshold(state.lastForm, now);
  const needs = driveNames
    .map((drive) => ({ drive, need: driveNeed(state.drives, drive, now) }))
    .filter(({ drive, need }) => need >= threshold && open.every((want) => want.drive !== drive));
  return needs.toSorted((a, b) => b.need - a.need)[0]?.drive ?? null;
}

/** The wish in a model's reply. Null for none, a long one or one that repeats what is `held`. */
export function parseWant(
  reply: string,
  drive: DriveName,
  now: number,
  id: string,
  held: readonly string[],
): Want | null {
  const { want, alone } = fieldsOf(readModelJson(reply));
  const text = shortText(want);
  if (text === '' || text.length > longest) return null;
  if (held.some((other) => nearDuplicate(text, other))) return null;
  return { id, drive, text, alone: alone === true, at: now, status: 'open' };
}

/** Gives up wishes that are old, or were told and not heard; forgets those that have long been closed. */
export function expireWants(
  state: WantState,
  now: number,
): { readonly state: WantState; readonly gave: readonly Want[] } {
  const isOver = ({ at, alone, said }: Want) =>
    now - at > 2 * day || (!alone && said !== undefined && now - said >= 6 * hour);
  const gave = openWants(state).filter(isOver);
  const kept = state.wants
    .map((want): Want => (gave.includes(want) ? { ...want, status: 'gone', closed: now } : want))
    .filter(({ status, at, closed = at }) => status === 'open' || now - closed < day)
    .slice(-8);
  const isSame = gave.length === 0 && kept.length === state.wants.length;
  return { state: isSame ? state : { ...state, wants: kept }, gave };
}

/** The servant told a wish. One that it can meet alone is met by that. */
export function markWantSaid(state: WantState, id: string, now: number): WantState {
  const want = openWant(state, id);
  if (!want) return state;
  const told = [...(want.told ?? []), now].slice(-8);
  const next = changeWant(state, id, () => ({
    ...want,
    told,
    said: now,
    ...(want.alone && { status: 'met', closed: now }),
  }));
  if (!want.alone) return next;
  return { ...next, drives: fillDrives(next.drives, { [want.drive]: wishBoosts.mused }, now) };
}

/** The servant did what it wished for. */
export function markWantActed(state: WantState, id: string, now: number): WantState {
  const want = openWant(state, id);
  if (!want) return state;
  const next = changeWant(state, id, () => ({ ...want, status: 'met', closed: now }));
  return { ...next, drives: fillDrives(next.drives, { [want.drive]: wishBoosts.acted }, now) };
}

/** Adds the wish to tell the user something. */
export function addSharedWant(state: WantState, told: string, now: number, id: string): WantState {
  const text = foldSpaces(told);
  const isRepeated = state.wants.some((want) => nearDuplicate(text, want.text));
  if (text === '' || text.length > longest || openWants(state).length >= mostOpen || isRepeated) {
    return state;
  }
  const want: Want = { id, drive: 'bond', text, alone: false, at: now, status: 'open' };
  return { ...state, wants: [...state.wants, want] };
}

/** The user wrote: that fills the servant's wish to be near them, and answers what it told lately. */
export function settleWantsAfterTalk(
  state: WantState,
  now: number,
): { readonly state: WantState; readonly met: readonly Want[] } {
  let drives = boostDrives(state.drives, 'talk', now);
  const met: Want[] = [];
  const wants = state.wants.map((want): Want => {
    if (want.status !== 'open' || want.alone || want.said === undefined) return want;
    const credit = activation([want.said], now);
    drives = fillDrives(drives, { [want.drive]: 0.4 * credit }, now);
    const got = (want.got ?? 0) + credit;
    if (got < 0.5) return { ...want, got };
    met.push(want);
    return { ...want, got, status: 'met', closed: now };
  });
  return { state: { ...state, drives, wants }, met };
}

/** How much a wish presses. One that was just told doesn't. */
export function wantPull(want: Want, drives: Drives, now: number): number {
  const told = want.told ?? (want.said === undefined ? [] : [want.said]);
  const presence = activation(told, now);
  return driveNeed(drives, want.drive, now) * (1 - presence) - 3 * presence;
}

/** The wishes that press, as a prompt tells them. */
export const wantLines = (state: WantState, now: number): readonly string[] =>
  openWants(state)
    .filter((want) => wantPull(want, state.drives, now) > 0)
    .map(({ text, drive, said }) => {
      const need = driveNeed(state.drives, drive, now);
      const amount = need >= 0.75 ? '많이' : need >= 0.5 ? '꽤' : '조금';
      const tried = said === undefined ? '' : ' · 한 번 말해 봤다';
      return `- ${text} (${driveTable[drive].label} · ${amount}${tried})`;
    });

/** The open wish of which a text speaks, or the one that is needed most. */
export function matchWant(state: WantState, text: string, now: number): Want | null {
  const ranked = openWants(state)
    .map((want) => ({
      want,
      likeness: bigramSimilarity(want.text, text),
      need: driveNeed(state.drives, want.drive, now),
    }))
    .toSorted((a, b) => b.likeness - a.likeness || b.need - a.need);
  return ranked[0]?.want ?? null;
}
