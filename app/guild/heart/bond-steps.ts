import { hour, minute } from '~/base/durations';
import { fieldsOf, isRecord, numberOr, textOf } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { fnv1a } from '~/base/seeded-draws';
import { daysBetween } from '~/grammar/days';

import { shareLeft } from './amounts';
import type { FeelingVector } from './moods';
import { isAchievement, isKindMessage, isOpeningUp, isRudeMessage } from './user-tone';

/** What has grown between the user and a servant. */
export interface Bond {
  /** How close they are, from 0 to 1. It decides the stage, and follows the affection day by day. */
  readonly warmth: number;
  readonly affection: number;
  readonly respect: number;
  /** From 0 to 4. */
  readonly stage: number;
  /** The day of the five counts below: only so many messages a day count. */
  readonly day: string;
  readonly talk: number;
  readonly kind: number;
  readonly rude: number;
  readonly open: number;
  readonly done: number;
  /** When the user last wrote; 0 for never. */
  readonly seen: number;
  /** How much the servant missed the user when they last came back. */
  readonly missed: number;
}

/** The stages and the warmth at which each begins. */
export const bondStages = [
  { name: '계약', from: 0 },
  { name: '신뢰', from: 0.2 },
  { name: '친밀', from: 0.4 },
  { name: '각별', from: 0.6 },
  { name: '유대', from: 0.8 },
] as const;

const mostPerDay = { talk: 6, kind: 2, rude: 3, open: 2, done: 2 } as const;
const noCounts = { talk: 0, kind: 0, rude: 0, open: 0, done: 0 } as const;

export const newBond: Bond = {
  warmth: 0.1,
  affection: 0,
  respect: 0,
  stage: 0,
  day: '',
  ...noCounts,
  seen: 0,
  missed: 0,
};

const share = (value: number) => clamp(value, 0, 1);
const thresholdOf = (stage: number) => bondStages[stage]?.from ?? 0;

/** The warmth towards which a bond goes by itself. */
const restingWarmth = (affection: number) => 0.1 + 0.55 * affection;

export function normalizeBond(saved: unknown): Bond {
  if (!isRecord(saved)) return newBond;
  const { warmth, affection, trust, respect, day, missed, ...rest } = fieldsOf(saved);
  const count = (value: unknown) => Math.max(0, Math.floor(numberOr(value, 0)));
  const stage = Math.min(bondStages.length - 1, count(rest.stage));
  // Older records only knew the stage, or called the affection trust.
  const older = thresholdOf(stage) + 0.1;
  return {
    warmth: typeof warmth === 'number' ? share(numberOr(warmth, newBond.warmth)) : older,
    affection: share(
      typeof warmth === 'number' ? numberOr(affection, numberOr(trust, 0)) : (older - 0.1) / 0.55,
    ),
    respect: share(numberOr(respect, 0)),
    stage,
    day: textOf(day),
    talk: count(rest.talk),
    kind: count(rest.kind),
    rude: count(rest.rude),
    open: count(rest.open),
    done: count(rest.done),
    seen: Math.max(0, numberOr(rest.seen, 0)),
    missed: share(numberOr(missed, 0)),
  };
}

/** A stage is reached at once, and only lost when the warmth falls clearly below it. */
function nextStage(stage: number, warmth: number): number {
  const reached = bondStages.findLastIndex(({ from }) => from <= warmth);
  let next = Math.max(stage, reached);
  while (next > 0 && warmth < thresholdOf(next) - 0.03) next--;
  return next;
}

/** From -1 to 1: some days are better than others, each the same on every device. */
export const bondJitter = (seed: number, day: string): number =>
  (fnv1a(`|${day}`, seed) / (2 ** 32 - 1)) * 2 - 1;

/** The bond on a later day, with what the days between did to it. */
export function driftBond(bond: Bond, today: string, seed: number): Bond {
  if (bond.day === '') return { ...bond, ...noCounts, day: today };
  const days = daysBetween(bond.day, today) || 0;
  if (days <= 0) return bond;
  const wasGoodDay = bond.talk > 0 && bond.rude === 0;
  const grown = bond.affection + (wasGoodDay ? 0.05 * (1 - bond.affection) : 0);
  const affection = share(grown - 0.015 * Math.max(0, days - 4));
  let { warmth } = bond;
  for (let day = 0; day < Math.min(days, 14); day++) {
    warmth += 0.35 * (restingWarmth(affection) - warmth);
  }
  warmth = share(warmth + 0.08 * bondJitter(seed, today));
  const respect = bond.respect * 0.992 ** Math.min(days, 3_650);
  const stage = nextStage(bond.stage, warmth);
  return { ...bond, ...noCounts, warmth, affection, respect, stage, day: today };
}

/** An absence of so many ms is one that a servant notices. */
export const longingAfter = 2 * hour;

/** From 0 to 1, how much a fond servant longs for the user after so many ms. */
export const longingFor = (affection: number, absence: number): number =>
  absence > 0 ? share(affection * (1 - 0.5 ** (absence / (8 * hour)))) : 0;

export function bondAfterMessage(
  before: Bond,
  today: string,
  message: string,
  seed: number,
  now: number,
): Bond {
  const bond = driftBond(before, today, seed);
  const absence = bond.seen === 0 ? 0 : now - bond.seen;
  const missed = absence >= longingAfter ? longingFor(bond.affection, absence) : bond.missed;
  const felt = feelMessage(bond, message);
  const warmth = share(felt.warmth);
  return {
    ...felt,
    warmth,
    affection: share(felt.affection),
    respect: share(felt.respect),
    stage: nextStage(bond.stage, warmth),
    seen: now,
    missed,
  };
}

function feelMessage(bond: Bond, message: string): Bond {
  const counts = (name: keyof typeof mostPerDay) => bond[name] < mostPerDay[name];
  if (isRudeMessage(message)) {
    if (!counts('rude')) return bond;
    const { warmth, affection, rude } = bond;
    return { ...bond, warmth: warmth - 0.35, affection: affection * 0.4, rude: rude + 1 };
  }
  let { warmth, affection, respect, talk, kind, open, done } = bond;
  if (counts('talk')) {
    warmth += 0.01;
    talk++;
  }
  if (counts('kind') && isKindMessage(message)) {
    warmth += 0.025;
    affection += 0.01 * (1 - affection);
    kind++;
  }
  if (counts('open') && isOpeningUp(message)) {
    affection += 0.015 * (1 - affection);
    open++;
  }
  if (counts('done') && isAchievement(message)) {
    respect += 0.06 * (1 - respect);
    done++;
  }
  return { ...bond, warmth, affection, respect, talk, kind, open, done };
}

/** How much the servant still misses the user: it passes soon after they are back. */
export const missedNow = ({ missed, seen }: Bond, now: number): number =>
  missed * shareLeft(seen, now, 30 * minute);

/** From 0 to 1, how far the warmth lags behind the affection. */
export const warmthGap = ({ warmth, affection }: Bond): number =>
  share((restingWarmth(affection) - warmth) / 0.3);

/**
 * How a servant feels when the user is back; null when it hardly missed them. `extraversion` goes from -1 to 1,
 * `neuroticism` from 0 to 1.
 */
export function longingFeeling(
  missed: number,
  extraversion: number,
  neuroticism: number,
): { readonly to: FeelingVector; readonly weight: number } | null {
  if (missed < 0.1) return null;
  return {
    to: [
      0.6 - 0.9 * neuroticism,
      0.15 + 0.35 * extraversion - 0.3 * neuroticism,
      0.1 - 0.4 * neuroticism,
    ],
    weight: Math.min(0.8, 0.9 * missed),
  };
}
