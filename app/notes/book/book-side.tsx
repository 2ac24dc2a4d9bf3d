import { useMemo, useState, type KeyboardEvent } from 'react';

import { errorText } from '~/base/error-text';
import { isArchivedPath } from '~/grammar/places';
import { checkScrollName } from '~/grammar/scroll-names';
import { isComposing } from '~/ui/composition';
import { Icon } from '~/ui/icon';
import { LineField } from '~/ui/line-field';
import { SideButton, SidePanel, type SideAction } from '~/ui/side-panel';

import { useQuests } from '../quests/placed-lines';
import { createProject } from '../quests/project-writers';
import { archivableQuests, archiveDoneQuests, unarchiveQuest } from '../quests/quest-archive';
import {
  purgeTrashedQuest,
  questTrashStore,
  restoreQuest,
  trashQuest,
} from '../quests/quest-trash';
import { QuestTree } from './book-tree';
import { chooseInBook, pickedQuestStore, questBookViews, useBookChoice } from './book-view';
import { QuestTrashList } from './trash-list';

import '../planning.css';
import './book-side.css';

interface Message {
  readonly text: string;
  readonly failed: boolean;
}

/** The quests by project, what was put away and what was deleted. */
export function QuestBookSidebar() {
  const { projects, quests } = useQuests();
  const choice = useBookChoice(projects);
  const isArchivedProject = projects.find(({ name }) => name === choice.project)?.archived === true;
  const archive = isArchivedProject || choice.view === 'archive';
  const trash = questTrashStore.use();
  const picked = pickedQuestStore.use();
  const [inTrash, setInTrash] = useState(false);
  const [search, setSearch] = useState<string | null>(null);
  const [naming, setNaming] = useState(false);
  const [message, setMessage] = useState<Message | null>(null);
  const mode = inTrash ? 'trash' : archive ? 'archive' : 'tree';

  /** Carries out an action. What it answers, or why it failed, is told at the lower end. */
  const run = async (action: () => Promise<string | void>) => {
    setMessage(null);
    try {
      const text = await action();
      if (text) setMessage({ text, failed: false });
    } catch (error) {
      setMessage({ text: errorText(error), failed: true });
    }
  };
  const runPicked = (action: () => Promise<void>) => {
    pickedQuestStore.set(null);
    void run(action);
  };
  const showTrash = (shown: boolean) => {
    setInTrash(shown);
    setSearch(null);
    pickedQuestStore.set(null);
  };

  const quest = quests.find(({ key }) => key === picked);
  const deleted = inTrash && picked !== null ? trash.get(picked) : undefined;
  const done = useMemo(() => archivableQuests(quests), [quests]);
  const putAway = (): SideAction => {
    if (inTrash) {
      if (!deleted || picked === null) return { label: '되살릴 줄을 고르세요', disabled: true };
      const restore = () => runPicked(() => restoreQuest(picked));
      return { label: `${quoted(deleted)} 되살리기`, run: restore };
    }
    if (archive) {
      if (!quest || !isArchivedPath(quest.path)) {
        return { label: '보관 해제할 줄을 고르세요', disabled: true };
      }
      const unarchive = () => runPicked(() => unarchiveQuest(quest));
      return { label: `${quoted(quest)} 보관 해제`, run: unarchive };
    }
    if (done.length === 0) return { label: '보관함에 넣을 완료 항목이 없어요', disabled: true };
    const archiveDone = async () => {
      const count = await archiveDoneQuests(quests);
      return count > 0 ? `${count}개를 Archive/ 로 옮겼어요` : '';
    };
    return { label: `완료한 ${done.length}개 보관함에 넣기`, run: () => void run(archiveDone) };
  };
  const remove = (): SideAction => {
    if (inTrash) {
      if (!deleted || picked === null) {
        return { label: '삭제함 닫기', pressed: true, run: () => showTrash(false) };
      }
      const purge = () => runPicked(() => purgeTrashedQuest(picked));
      return { label: `${quoted(deleted)} 영구 삭제`, run: purge };
    }
    if (!quest) return { label: '삭제함 열기', run: () => showTrash(true) };
    return { label: `${quoted(quest)} 삭제`, run: () => runPicked(() => trashQuest(quest)) };
  };

  const views = { trash: '삭제함', archive: '보관함', tree: '' };
  return (
    <SidePanel
      title={['퀘스트', views[mode]].filter(Boolean).join(' · ')}
      tools={
        <>
          <SideButton
            icon="search"
            label="찾기"
            pressed={search !== null}
            run={() => setSearch(search === null ? '' : null)}
          />
          <SideButton
            icon="archive"
            label={archive ? '보관함 닫기' : '보관함 열기'}
            pressed={mode === 'archive'}
            run={() => {
              setInTrash(false);
              chooseInBook(archive ? 'all' : 'archive');
            }}
          />
          <SideButton icon={mode === 'tree' ? 'archiveIn' : 'undo'} {...putAway()} />
        </>
      }
      add={{ label: '새 프로젝트', expanded: naming, run: () => setNaming(!naming) }}
      remove={remove()}
      below={
        <>
          {search !== null && (
            <SearchField
              placeholder={searchHints[mode]}
              text={search}
              onType={setSearch}
              onClose={() => {
                pickedQuestStore.set(null);
                setSearch(null);
              }}
            />
          )}
          {naming && <NewProject onClose={() => setNaming(false)} />}
        </>
      }
      tabs={tabs}
      tab={choice.project === null ? choice.view : undefined}
      onTab={(view) => {
        setInTrash(false);
        chooseInBook(view);
      }}
    >
      <div className="vk-side-projects vk-book-side">
        {inTrash ? (
          <QuestTrashList search={search ?? ''} />
        ) : (
          <QuestTree
            search={search ?? ''}
            archive={archive}
            choice={choice}
            run={(action) => void run(action)}
            onRemove={(removed) => runPicked(() => trashQuest(removed))}
          />
        )}
      </div>
      {message && (
        <p
          className={message.failed ? 'vk-error vk-book-message' : 'vk-book-message'}
          role={message.failed ? 'alert' : 'status'}
        >
          {message.text}
        </p>
      )}
    </SidePanel>
  );
}

const tabs = questBookViews.map(({ id, name }) => ({ id, label: name }));

const searchHints = {
  trash: '삭제함에서 찾기',
  archive: '보관함에서 찾기',
  tree: '퀘스트 · 프로젝트 찾기',
} as const;

const quoted = ({ title }: { readonly title: string }): string => `"${title || '제목 없음'}"`;

interface SearchFieldProps {
  readonly placeholder: string;
  readonly text: string;
  readonly onType: (text: string) => void;
  readonly onClose: () => void;
}

function SearchField({ placeholder, text, onType, onClose }: SearchFieldProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposing(event.nativeEvent)) return;
    event.stopPropagation();
    onClose();
  };
  return (
    <label className="vk-search vk-book-field">
      <Icon id="search" size={14} />
      <input
        type="search"
        aria-label="사이드바 찾기"
        placeholder={placeholder}
        autoFocus
        value={text}
        onChange={(event) => onType(event.currentTarget.value)}
        onKeyDown={onKeyDown}
      />
    </label>
  );
}

function NewProject({ onClose }: { readonly onClose: () => void }) {
  const create = async (text: string) => {
    const name = text.trim();
    const fault = checkScrollName(name);
    if (fault !== null) throw new Error(fault);
    await createProject(name);
    onClose();
    chooseInBook('all', name);
  };
  return (
    <div className="vk-book-field">
      <LineField
        label="프로젝트 이름"
        placeholder="프로젝트 이름"
        focused
        onSubmit={create}
        onCancel={onClose}
      />
    </div>
  );
}
