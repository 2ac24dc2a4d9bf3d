import { minute } from '~/base/durations';
import { parseDayKey } from '~/grammar/days';
import type { PlacedQuest } from '~/grammar/projects';

import { paces, type PaceLevel } from '../chatter/chatter-pace';
import { seasonLabel, weekdayClock } from '../words/clock-words';
import { relativeDayLabel } from '../words/day-phrases';
import { drawOne, drawWeighted } from '../words/draws';

/** What a servant fills a silence with, when no thought of its own presses. */
type IdleBeat = 'musing' | 'memory' | 'thread' | 'doing' | 'callback' | 'time' | 'flow';

/** Those that are drawn by chance, by their weights. */
const freeBeats = ['musing', 'memory', 'doing', 'callback', 'time'] as const;
type FreeBeat = (typeof freeBeats)[number];

const weigh = (musing: number, memory: number, doing: number, callback: number, time: number) => ({
  musing,
  memory,
  doing,
  callback,
  time,
});

const beatWeights: Readonly<Record<PaceLevel, Readonly<Record<FreeBeat, number>>>> = {
  quiet: weigh(0.2, 0.15, 0.35, 0.2, 0.1),
  normal: weigh(0.3, 0.15, 0.25, 0.15, 0.15),
  lively: weigh(0.4, 0.15, 0.25, 0.1, 0.1),
  onair: weigh(0.4, 0.15, 0.25, 0.12, 0.08),
};

/** The least time until the same is said again. */
const beatGaps: Readonly<Record<FreeBeat, number>> = {
  musing: 0,
  doing: 4 * minute,
  callback: 10 * minute,
  memory: 15 * minute,
  time: 30 * minute,
};

/** A line that a servant said by itself. */
export interface SaidBeat {
  readonly beat: IdleBeat | 'event';
  /** What it was about. */
  readonly topic: string;
  readonly at: number;
}

interface BeatMoment {
  readonly level: PaceLevel;
  readonly now: number;
  /** Oldest first. */
  readonly said: readonly SaidBeat[];
  /** What the user is doing is known. */
  readonly canDoing: boolean;
  readonly hasHistory: boolean;
  readonly hasMemories: boolean;
  /** The user's last line; 0 for none. */
  readonly lastTalk: number;
  /** From 0 to 1. */
  readonly random: number;
}

/** What the servant says something about now. */
export function pickIdleBeat(moment: BeatMoment): IdleBeat {
  const { level, now, said, hasHistory, lastTalk, random } = moment;
  const last = said.at(-1);

  const isFlowing = hasHistory && lastTalk > 0 && now - lastTalk < 5 * minute;
  if (isFlowing && (!last || last.at <= lastTalk)) return 'flow';

  if (last && random < 0.5 && mayGoOn(said, last, level, now)) return 'thread';

  const hasRested = (beat: FreeBeat) =>
    said.every((one) => {
      const isSame = one.beat === beat || (beat === 'callback' && one.beat === 'flow');
      return !isSame || now - one.at >= beatGaps[beat];
    });
  const isPossible: Readonly<Record<FreeBeat, boolean>> = {
    musing: true,
    memory: moment.hasMemories,
    doing: moment.canDoing,
    callback: hasHistory,
    time: true,
  };
  const beats = freeBeats.filter((beat) => isPossible[beat] && hasRested(beat));
  // The half of the number that spoke for or against a thread is used up.
  const left = random < 0.5 ? random * 2 : (random - 0.5) * 2;
  return drawWeighted(beats, (beat) => beatWeights[level][beat], left) ?? 'musing';
}

/** Whether the last thing bears another line. */
function mayGoOn(
  said: readonly SaidBeat[],
  last: SaidBeat,
  level: PaceLevel,
  now: number,
): boolean {
  const { threadLines, threadGap } = paces[level];
  if (last.beat === 'time' || now - last.at >= threadGap) return false;
  const run = said.slice(said.findLastIndex(({ topic }) => topic !== last.topic) + 1);
  const began = run[0]?.beat;
  const isLong = began === 'musing' || began === 'thread';
  return run.length < (isLong ? threadLines : Math.min(threadLines, 2));
}

/** Draws an item that was not used lately; when all were, the one that was used longest ago. */
export function pickFresh<Item extends { readonly id: string }>(
  items: readonly Item[],
  used: readonly string[],
  random: number,
): Item | null {
  const count = Math.floor(items.length / 2);
  const recent = new Set(count > 0 ? used.slice(-count) : []);
  const fresh = items.filter(({ id }) => !recent.has(id));
  if (fresh.length > 0) return drawOne(fresh, random);
  return items.toSorted((a, b) => used.lastIndexOf(a.id) - used.lastIndexOf(b.id))[0] ?? null;
}

const musingSeeds = [
  '요즘 문득 궁금해진 것 하나 — 세상 · 말 · 사람 · 사물에 대한 작은 의문',
  '네가 좋아하거나 별로인 것에 대한 생각 — 있었던 일이 아니라 취향 · 생각 · 주장으로',
  '지금 계절 · 날씨 · 시간에서 떠오른 생각',
  '사소한 것에 대한 엉뚱한 가정("만약 …라면")',
  '사용자와 이렇게 같이 지내는 것에 대해 문득 든 마음',
  '방금 스친 작은 깨달음 · 다짐 · 혼잣말',
  '사용자에게 문득 묻고 싶어진 가벼운 질문 하나',
] as const;

/** What a passing thought may spring from. */
export const musingSeed = (random: number): string =>
  drawOne(musingSeeds, random) ?? musingSeeds[0];

/** The same, but for the last three that were used. */
export function freshMusingSeed(recent: readonly string[], random: number): string {
  const used = recent.slice(-3);
  const fresh = musingSeeds.filter((seed) => !used.includes(seed));
  return drawOne(fresh, random) ?? musingSeed(random);
}

/** How much of the talk a servant sees for a beat. `recent`: the user spoke in the last ten minutes. */
export function beatHistory(
  beat: IdleBeat,
  recent: boolean,
): { readonly history: number | false; readonly tie: boolean } {
  if (beat === 'callback') return { history: 24, tie: true };
  if (beat === 'flow') return { history: 8, tie: true };
  return { history: beat !== 'doing' && recent && 6, tie: false };
}

interface BeatMaterial {
  readonly musing?: string;
  readonly memory?: string;
  /** What the servant said last. */
  readonly thread?: string;
}

/** What a beat tells the servant. */
export function idleBeatPrompt(
  beat: IdleBeat,
  date: Date,
  { musing = musingSeeds[0], memory = '', thread = '' }: BeatMaterial = {},
): string {
  const bodies: Readonly<Record<IdleBeat, readonly string[]>> = {
    musing: [
      `지금은 ${seasonLabel(date)}, ${weekdayClock(date)}이다. 문득 떠오른 생각을 하나 말한다 — ${musing}.`,
      '있었던 일 · 겪은 일 · 사연은 지어내지 않는다. 생각이나 물음이나 마음만 너답게 말한다.',
    ],
    memory: [
      `예전에 사용자에게 들은 것이 문득 떠올랐다: "${memory}"`,
      '그대로 읊거나 기억한다고 뽐내지 않는다. 거기서 번진 생각을 한 걸음 더 나아가 말한다 — 가지를 친 물음, 이어진 생각, 응원, 작은 제안 가운데 하나로.',
      '캐묻거나 지켜본 것처럼 들리지 않게 가볍게 말한다. 여기 없는 사실은 지어내지 않는다.',
    ],
    thread: [
      `방금까지 "${thread}" 이야기를 하던 중이다.`,
      '그 이야기를 한 걸음 더 이어 간다 — 새로운 한 조각, 뒤집어 본 생각, 네 생각, 사용자에게 가볍게 묻는 말 가운데 하나로. 한 말을 되풀이하지 않는다.',
    ],
    doing: [
      '[사용자가 하고 있는 일] 을 두고 한마디 한다.',
      '놀리더라도 다정하게, 하던 일을 방해하지 않게 짧게 말한다.',
    ],
    callback: [
      '[지난 대화] 에서 사용자가 했던 말 하나를 골라 가볍게 다시 꺼낸다.',
      '맨 마지막 말만 보지 말고, 아직 다시 꺼내지 않은 것을 고른다.',
    ],
    time: [
      `지금은 ${weekdayClock(date)}이다.`,
      '이 시간과 요일에 어울리는 말을 하나 한다 — 출출함, 졸음, 주말, 출퇴근 같은 것.',
    ],
    flow: [
      '방금 [지난 대화] 에서 사용자와 이야기를 나눴다.',
      '그 흐름을 이어 한마디 한다 — 사용자의 마지막 말에 덧붙는 생각, 뒤늦은 반응, 가벼운 물음 가운데 하나로. 새 화제를 꺼내거나 한 말을 되풀이하지 않는다.',
    ],
  };
  return ['너는 사용자 곁에서 혼잣말을 한다.', ...bodies[beat]].join('\n');
}

/** A quest as servants are told of it. */
export type ToldQuest = Pick<PlacedQuest, 'title' | 'status' | 'date' | 'end' | 'assignee'>;

/** What the user has to do today, for prompts: first what they are at, then what is late. */
export function todayQuestLines(quests: readonly ToldQuest[], today: string): readonly string[] {
  const noon = parseDayKey(today).getTime() + 12 * 60 * minute;
  const ranked = quests.flatMap(({ title, status, date, end, assignee }) => {
    const name = title.trim();
    if (status === 'done' || name === '') return [];
    const given = assignee ? ` · @${assignee} 에게 맡김` : '';
    const line = (state: string) => `- ${name} (${state}${given})`;
    const last = end ?? date;
    if (status === 'doing') return [{ rank: 0, line: line('하는 중') }];
    if (last !== null && last < today) {
      return [{ rank: 1, line: line(`마감 지남 — ${relativeDayLabel(last, noon)}`) }];
    }
    return date !== null && date <= today ? [{ rank: 2, line: line('오늘') }] : [];
  });
  return ranked
    .toSorted((a, b) => a.rank - b.rank)
    .slice(0, 6)
    .map(({ line }) => line);
}
