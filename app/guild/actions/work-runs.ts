import { addDays, clockOf, daysBetween, parseDayKey, toDayKey } from '~/grammar/days';
import type { QuestStatus } from '~/grammar/list-lines';
import { projectFolder } from '~/grammar/places';
import { listProjects } from '~/grammar/projects';
import { pathsBelow } from '~/grammar/vault-paths';
import { lineWords } from '~/notes/quests/line-edits';
import { vaultQuests } from '~/notes/quests/placed-lines';
import {
  addQuest,
  addSchedule,
  rescheduleQuest,
  setQuestStatus,
} from '~/notes/quests/quest-writers';
import { noteIndexState } from '~/vault/note-index/note-index';
import { vaultState } from '~/vault/session';

import {
  namesOtherDay,
  readWhen,
  scanTimePhrases,
  stripWhenWords,
  type WhenReading,
} from '../words/when-phrases';
import { dayLabel, lookUpSchedule, timeRange } from './schedule-look';
import { findQuests, findSchedules } from './titled-lines';
import type { WorkOrder } from './work-orders';

/** What came of an order: what was done or found, or why nothing was, for the servant to tell. */
type WorkResult =
  | { readonly did: string }
  | { readonly found: string }
  | { readonly why: string }
  /** The lines that may be meant. None also stands for work that can't be done from the talk. */
  | { readonly candidates: readonly string[] };

/**
 * Carries out an order in the vault that is open now. Fails as the writers of quests do. Everything is read
 * and chosen before the first wait, so that nothing ends in another vault.
 */
export async function runWork(
  { kind, target }: WorkOrder,
  message: string,
  now: number = Date.now(),
): Promise<WorkResult> {
  if (kind === 'other') return { candidates: [] };
  if (kind === 'plan') return addPlan(target, message, now);
  if (kind === 'add') return addPlainQuest(target, message);
  if (!noteIndexState.get().ready) {
    return { why: '볼트를 아직 다 읽지 못했다 — 잠시 뒤에 다시 말해 달라고 한다.' };
  }
  if (kind === 'move') return movePlan(target, message, now);
  if (kind === 'look') {
    const when = readWhen(message, now);
    const why = dayProblem(message, when);
    return why === '' ? { found: lookUpSchedule(when, now) } : { why };
  }
  return markQuest(target, kind);
}

async function addPlan(target: string, message: string, now: number): Promise<WorkResult> {
  const when = readWhen(message, now);
  const { time, endTime, from } = when;
  const why = dayProblem(message, when) || durationProblem(message, when);
  if (why !== '') return { why };
  const isStillToCome = time !== null && time > clockOf(new Date(now));
  // Of "다음 주 3시" nobody knows the day.
  const day = when.date ?? (isStillToCome && from === null ? toDayKey(now) : null);
  if (day === null) {
    return {
      why:
        time === null || from !== null
          ? '언제인지 말에 없다 — 날짜를 물어본다.'
          : '그 시각은 오늘 이미 지났다 — 어느 날인지 물어본다.',
    };
  }
  const title = stripWhenWords(target) || target;
  const path = await addSchedule(day, title, time, endTime);
  return {
    did: `${dayLabel(day)}${timeRange(time, endTime)} 에 일정 "${title}" 를 넣었다(${path}).`,
  };
}

const openDay: WorkResult = { why: '어느 날 · 몇 시로 옮길지 말에 없다 — 물어본다.' };

async function movePlan(target: string, message: string, now: number): Promise<WorkResult> {
  const when = readWhen(message, now);
  if (when.date === null && when.time === null) return openDay;
  const why = dayProblem(message, when) || durationProblem(message, when);
  if (why !== '') return { why };
  const yesterday = toDayKey(addDays(new Date(now), -1));
  const found = findSchedules(vaultQuests().schedules, target, yesterday);
  const [item] = found;
  if (!item) return { why: `"${target}" 일정을 찾지 못했다 — 어떤 일정인지 물어본다.` };
  if (found.length > 1) return candidates(found);
  const { title, path, date: before, end } = item;
  const date = when.date ?? before;
  if (item.repeat !== null || before === null || date === null) {
    return {
      why: `"${title}" 는 반복 일정이라 대화에서 옮기지 않는다 — 캘린더에서 바꾸게 한다.`,
    };
  }
  // In "다음 주 3시로" the day is missing, unless the plan is in that week already.
  const { from, to } = when;
  const isElsewhere = from !== null && to !== null && (before < from || before > to);
  if (when.date === null && isElsewhere) return openDay;
  const time = when.time ?? item.time;
  const endTime = when.time === null ? item.endTime : when.endTime;
  // What goes on for some days still does.
  const until = end && toDayKey(addDays(parseDayKey(date), daysBetween(before, end)));
  await rescheduleQuest(item, { date, until, time, endTime });
  return {
    did: `일정 "${title}" 를 ${dayLabel(date)}${timeRange(time, endTime)} 로 옮겼다(${path}).`,
  };
}

async function addPlainQuest(target: string, message: string): Promise<WorkResult> {
  const projects = listProjects(pathsBelow(vaultState.get().files, projectFolder));
  const names = projects.map(({ name }) => name);
  if (!isPlainQuestTitle(message, names)) return { candidates: [] };
  const path = await addQuest(target, { tag: null, date: null }, projects);
  return { did: `퀘스트 "${target}" 를 넣었다(${path}).` };
}

const statusWords = { done: '끝냄', doing: '하는 중', todo: '할 일' } as const;

async function markQuest(target: string, status: QuestStatus): Promise<WorkResult> {
  const found = findQuests(vaultQuests().quests, target, status);
  const [quest] = found;
  if (!quest || found.length > 1) return candidates(found);
  await setQuestStatus(quest, status);
  const { title, path } = quest;
  return { did: `할 일 "${title}" 을 ${statusWords[status]}으로 표시했다(${path}).` };
}

const candidates = (items: readonly { readonly raw: string }[]): WorkResult => ({
  candidates: items.slice(0, 8).map(({ raw }) => lineWords(raw).trim()),
});

const yearAndDay = /(?<!\d)(\d{4})\s*[년./-]\s*\d{1,2}\s*[월./-]\s*\d{1,2}/;

/** Why the day that was read isn't the one that is meant, or "". */
function dayProblem(message: string, when: WhenReading): string {
  const [, year] = yearAndDay.exec(message) ?? [];
  if (year !== undefined && !when.date?.startsWith(`${year}-`)) {
    return '몇 년의 어느 날인지 알아듣지 못했다 — 몇 년 몇 월 며칠인지 물어본다.';
  }
  return namesOtherDay(message, when)
    ? '어느 날인지 알아듣지 못했다 — 몇 월 며칠인지 물어본다.'
    : '';
}

/** Why the time is none: in "3시간 뒤" and "2시간짜리" the number is a length. Otherwise "". */
function durationProblem(message: string, { time, endTime }: WhenReading): string {
  const phrases = scanTimePhrases(message);
  const isLength = ({ end }: { readonly end: number }) => message.startsWith('간', end);
  const isTaken = phrases
    .filter(isLength)
    .some(
      (length) =>
        [time, endTime].includes(length.time) &&
        !phrases.some((phrase) => phrase.time === length.time && !isLength(phrase)),
    );
  return isTaken ? '몇 시간이라는 말뿐이라 시각을 모른다 — 몇 시인지 물어본다.' : '';
}

const notPlain = new RegExp(
  [
    '높음|보통|낮음|중요|급하|프로젝트|에리어',
    '내일|모레|글피|(?:다음|이번)\\s?주|주말|평일|매일|매주|매월|[월화수목금토일]요일',
    '\\d\\s?[시분일월]|[#%@!]',
  ].join('|'),
);

/** Whether a message names nothing but the quest itself. What says more needs more than a new line. */
function isPlainQuestTitle(message: string, projects: readonly string[]): boolean {
  // Folder names may have their Hangul taken apart.
  const plain = (text: string) => text.trim().toLowerCase().normalize();
  const namesProject = projects.some(
    (name) => plain(name) !== '' && plain(message).includes(plain(name)),
  );
  return !namesProject && !notPlain.test(message);
}

/** Why an order wasn't carried out that fits several lines, or none. */
export const workRefusal = (lines: readonly string[], name: string): string =>
  lines.length > 1
    ? `그 할 일이 여럿 찾아져 어느 것인지 모른다 — ${lines.slice(0, 5).join(' / ')}. 어느 것인지 다시 물어본다.`
    : '대화에서 바로 하는 일은 할 일 하나 넣기 · 끝냄 · 하는 중 표시 · 일정 하나 넣기 · 옮기기 · 일정 찾아보기뿐이다. ' +
      `그 밖의 일은 퀘스트에서 할 일에 @${name} 을 붙이고 "맡기기"를 누르면 Claude · Codex 앱에 넘길 수 있다.`;
