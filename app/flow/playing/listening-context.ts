import { minute, second } from '~/base/durations';
import { clamp } from '~/base/numbers';
import { journalPath } from '~/grammar/places';
import { placeQuest } from '~/grammar/projects';
import { dayOccurrences, isTimed, type DaySpan } from '~/notes/calendar/occurrences';
import { indexEntry, noteIndexState } from '~/vault/note-index/note-index';

import { labStore } from '../song/device-choices';
import { barLength } from './bar-grid';
import type { Band } from './band';

interface DayPart {
  /** The hour at which it begins. */
  readonly from: number;
  readonly name: string;
  readonly energy: number;
  readonly bright: number;
}

const dayParts: readonly DayPart[] = [
  { from: 21, name: '밤', energy: 0.3, bright: 0.4 },
  { from: 17, name: '저녁', energy: 0.45, bright: 0.55 },
  { from: 10, name: '낮', energy: 0.6, bright: 0.75 },
  { from: 5, name: '아침', energy: 0.55, bright: 0.85 },
  { from: 0, name: '새벽', energy: 0.2, bright: 0.3 },
];

/** After a pause of so many ms, the time spent listening begins anew. */
const longPause = 10 * minute;
/** The day is read again each time that so many ms are over. */
const readingPause = 30 * second;

/** Counts a bar that the person listened to, and reads their day now and then. */
export function followContext(band: Band): void {
  const { listening, world } = band;
  const now = world.now();
  const bar = barLength(band);
  listening.set((state) => ({
    ...state,
    played: (now - state.lastBar > longPause ? 0 : state.played) + bar,
    lastBar: now,
  }));
  if (now - listening.get().at > readingPause) readContext(band);
}

/** Reads from the hour and the day's journal what the music is to be like, while the person wants that. */
export function readContext(band: Band): void {
  if (!labStore.get().context) return;
  const { listening, world } = band;
  const now = new Date(world.now());
  const minuteNow = now.getHours() * 60 + now.getMinutes();
  const part = dayParts.find(({ from }) => now.getHours() >= from);
  let { energy = 0.5 } = part ?? {};
  const { bright = 1 } = part ?? {};
  const words = [part?.name ?? ''];

  const heard = Math.round(listening.get().played / 60);
  if (heard >= 1) words.push(`들은 지 ${heard}분`);
  if (heard > 40) energy *= Math.max(0.6, 1 - (heard - 40) / 100);

  const day = readJournalDay(now);
  const focus = day !== null && day.high > 0;
  if (day) {
    const { plans, open, high } = day;
    const next = plans.find(({ start }) => start > minuteNow && start - minuteNow <= 10);
    if (plans.some(({ start, end }) => start <= minuteNow && minuteNow < end)) {
      energy *= 0.6;
      words.push('일정 중');
    } else if (next) {
      energy = Math.min(1, energy + 0.15);
      words.push(`${next.start - minuteNow}분 뒤 일정`);
    }
    if (open > 0) words.push(`남은 퀘스트 ${open}${high > 0 ? ` (높음 ${high})` : ''}`);
    if (focus) energy = Math.min(energy, 0.5);
  } else words.push('일지 못 읽음');

  energy = clamp(energy, 0, 1);
  const asked = `기운 ${Math.round(energy * 100)}, 밝기 ${Math.round(bright * 100)}`;
  const note = `지금: ${words.join(', ')} → ${asked}${focus ? ', 집중' : ''}`;
  listening.set((state) => ({ ...state, at: world.now(), energy, bright, focus, note }));
  applyContextTone(band);
}

interface JournalDay {
  readonly plans: readonly DaySpan[];
  /** Quests that are not done, and how many of them matter most. */
  readonly open: number;
  readonly high: number;
}

/** Null as long as the vault is not read. A day may have no journal. */
function readJournalDay(date: Date): JournalDay | null {
  if (!noteIndexState.get().ready) return null;
  const path = journalPath(date);
  const { quests = [], schedules = [] } = indexEntry(path) ?? {};
  const open = quests.filter(({ status }) => status !== 'done');
  const placed = schedules.map((line) => ({ ...line, ...placeQuest(line, path, [], date) }));
  return {
    plans: dayOccurrences(placed, date).filter(isTimed),
    open: open.length,
    high: open.filter(({ priority }) => priority === '높음').length,
  };
}

/** Lets all that sounds be as bright as the hour, while the person wants that. */
export function applyContextTone({ sound, listening }: Band): void {
  const { context } = labStore.get();
  const cutoff = context ? 2200 + listening.get().bright ** 1.6 * 17_800 : 20_000;
  sound?.tone.frequency.setTargetAtTime(cutoff, sound.context.currentTime, 2);
}
