import { useState } from 'react';

import { errorText } from '~/base/error-text';
import { archivedStatus, type ProjectInfo } from '~/grammar/projects';
import { Icon } from '~/ui/icon';
import { Menu } from '~/ui/menu';
import { openScroll } from '~/workspace/tabs/tabs';

import { activeStatus, setProjectState } from '../quests/project-writers';
import { questBookView } from './book-view';

/** Puts a project away or takes it up again, and follows it there. */
async function archiveProject(project: ProjectInfo): Promise<void> {
  const { archived } = project;
  await setProjectState(project, archived ? activeStatus : archivedStatus);
  questBookView.set((book) => ({ ...book, view: archived ? 'all' : 'archive' }));
}

interface ProjectProps {
  readonly project: ProjectInfo;
}

/** `archiveProject` for a button. */
function useArchiving(project: ProjectInfo) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const run = async () => {
    setBusy(true);
    setError('');
    try {
      await archiveProject(project);
    } catch (failure) {
      setError(errorText(failure));
    }
    setBusy(false);
  };
  const message = error && (
    <span className="vk-error" role="alert">
      {error}
    </span>
  );
  return { busy, run, message };
}

export function ProjectArchiveButton({ project }: ProjectProps) {
  const { busy, run, message } = useArchiving(project);
  const { archived } = project;
  return (
    <>
      <button
        type="button"
        className="vk-button"
        title={
          archived
            ? '오늘 · 전체 목록으로 되돌린다'
            : '이 프로젝트의 퀘스트를 오늘 · 전체에서 빼고 보관함에 모은다'
        }
        disabled={busy}
        onClick={() => void run()}
      >
        {archived ? '되살리기' : '보관'}
      </button>
      {message}
    </>
  );
}

/** What can be done with the project that the book shows. */
export function ProjectMenu({ project }: ProjectProps) {
  const [button, setButton] = useState<Element | null>(null);
  const { run, message } = useArchiving(project);
  const label = '프로젝트 메뉴';
  return (
    <>
      <button
        type="button"
        className="vk-button is-icon"
        aria-haspopup="menu"
        aria-expanded={button !== null}
        aria-label={label}
        title={label}
        onClick={(event) => setButton(event.currentTarget)}
      >
        <Icon id="more" />
      </button>
      {message}
      {button && (
        <Menu
          label={label}
          items={[
            {
              label: '프로젝트 스크롤 열기',
              icon: 'filePlus',
              run: () => openScroll(project.path),
            },
            { label: project.archived ? '되살리기' : '보관하기', icon: 'archive', run },
          ]}
          at={button}
          onClose={() => setButton(null)}
        />
      )}
    </>
  );
}
