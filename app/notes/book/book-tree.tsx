import { useMemo, useRef, type KeyboardEvent, type PointerEvent } from 'react';

import type { PlacedQuest, ProjectInfo } from '~/grammar/projects';
import { isLiftKey, liftKeys, startKeyDrag } from '~/ui/key-drag';
import { startListDrag } from '~/ui/list-drag';
import { LongList, type LongListHandle } from '~/ui/long-list';

import { useProjectOrder, useProjectThreads } from '../project-threads';
import { useAimedPresses } from '../quests/aimed-presses';
import { useQuestsBeside } from '../quests/placed-lines';
import { useQuestActions } from '../quests/quest-actions';
import { ReadingVault } from '../reading-vault';
import { projectDrag, questDrag } from './book-drag';
import { chooseInBook, questBookView, toggleFold, type BookChoice } from './book-view';
import { useFollowedQuest } from './followed-quest';
import { QuestFrame } from './quest-frame';
import { sideRows, typeKey, type SidePart, type SideRow } from './side-rows';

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
  const rows = useMemo(
    () => sideRows(quests, { projects: ordered, threads, search, archive, folded }),
    [quests, ordered, threads, search, archive, folded],
  );
  const heads = useMemo(() => headPlaces(rows), [rows]);

  const handle = useRef<LongListHandle>(null);
  const onClickCapture = useAimedPresses(rows, ready);
  const follow = useFollowedQuest(handle, rows);

  const hint = search === '' ? archiveHint : searchHint;
  return (
    <>
      <div
        role="tree"
        aria-label={archive ? '보관한 퀘스트' : '퀘스트'}
        onClickCapture={onClickCapture}
      >
        <LongList
          ref={handle}
          items={rows}
          keyOf={keyOf}
          arrowKeys
          row={(row, { index, tabIndex }) => {
            const { part } = row;
            const at = index - (heads.get(part) ?? 0);
            const isLast = rows[index + 1]?.part !== part;
            const end = `${at === 0 ? ' is-first' : ''}${isLast ? ' is-last' : ''}`;
            return (
              <div className={`vk-bound${end}`} data-thread={part.thread} style={{ '--at': at }}>
                <TreeRow
                  {...props}
                  row={row}
                  quests={quests}
                  projects={projects}
                  tabIndex={tabIndex}
                  follow={follow}
                />
              </div>
            );
          }}
        />
      </div>
      {rows.length === 0 &&
        (ready ? <p className="vk-empty vk-side-note">{hint}</p> : <ReadingVault />)}
    </>
  );
}

/** Where the parts of the panel begin in its rows. */
function headPlaces(rows: readonly SideRow[]): ReadonlyMap<SidePart, number> {
  const places = new Map<SidePart, number>();
  for (const [index, { part, shows }] of rows.entries()) {
    if (shows.kind === 'part') places.set(part, index);
  }
  return places;
}

const archiveHint =
  '보관한 것이 없어요. 끝낸 퀘스트는 오른쪽 끝 단추로, 프로젝트는 프로젝트 화면의 ⋯\u00a0에서 보관해요.';
const searchHint = '찾는 퀘스트가 없어요.';

interface TreeRowProps extends QuestTreeProps {
  readonly row: SideRow;
  readonly quests: readonly PlacedQuest[];
  readonly projects: readonly ProjectInfo[];
  readonly tabIndex: 0 | -1;
  /** Hears of a quest that the keys move. */
  readonly follow: (quest: PlacedQuest) => void;
}

function TreeRow(props: TreeRowProps) {
  const { choice, archive, tabIndex, quests, projects, follow, run } = props;
  const { shows, part } = props.row;
  if (shows.kind === 'quest') {
    const { quest, depth, level } = shows;
    const drag = () => questDrag(quest, { quests, projects, run });
    return (
      <QuestRow
        quest={quest}
        depth={depth}
        level={level}
        tabIndex={tabIndex}
        onDrag={(event) => {
          // A long press on the box means something else.
          const isOnBox = event.target instanceof Element && event.target.closest('.vk-check');
          if (!isOnBox) startListDrag(event, drag);
        }}
        onLift={(row) => {
          const { onDrop, ...rest } = drag();
          startKeyDrag(row, {
            ...rest,
            onDrop(target) {
              follow(quest);
              onDrop(target);
            },
          });
        }}
        run={run}
      />
    );
  }
  const { name, project } = part;
  if (shows.kind === 'type') {
    const { type, isOpen } = shows;
    const toggle = () => toggleFold(typeKey(project ?? '', type));
    return (
      <button
        type="button"
        className="vk-row vk-side-type"
        role="treeitem"
        aria-level={2}
        aria-label={`${type} 타입`}
        aria-expanded={isOpen}
        data-tag={`${project}/${type}`}
        tabIndex={tabIndex}
        onClick={toggle}
        onKeyDown={({ key }) => key === (isOpen ? 'ArrowLeft' : 'ArrowRight') && toggle()}
      >
        {isOpen ? type : `${type} ›`}
      </button>
    );
  }
  const view = archive ? 'archive' : project === null ? 'inbox' : 'all';
  const isCurrent = choice.project === project && (project !== null || choice.view === view);
  return (
    <button
      type="button"
      className="vk-row vk-side-project"
      role="treeitem"
      aria-level={1}
      aria-current={isCurrent ? 'page' : undefined}
      data-tag={project ?? ''}
      data-project={project ?? undefined}
      tabIndex={tabIndex}
      onClick={() => chooseInBook(view, project)}
      {...(project !== null && movedProject(project, run))}
    >
      <span>{name}</span>
    </button>
  );
}

/** What lets a project be moved by pointer and keys. */
const movedProject = (name: string, run: QuestTreeProps['run']) => ({
  ...liftKeys,
  onPointerDown: (event: PointerEvent) => startListDrag(event, () => projectDrag(name, run)),
  onKeyDown: (event: KeyboardEvent<HTMLElement>) =>
    isLiftKey(event) && startKeyDrag(event.currentTarget, projectDrag(name, run)),
});

interface QuestRowProps {
  readonly quest: PlacedQuest;
  readonly depth: number;
  readonly level: number;
  readonly tabIndex: 0 | -1;
  readonly onDrag: (event: PointerEvent) => void;
  readonly onLift: (row: HTMLElement) => void;
  readonly run: QuestTreeProps['run'];
}

/** A quest of the side panel. What is part of it follows in rows of its own. */
function QuestRow({ onDrag, run, ...props }: QuestRowProps) {
  const actions = useQuestActions(props.quest);
  return (
    <>
      <QuestFrame
        {...props}
        actions={actions}
        className="vk-row vk-side-quest"
        onPointerDown={onDrag}
        onRemove={() => run(actions.remove)}
      />
      {actions.error && (
        <p className="vk-error vk-side-error" role="alert">
          {actions.error}
        </p>
      )}
    </>
  );
}
