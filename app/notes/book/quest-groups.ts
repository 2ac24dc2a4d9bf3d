import { addDays, dayInFigures, daysBetween, parseDayKey, toDayKey } from '~/grammar/days';
import type { PlacedQuest, ProjectInfo } from '~/grammar/projects';
import { isPastDue, repeatsOn } from '~/grammar/quest-dates';

import { isLiveQuest, isOpenQuest } from '../quests/quest-order';
import type { BookChoice, BookView } from './book-view';

/** What decides into which groups quests are sorted, beside the quests themselves. */
export interface BookFrame {
  /** As the user arranged them. */
  readonly projects: readonly ProjectInfo[];
  /** "YYYY-MM-DD" */
  readonly today: string;
}

export interface QuestGroup {
  readonly title: string;
  readonly tone?: 'late' | 'done';
  /** Its rows tell the project, since they come from several. */
  readonly showProject?: boolean;
  /** The archived project that the group stands for: it is shown without quests, too. */
  readonly archived?: ProjectInfo;
}

/** A quest as the book judges it: what was finished a moment ago still counts as it was. */
interface JudgedQuest {
  readonly quest: PlacedQuest;
  readonly isOpen: boolean;
  readonly isBegun: boolean;
  /** Done, and not shown as a part of something that is still open. */
  readonly isFinished: boolean;
}

/** The groups of a view in their order, and the one in which a quest stands, if any. */
export interface BookPlan {
  readonly groups: readonly QuestGroup[];
  readonly groupOf: (judged: JudgedQuest) => QuestGroup | undefined;
  /** Without a quest in this group, nothing is shown. */
  readonly leading?: QuestGroup;
}

const daysAhead = 7;

/** The name of a day beside today: "오늘", "내일", "어제", else its date. */
export function questDayLabel(day: string, today: string): string {
  const distance = daysBetween(today, day);
  if (Math.abs(distance) <= 1) return ['어제', '오늘', '내일'][distance + 1] ?? day;
  return dayInFigures(day, today);
}

export const isLate = (quest: PlacedQuest, today: string): boolean =>
  isOpenQuest(quest) && isPastDue(quest, today);

export function planBook({ view, project, type }: BookChoice, frame: BookFrame): BookPlan {
  return project === null ? planOfView[view](frame) : planOfProject(project, type, frame);
}

const planOfView: Readonly<Record<BookView, (frame: BookFrame) => BookPlan>> = {
  today({ today }) {
    const late: QuestGroup = { title: '기한 지남', tone: 'late', showProject: true };
    const due: QuestGroup = { title: '오늘', showProject: true };
    const date = parseDayKey(today);
    return {
      groups: [late, due],
      groupOf({ quest, isOpen, isBegun }) {
        if (!isOpen || !isLiveQuest(quest)) return undefined;
        if (isPastDue(quest, today)) return late;
        // A quest that repeats is due on each of its days, whatever else its date says.
        const hasDay = quest.date !== null && quest.repeat === null;
        const isDue = hasDay ? quest.date === today : isBegun || repeatsOn(quest, date);
        return isDue ? due : undefined;
      },
    };
  },
  upcoming({ today }) {
    const byDay = new Map<string | null, QuestGroup>();
    for (let ahead = 1; ahead <= daysAhead; ahead++) {
      const day = toDayKey(addDays(parseDayKey(today), ahead));
      byDay.set(day, { title: questDayLabel(day, today), showProject: true });
    }
    return {
      groups: [...byDay.values()],
      groupOf: ({ quest, isOpen }) =>
        isOpen && isLiveQuest(quest) ? byDay.get(quest.date) : undefined,
    };
  },
  all({ projects }) {
    const byProject = groupPerProject(
      projects.filter(({ archived }) => !archived),
      'Inbox',
    );
    return {
      groups: [...byProject.values()],
      groupOf: ({ quest, isOpen }) =>
        isOpen && isLiveQuest(quest) ? byProject.get(quest.project) : undefined,
    };
  },
  done() {
    const done: QuestGroup = { ...finished, showProject: true };
    return {
      groups: [done],
      groupOf: ({ quest, isFinished }) => (isFinished && isLiveQuest(quest) ? done : undefined),
    };
  },
  inbox() {
    const inbox: QuestGroup = { title: 'Inbox' };
    return {
      groups: [inbox, finished],
      leading: inbox,
      groupOf({ quest, isOpen, isFinished }) {
        if (quest.project !== null) return undefined;
        return isOpen ? inbox : isFinished ? finished : undefined;
      },
    };
  },
  archive({ projects }) {
    const byProject = groupPerProject(projects, '프로젝트 없음');
    return {
      groups: [...byProject.values()],
      groupOf: ({ quest }) => (quest.archived ? byProject.get(quest.project) : undefined),
    };
  },
};

const finished: QuestGroup = { title: '완료', tone: 'done' };

/** A group for each project, and one for what belongs to none. */
const groupPerProject = (
  projects: readonly ProjectInfo[],
  others: string,
): ReadonlyMap<string | null, QuestGroup> =>
  new Map<string | null, QuestGroup>([
    ...projects.map(
      (project) =>
        [
          project.name,
          { title: project.name, ...(project.archived && { archived: project }) },
        ] as const,
    ),
    [null, { title: others }],
  ]);

function planOfProject(name: string, type: string | null, { projects }: BookFrame): BookPlan {
  const types = projects.find((project) => project.name === name)?.types ?? [];
  const untyped: QuestGroup = { title: '타입 없음' };
  const byType = new Map<string | null, QuestGroup>(
    (type === null ? types : [type]).map((title) => [title, { title }]),
  );
  return {
    groups: [...(type === null ? [untyped] : []), ...byType.values(), finished],
    groupOf({ quest, isOpen, isFinished }) {
      if (quest.project !== name || (type !== null && quest.type !== type)) return undefined;
      if (!isOpen) return isFinished ? finished : undefined;
      // A tag may name a type that has no folder.
      return byType.get(quest.type) ?? untyped;
    },
  };
}
