import { day } from '~/base/durations';
import { fieldsOf, isRecord, numberOr, textOf } from '~/base/fields';
import { clamp } from '~/base/numbers';

import { servantValues } from '../people/servant-values';
import { modelNumber, readModelJson } from '../words/model-json';
import { shareLeft } from './amounts';
import { shiftPleasure } from './feeling';

/** How a servant sees its recent days, from 0 to 10; 5 is as usual. */
interface Outlook {
  readonly meaning: number;
  readonly strain: number;
  /** The last change; 0 for none yet. */
  readonly at: number;
}

/** What an exchange did to the servant, each from -2 to 2. */
interface FeelingImpact {
  /** To its pleasure. */
  readonly s: number;
  readonly meaning: number;
  readonly strain: number;
}

const usual = 5;
const halfLife = 2 * day;

export function readOutlook(saved: unknown): Outlook {
  const { meaning, strain, at } = fieldsOf(saved);
  const level = (value: unknown) => clamp(numberOr(value, usual), 0, 10);
  return { meaning: level(meaning), strain: level(strain), at: numberOr(at, 0) };
}

export function decayOutlook({ meaning, strain, at }: Outlook, now: number): Outlook {
  const left = shareLeft(at, now, halfLife);
  const faded = (level: number) => usual + (level - usual) * left;
  return { meaning: faded(meaning), strain: faded(strain), at: now };
}

function readImpact(value: unknown): FeelingImpact | null {
  if (!isRecord(value)) return null;
  const change = (name: string) => clamp(modelNumber(value[name]) ?? 0, -2, 2);
  return { s: change('기분'), meaning: change('보람'), strain: change('지침') };
}

export function outlookAfterImpact(outlook: Outlook, impact: FeelingImpact, now: number): Outlook {
  const { meaning, strain } = decayOutlook(outlook, now);
  const moved = (level: number, change: number) => clamp(level + clamp(change, -2, 2), 0, 10);
  return {
    meaning: moved(meaning, impact.meaning),
    strain: moved(strain, impact.strain),
    at: now,
  };
}

/** The outlook as a prompt tells it; "" when nothing stands out. */
export function outlookText(outlook: Outlook, now: number): string {
  const { meaning, strain } = decayOutlook(outlook, now);
  const isHigh = (level: number) => level - usual >= 1.5;
  const isLow = (level: number) => usual - level >= 1.5;
  const degree = (level: number) => (Math.abs(level - usual) >= 3 ? '많이' : '조금');
  const lines: string[] = [];
  if (isLow(meaning)) {
    lines.push(
      `요즘 ${degree(meaning)} 허무하다 — 무슨 의미가 있나 싶어 일에 시큰둥하고 의욕이 없다.`,
    );
  } else if (isHigh(meaning)) {
    lines.push(
      `요즘 ${degree(meaning)} 보람을 느낀다 — 쓸모 있다는 마음에 의욕이 있고 뿌듯해한다.`,
    );
  }
  if (isHigh(strain)) {
    lines.push(
      `요즘 ${degree(strain)} 지쳐 있다 — 버거워서 쉽게 짜증이 나거나 움츠러든다. 그래도 사용자를 공격하지는 않는다.`,
    );
  } else if (isLow(strain)) {
    lines.push(`요즘 ${degree(strain)} 여유롭다 — 버거운 게 없어 너그럽다.`);
  }
  if (lines.length === 0) return '';
  const levels = `보람 ${meaning.toFixed(1)} · 지침 ${strain.toFixed(1)}`;
  return [`[요즘 마음 — ${levels} (0~10, 보통 5)]`, ...lines].join('\n');
}

const outlooks = servantValues('vesk-servant-mind-v1', readOutlook, readOutlook(null));

/** As it was at its last change; `decayOutlook` brings it to now. */
export const getOutlook = outlooks.get;
export const useOutlook = outlooks.use;

/** Lets an exchange change how the servant feels, and a little how it sees its days. */
export function applyImpact(servantId: string, impact: FeelingImpact): void {
  if (impact.s !== 0) shiftPleasure(servantId, clamp(impact.s, -2, 2) / 5);
  const now = Date.now();
  outlooks.change(servantId, (outlook) => outlookAfterImpact(outlook, impact, now));
}

/** What a servant thought to itself after an answer. */
interface InnerThought {
  readonly text: string;
  readonly weight: number;
  readonly impact: FeelingImpact | null;
  /** What it means to come back to, as the model wrote it. */
  readonly later: unknown;
}

/** Null for a reply that holds no thought. */
export function readInnerThought(reply: string): InnerThought | null {
  const json = readModelJson(reply);
  const text = textOf(json?.['생각']).trim();
  if (!json || text === '') return null;
  return {
    text: text.slice(0, 160),
    weight: modelNumber(json['무게']) ?? 2,
    impact: readImpact(json['영향']),
    later: json['나중에'] ?? null,
  };
}
