import { useMemo } from 'react';

import { toDayKey } from '~/grammar/days';
import { shownTitle } from '~/grammar/line-marks';
import { scrollTitle } from '~/grammar/scroll-names';
import { LongList } from '~/ui/long-list';
import { useNow } from '~/ui/relative-time';

import { questTrashStore, type QuestTrash, type QuestTrashEntry } from '../quests/quest-trash';
import { pickedQuestStore } from './book-view';
import { questDayLabel } from './quest-groups';
import { foldForSearch } from './side-rows';

/** A day on which quests were deleted, or one of them. */
interface TrashRow {
  readonly key: string;
  readonly entry?: QuestTrashEntry;
}

const keyOf = ({ key }: TrashRow): string => key;

/** The deleted quests, the newest first. */
export function QuestTrashList({ search }: { readonly search: string }) {
  const trash = questTrashStore.use();
  const picked = pickedQuestStore.use();
  const today = toDayKey(useNow());
  const rows = useMemo(() => trashRows(trash, foldForSearch(search.trim())), [trash, search]);
  if (rows.length === 0) return <p className="vk-empty vk-side-note">삭제한 퀘스트가 없어요.</p>;
  return (
    <LongList
      items={rows}
      keyOf={keyOf}
      isTitle={({ entry }) => !entry}
      arrowKeys
      row={({ key, entry }, { tabIndex }) => {
        if (!entry) {
          return (
            <h3 className="vk-trash-day" tabIndex={tabIndex}>
              {questDayLabel(key, today)}
            </h3>
          );
        }
        return (
          <button
            type="button"
            className="vk-item"
            aria-pressed={key === picked}
            title={entry.path}
            tabIndex={tabIndex}
            onClick={() => pickedQuestStore.set(key === picked ? null : key)}
          >
            <span>{shownTitle(entry.title)}</span>
            <small>{scrollTitle(entry.path)}</small>
          </button>
        );
      }}
    />
  );
}

function trashRows(trash: QuestTrash, search: string): readonly TrashRow[] {
  const found = [...trash].filter(([, { title, path }]) =>
    foldForSearch(`${title} ${path}`).includes(search),
  );
  const rows: TrashRow[] = [];
  let day = '';
  for (const [key, entry] of found.toSorted(([, a], [, b]) => b.deletedAt - a.deletedAt)) {
    const next = toDayKey(entry.deletedAt);
    if (next !== day) rows.push({ key: next });
    day = next;
    rows.push({ key, entry });
  }
  return rows;
}
