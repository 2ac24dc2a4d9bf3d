import { useMemo } from 'react';

import { noteHeadings, type NoteHeading } from '~/grammar/headings';
import { scrollTitle } from '~/grammar/scroll-names';
import { folderOf } from '~/grammar/vault-paths';
import { LongList } from '~/ui/long-list';
import { backlinksOf, noteIndexState } from '~/vault/note-index/note-index';
import { activeDocStore } from '~/workspace/tabs/active-scroll';
import { openScrollAtLine } from '~/workspace/line-jump';
import { allGroups } from '~/workspace/tabs/tab-layout';
import { currentLayout, openScroll } from '~/workspace/tabs/tabs';

import { FileVersions } from '../history/version-list';

import './page-side.css';

/** What belongs to the scroll that the user works on: its headings, who links to it, its versions. */
export function PageSideModule() {
  const isOpen = activeDocStore.use(({ path }) => path !== null);
  if (!isOpen) {
    return (
      <p className="vk-empty vk-side-note">
        스크롤을 열면 그 글의 개요 · 부르는 곳 · 기록이 여기 모여요.
      </p>
    );
  }
  return (
    <div className="vk-page-side">
      <section aria-label="개요">
        <h2>개요</h2>
        <OutlineList />
      </section>
      <section aria-label="부르는 곳">
        <h2>부르는 곳</h2>
        <BacklinkList />
      </section>
      <section aria-label="기록">
        <h2>기록</h2>
        <FileVersions />
      </section>
    </div>
  );
}

/** The headings of the scroll, as it is being written. */
function OutlineList() {
  const { path, body } = activeDocStore.use();
  const headings = noteHeadings(body);
  if (path === null) return <p className="vk-empty">스크롤을 열면 그 제목들이 여기 보여요.</p>;
  if (headings.length === 0) return <p className="vk-empty">제목(#)이 없어요.</p>;
  return (
    <LongList
      items={headings}
      keyOf={lineOf}
      arrowKeys
      row={({ level, text, line }, { tabIndex }) => (
        <button
          type="button"
          className="vk-item"
          style={{ paddingLeft: 8 + 12 * (level - 1) }}
          tabIndex={tabIndex}
          onClick={() => showHeading(path, line)}
        >
          <span>{text || '(빈 제목)'}</span>
        </button>
      )}
    />
  );
}

const lineOf = ({ line }: NoteHeading): string => String(line);

/** Goes to the line where the scroll is on the screen, and opens it there when it is not. */
function showHeading(path: string, line: number): void {
  if (allGroups(currentLayout()).some(({ active }) => active === path)) {
    window.dispatchEvent(new CustomEvent('vk:scroll-to-line', { detail: { path, line } }));
  } else openScrollAtLine(path, line);
}

/** The scrolls that link to this one. */
function BacklinkList() {
  const path = activeDocStore.use((active) => active.path);
  const { version, ready } = noteIndexState.use();
  // oxlint-disable-next-line react/exhaustive-deps -- the index is a store
  const links = useMemo(() => (path === null ? [] : backlinksOf(path)), [path, version]);
  if (path === null) {
    return <p className="vk-empty">스크롤을 열면 그 스크롤을 부르는 곳이 보여요.</p>;
  }
  if (links.length === 0) {
    return <p className="vk-empty">{ready ? '이 스크롤을 부르는 곳이 없어요.' : '색인하는 중…'}</p>;
  }
  return (
    <LongList
      items={links}
      keyOf={String}
      arrowKeys
      row={(link, { tabIndex }) => (
        <button
          type="button"
          className="vk-item"
          title={link}
          tabIndex={tabIndex}
          onClick={() => openScroll(link)}
        >
          <span>{scrollTitle(link)}</span>
          <small>{folderOf(link)}</small>
        </button>
      )}
    />
  );
}
