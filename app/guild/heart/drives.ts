import { hour } from '~/base/durations';
import { fieldsOf, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';

import type { Traits } from '../people/servant-record';
import { activation } from '../words/forgetting';
import { traitLevel } from './traits';

/** What runs down in a servant and is filled up again by what happens. */
export const driveNames = ['bond', 'curious', 'useful', 'fun'] as const;
export type DriveName = (typeof driveNames)[number];

interface DriveRow {
  readonly label: string;
  /** How much is used up in an hour. */
  readonly perHour: number;
  /** What a servant is asked to wish for when this is low. */
  readonly ask: string;
}

export const driveTable: Readonly<Record<DriveName, DriveRow>> = {
  bond: {
    label: '곁에 있고 싶음',
    perHour: 0.12,
    ask: '사용자 곁에 있고 싶은 마음 — 사용자와 같이 해 보고 싶은 것 · 사용자에게 들려주거나 보여 주고 싶은 것.',
  },
  curious: {
    label: '알고 싶음',
    perHour: 0.1,
    ask: '알고 싶은 마음 — 사용자에 대해, 세상에 대해, 네가 좋아하는 것에 대해 정말 궁금한 것.',
  },
  useful: {
    label: '쓸모 있고 싶음',
    perHour: 0.06,
    ask: '쓸모 있고 싶은 마음 — 사용자에게 보탬이 되거나 네 솜씨를 인정받고 싶은 것.',
  },
  fun: {
    label: '재미',
    perHour: 0.1,
    ask: '재미 — 네 취향 · 관심사 · 놀이 · 상상. 사용자 없이 혼자서도 즐길 수 있는 것.',
  },
};

type DriveRates = Readonly<Partial<Record<DriveName, number>>>;

export interface Drives {
  /** From 0, empty, to 1. */
  readonly levels: Readonly<Record<DriveName, number>>;
  /** The last change; 0 for none yet. */
  readonly at: number;
  /** How much faster or slower than others the servant uses them up. */
  readonly rate?: DriveRates;
}

const forEachDrive = (
  value: (drive: DriveName) => number,
): Readonly<Record<DriveName, number>> => ({
  bond: value('bond'),
  curious: value('curious'),
  useful: value('useful'),
  fun: value('fun'),
});

export function readDrives(saved: unknown): Drives {
  const { levels, at, rate } = fieldsOf(saved);
  const known = fieldsOf(levels);
  const rates = fieldsOf(rate);
  const ownRates = driveNames.flatMap((drive) => {
    const factor = numberOr(rates[drive], null);
    return factor === null ? [] : [[drive, clamp(factor, 0.2, 3)]];
  });
  return {
    levels: forEachDrive((drive) => clamp(numberOr(known[drive], 0.6), 0, 1)),
    at: numberOr(at, 0),
    ...(ownRates.length > 0 && { rate: Object.fromEntries(ownRates) }),
  };
}

export function decayDrives(drives: Drives, now: number): Drives {
  const { levels, at, rate } = drives;
  const hours = at !== 0 && now > at ? (now - at) / hour : 0;
  const left = (drive: DriveName) =>
    clamp(levels[drive] - driveTable[drive].perHour * (rate?.[drive] ?? 1) * hours, 0, 1);
  return { ...drives, levels: forEachDrive(left), at: now };
}

/** What fills up which drives. */
const boosts = {
  talk: { bond: 0.2 },
  kind: { bond: 0.1, useful: 0.15 },
  like: { useful: 0.15, fun: 0.05 },
  quest: { useful: 0.4 },
  learned: { curious: 0.2 },
} as const satisfies Readonly<Record<string, DriveRates>>;

export type DriveEvent = keyof typeof boosts;

/** What a servant's own wishes do for the drive from which they came. */
export const wishBoosts = { mused: 0.25, acted: 0.35 } as const;

export const boostDrives = (drives: Drives, event: DriveEvent, now: number): Drives =>
  fillDrives(drives, boosts[event], now);

export function fillDrives(drives: Drives, added: DriveRates, now: number): Drives {
  const decayed = decayDrives(drives, now);
  const filled = (drive: DriveName) => clamp(decayed.levels[drive] + (added[drive] ?? 0), 0, 1);
  return { ...decayed, levels: forEachDrive(filled) };
}

/** From 0 to 1. */
export const driveNeed = (drives: Drives, drive: DriveName, now: number): number =>
  1 - decayDrives(drives, now).levels[drive];

/** The need at which a wish may form: after one was tried, the next has to wait. */
export const formThreshold = (lastForm: number, now: number): number =>
  0.45 + (lastForm === 0 ? 0 : 0.55 * activation([lastForm], now));

export function driveRatesFromTraits(
  traits: Traits | undefined,
): Readonly<Record<DriveName, number>> {
  const half = (key: 'e' | 'c' | 'o') => traitLevel(traits, key) / 2;
  return {
    bond: 1 + 0.5 * half('e'),
    curious: 1 + 0.5 * half('o'),
    useful: 1 + 0.5 * half('c'),
    fun: 1 + 0.3 * half('e') - 0.3 * half('c'),
  };
}
