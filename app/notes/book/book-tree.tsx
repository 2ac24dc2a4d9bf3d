import { useMemo, useRef, type PointerEvent } from 'react';

import type { PlacedQuest, ProjectInfo } from '~/grammar/projects';
import { LongList, type LongListHandle } from '~/ui/long-list';

import { useProjectOrder, useProjectThreads } from '../project-threads';
import { useQuestsBeside } from '../quests/placed-lines';
import { useQuestActions } from '../quests/quest-actions';
import { questChildrenMap } from '../quests/quest-order';
import { trashQuest } from '../quests/quest-trash';
import { dragProject, dragQuest } from './book-drag';
import { chooseInBook, questBookView, toggleFold, type BookChoice } from './book-view';
import { useKeptFocus } from './kept-focus';
import { QuestFrame } from './quest-frame';
import { sideRows, typeKey, type SideRow } from './side-rows';

interface QuestTreeProps {
  readonly search: string;
  /** Shows what was put away. */
  readonly archive: boolean;
  readonly choice: BookChoice;
  /** Carries out what a row was asked for, and tells the user when it fails. */
  readonly run: (action: () => Promise<void>) => void;
}

const keyOf = ({ key }: SideRow): string => key;

/** The quests of the side panel, under their projects and types. */
export function QuestTree(props: QuestTreeProps) {
  const { search, archive } = props;
  const { projects, quests, ready } = useQuestsBeside();
  const ordered = useProjectOrder(projects);
  const threads = useProjectThreads(ordered);
  const folded = questBookView.use((view) => view.folded);
  const rows = useMemo(() => {
    const children = questChildrenMap(quests);
    return sideRows({ projects: ordered, quests, children, threads, folded, search }, archive);
  }, [ordered, quests, threads, folded, search, archive]);

  const list = useRef<LongListHandle>(null);
  const onFocus = useKeptFocus(list, rows);

  const hint = search === '' ? archiveHint : searchHint;
  return (
    <>
      <div onFocus={onFocus}>
        <LongList
          ref={list}
          items={rows}
          keyOf={keyOf}
          arrowKeys
          row={(row, { index, tabIndex }) => {
            const isLast = (rows[index + 1]?.at ?? 0) === 0;
            const end = `${row.at === 0 ? ' is-first' : ''}${isLast ? ' is-last' : ''}`;
            return (
              <div className={`vk-bound${end}`} data-thread={row.thread} style={{ '--at': row.at }}>
                <TreeRow {...props} {...{ row, quests, projects, tabIndex }} />
              </div>
            );
          }}
        />
      </div>
      {ready && rows.length === 0 && <p className="vk-empty vk-side-note">{hint}</p>}
    </>
  );
}

const archiveHint =
  '보관한 것이 없어요. 끝낸 퀘스트는 오른쪽 끝 단추로, 프로젝트는 프로젝트 화면의 ⋯\u00a0에서 보관해요.';
const searchHint = '찾는 퀘스트가 없어요.';

interface TreeRowProps extends QuestTreeProps {
  readonly row: SideRow;
  readonly quests: readonly PlacedQuest[];
  readonly projects: readonly ProjectInfo[];
  readonly tabIndex: 0 | -1;
}

function TreeRow(props: TreeRowProps) {
  const { choice, archive, tabIndex, quests, projects, run } = props;
  const { shows } = props.row;
  if (shows.kind === 'quest') {
    const { quest, depth } = shows;
    return (
      <QuestRow
        quest={quest}
        depth={depth}
        tabIndex={tabIndex}
        onDrag={(event) => {
          // A long press on the box means something else.
          const isOnBox = event.target instanceof Element && event.target.closest('.vk-check');
          if (!isOnBox) dragQuest(event, quest, { quests, projects, run });
        }}
        onRemove={() => run(() => trashQuest(quest))}
      />
    );
  }
  const { name, project } = shows;
  if (shows.kind === 'type') {
    return (
      <button
        type="button"
        className="vk-row vk-side-type"
        aria-label={`${name} 타입`}
        aria-expanded={shows.isOpen}
        data-tag={`${project}/${name}`}
        tabIndex={tabIndex}
        onClick={() => toggleFold(typeKey(project ?? '', name))}
      >
        {shows.isOpen ? name : `${name} ›`}
      </button>
    );
  }
  const view = archive ? 'archive' : project === null ? 'inbox' : 'all';
  const isCurrent = choice.project === project && (project !== null || choice.view === view);
  return (
    <button
      type="button"
      className="vk-row vk-side-project"
      aria-current={isCurrent ? 'page' : undefined}
      data-tag={project ?? ''}
      data-project={project ?? undefined}
      tabIndex={tabIndex}
      onClick={() => chooseInBook(view, project)}
      onPointerDown={(event) => project !== null && dragProject(event, project, run)}
    >
      <span>{name}</span>
    </button>
  );
}

interface QuestRowProps {
  readonly quest: PlacedQuest;
  readonly depth: number;
  readonly tabIndex: 0 | -1;
  readonly onDrag: (event: PointerEvent) => void;
  readonly onRemove: () => void;
}

/** A quest of the side panel. What is part of it follows in rows of its own. */
function QuestRow({ quest, depth, tabIndex, onDrag, onRemove }: QuestRowProps) {
  const actions = useQuestActions(quest);
  return (
    <>
      <QuestFrame
        quest={quest}
        actions={actions}
        className="vk-row vk-side-quest"
        depth={depth}
        tabIndex={tabIndex}
        onRemove={onRemove}
        onPointerDown={onDrag}
      />
      {actions.error && (
        <p className="vk-error vk-side-error" role="alert">
          {actions.error}
        </p>
      )}
    </>
  );
}
