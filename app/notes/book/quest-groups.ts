import { addDays, daysBetween, parseDayKey, toDayKey } from '~/grammar/days';
import { questParentKey, type PlacedQuest, type ProjectInfo } from '~/grammar/projects';
import { repeatsOn } from '~/grammar/quest-dates';

import {
  groupByProject,
  isLiveQuest,
  isOpenQuest,
  questRoots,
  questSort,
  type QuestChildren,
} from '../quests/quest-order';
import type { BookChoice, BookView } from './book-view';

/** What the quest book is made of. */
export interface BookContent {
  /** As the user arranged them. */
  readonly projects: readonly ProjectInfo[];
  readonly quests: readonly PlacedQuest[];
  readonly children: QuestChildren;
  /** "YYYY-MM-DD" */
  readonly today: string;
  /** Quests that were finished a moment ago, as they were: until that was seen, they keep their place. */
  readonly fresh: ReadonlyMap<string, PlacedQuest>;
}

export interface QuestGroup {
  readonly title: string;
  /** Without those that are part of others here. */
  readonly quests: readonly PlacedQuest[];
  /** How many of them, from the top, are being worked on. */
  readonly begun?: number;
  readonly tone?: 'late' | 'done';
  /** Its rows tell the project, since they come from several. */
  readonly showProject?: boolean;
  /** The archived project that the group stands for. */
  readonly archived?: ProjectInfo;
}

const daysAhead = 7;

/** The name of a day beside today: "오늘", "내일", "어제", else its date. */
export function questDayLabel(day: string, today: string): string {
  const distance = daysBetween(today, day);
  if (Math.abs(distance) <= 1) return ['어제', '오늘', '내일'][distance + 1] ?? day;
  return day.slice(0, 4) === today.slice(0, 4) ? day.slice(5) : day;
}

/** A quest that repeats is due on each of its days and never late. */
const dueDay = ({ repeat, date }: PlacedQuest): string | null => (repeat === null ? date : null);

export const isLate = (quest: PlacedQuest, today: string): boolean =>
  isOpenQuest(quest) && (dueDay(quest) ?? today) < today;

/** The groups of the quest book, without those that would be empty. */
export function questGroups(choice: BookChoice, book: BookContent): readonly QuestGroup[] {
  const { view, project, type } = choice;
  const groups = project === null ? views[view](book) : projectGroups(project, type, book);
  return groups.filter(({ quests, archived }) => quests.length > 0 || archived);
}

const views: Readonly<Record<BookView, (book: BookContent) => readonly QuestGroup[]>> = {
  today(book) {
    const { today } = book;
    const date = parseDayKey(today);
    const isToday = (quest: PlacedQuest) => {
      const day = dueDay(quest);
      return day === null ? quest.status === 'doing' || repeatsOn(quest, date) : day === today;
    };
    const open = openQuests(book).filter(isLiveQuest);
    const late = open.filter((quest) => (dueDay(quest) ?? today) < today);
    return [
      { title: '기한 지남', tone: 'late', showProject: true, ...sorted(late, book) },
      { title: '오늘', showProject: true, ...sorted(open.filter(isToday), book) },
    ];
  },
  upcoming(book) {
    const { today } = book;
    const open = openQuests(book).filter(isLiveQuest);
    return Array.from({ length: daysAhead }, (_, index) => {
      const day = toDayKey(addDays(parseDayKey(today), index + 1));
      const quests = open.filter(({ date }) => date === day);
      return {
        title: questDayLabel(day, today),
        showProject: true,
        ...sorted(quests, book),
      };
    });
  },
  all(book) {
    const byProject = groupByProject(openQuests(book).filter(isLiveQuest));
    const live = book.projects.filter(({ archived }) => !archived);
    return [
      ...live.map(({ name }) => ({ title: name, ...sorted(byProject.get(name), book) })),
      { title: 'Inbox', ...sorted(byProject.get(null), book) },
    ];
  },
  done(book) {
    return [{ ...finishedGroup(book.quests.filter(isLiveQuest), book), showProject: true }];
  },
  inbox(book) {
    const quests = book.quests.filter(({ project }) => project === null);
    const open = openQuests({ ...book, quests });
    if (open.length === 0) return [];
    return [{ title: 'Inbox', ...sorted(open, book) }, finishedGroup(quests, book)];
  },
  archive(book) {
    const byProject = groupByProject(book.quests.filter((quest) => quest.archived));
    const away = book.projects.filter(({ name, archived }) => archived || byProject.has(name));
    return [
      ...away.map((project) => ({
        title: project.name,
        ...sorted(byProject.get(project.name), book),
        ...(project.archived && { archived: project }),
      })),
      { title: '프로젝트 없음', ...sorted(byProject.get(null), book) },
    ];
  },
};

function projectGroups(
  name: string,
  type: string | null,
  book: BookContent,
): readonly QuestGroup[] {
  const quests = book.quests.filter(
    (quest) => quest.project === name && (type === null || quest.type === type),
  );
  const open = openQuests({ ...book, quests });
  const done = finishedGroup(quests, book);
  if (type !== null) return [{ title: type, ...sorted(open, book) }, done];
  const types = book.projects.find((project) => project.name === name)?.types ?? [];
  // A tag may name a type that has no folder.
  const others = open.filter((quest) => quest.type === null || !types.includes(quest.type));
  return [
    { title: '타입 없음', ...sorted(others, book) },
    ...types.map((title) => ({
      title,
      ...sorted(
        open.filter((quest) => quest.type === title),
        book,
      ),
    })),
    done,
  ];
}

const openQuests = ({ quests, fresh }: BookContent): readonly PlacedQuest[] =>
  quests.filter((quest) => isOpenQuest(quest) || fresh.has(quest.key));

function sorted(
  quests: readonly PlacedQuest[] = [],
  { children, fresh }: BookContent,
): Pick<QuestGroup, 'quests' | 'begun'> {
  const asWas = (quest: PlacedQuest) => fresh.get(quest.key) ?? quest;
  const order: typeof questSort =
    fresh.size === 0 ? questSort : (a, b) => questSort(asWas(a), asWas(b));
  const inOrder = questRoots(quests, children).toSorted(order);
  const rest = inOrder.findIndex((quest) => asWas(quest).status !== 'doing');
  return { quests: inOrder, begun: rest < 0 ? inOrder.length : rest };
}

/** What is done, apart from the finished parts of quests that are still open. */
function finishedGroup(quests: readonly PlacedQuest[], book: BookContent): QuestGroup {
  const open = new Set(openQuests(book).map(({ key }) => key));
  const finished = quests.filter(
    (quest) => !open.has(quest.key) && !open.has(questParentKey(quest) ?? ''),
  );
  return { title: '완료', tone: 'done', quests: questRoots(finished, book.children) };
}
