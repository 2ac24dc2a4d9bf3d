import { useEffect, useMemo, useRef, useState } from 'react';

import { byKorean } from '~/base/sorting';
import { Icon } from '~/ui/icon';
import { LongList, type LongListHandle } from '~/ui/long-list';
import type { MenuItem } from '~/ui/menu';
import { notice } from '~/ui/notices';
import { runAction } from '~/ui/run-action';
import { ShownInput } from '~/ui/shown-text';
import { SideButton, SidePanel } from '~/ui/side-panel';
import { openSession, vaultState } from '~/vault/session';
import { touchFlow } from '~/workspace/now-playing';
import { openFromSide } from '~/workspace/phone-panes';

import { flowFile, type FlowData, type KeptPiece } from '../pieces/flow-file';
import { copyPiece } from '../pieces/library';
import { newSong } from '../playing/playback';
import { getFlowEngine, type FlowEngine } from './flow-engine';
import { AskedRow, PieceRow, RenamedRow } from './piece-row';
import { playKept, useCurrentPiece, type LibraryState } from './song-library';

import './flow-side.css';

/** The songs that the user kept in this vault. */
export function FlowSide() {
  const vault = vaultState.use(({ key }) => key);
  if (!vault) return null;
  return (
    <div className="vk-flow-side" onPointerDownCapture={() => touchFlow()}>
      <LibrarySide key={vault} engine={getFlowEngine()} />
    </div>
  );
}

const sorts = [
  { id: 'recent', label: '최근' },
  { id: 'name', label: '이름' },
] as const;

function LibrarySide({ engine }: { readonly engine: FlowEngine }) {
  const { band, library } = engine;
  const count = flowFile.store.use(({ presets }) => presets.size);
  const { query, sort } = library.use();
  return (
    <SidePanel
      title="라이브러리"
      tools={
        <>
          <span className="vk-n">{count}</span>
          <SideButton
            icon="plus"
            label="새 곡 — 지금 스타일, 무드 결로"
            run={() => openFromSide(() => newSong(band))}
          />
        </>
      }
      below={
        <label className="vk-search vk-tune-search">
          <Icon id="search" size={14} />
          <ShownInput
            type="search"
            aria-label="찾기"
            placeholder="찾기 — 이름, 조, 무드"
            spellCheck={false}
            text={query}
            onChange={({ currentTarget: { value } }) =>
              library.set((state) => ({ ...state, query: value }))
            }
          />
        </label>
      }
      tabs={sorts}
      tab={sort}
      onTab={(next) => library.set((state) => ({ ...state, sort: next }))}
    >
      <PieceList engine={engine} />
    </SidePanel>
  );
}

type Entry = readonly [name: string, piece: KeptPiece];

const keyOf = ([name]: Entry): string => name;

/** Which row is being changed, and how. */
interface RowEdit {
  readonly name: string;
  readonly Row: typeof RenamedRow | typeof AskedRow;
}

function PieceList({ engine }: { readonly engine: FlowEngine }) {
  const { band, library } = engine;
  const pieces = flowFile.store.use(({ presets }) => presets);
  const { query, sort } = library.use();
  const entries = useMemo(() => listed(pieces, query, sort), [pieces, query, sort]);
  const current = useCurrentPiece(engine);
  const isPlaying = band.view.use((view) => view.playing);
  const [edit, setEdit] = useState<RowEdit | null>(null);
  const list = useRef<LongListHandle>(null);
  const left = useRef('');
  // Once a row is itself again, the focus belongs to it.
  useEffect(() => {
    if (!edit && left.current && document.activeElement === document.body) {
      list.current?.focusRow(left.current);
    }
  }, [edit]);

  const endEdit = (name: string) => {
    if (edit && library.get().current === edit.name) {
      library.set((state) => ({ ...state, current: name }));
    }
    left.current = name;
    setEdit(null);
  };
  const menuOf = ([name, piece]: Entry): readonly MenuItem[] => [
    { label: '이름 바꾸기', icon: 'pencil', run: () => setEdit({ name, Row: RenamedRow }) },
    {
      label: '복제',
      icon: 'filePlus',
      run: async () =>
        notice(`복제했어요 — ${await copyPiece(openSession(), name, piece)}`, { tone: 'ok' }),
    },
    {
      label: '지우기',
      icon: 'trash',
      danger: true,
      run: () => setEdit({ name, Row: AskedRow }),
    },
  ];
  return (
    <div className="vk-side-list">
      <LongList
        ref={list}
        items={entries}
        keyOf={keyOf}
        current={current || undefined}
        arrowKeys
        row={(entry, { tabIndex }) => {
          const [name, piece] = entry;
          if (edit?.name === name) return <edit.Row name={name} piece={piece} onDone={endEdit} />;
          return (
            <PieceRow
              name={name}
              piece={piece}
              isCurrent={name === current}
              isPlaying={name === current && isPlaying}
              tabIndex={tabIndex}
              menu={menuOf(entry)}
              onPlay={() => void runAction(name, () => openFromSide(() => playKept(engine, name)))}
            />
          );
        }}
      />
      {entries.length === 0 && (
        <p className="vk-empty vk-side-note">
          {pieces.size > 0
            ? '찾는 곡이 없다'
            : '아직 저장한 곡이 없다 — Flow 화면의 곡 이름 옆 책갈피로 저장한다'}
        </p>
      )}
    </div>
  );
}

const folded = (text: string): string => text.toLowerCase().replaceAll('#', '♯');

/** What the query finds by name, mood, key or tempo. Pieces that don't know when they were kept come last. */
function listed(
  pieces: FlowData['presets'],
  query: string,
  sort: LibraryState['sort'],
): readonly Entry[] {
  const wanted = folded(query.trim());
  const found = Array.from(pieces, (entry, place) => ({
    entry,
    time: entry[1].savedAt ?? place,
  })).filter(({ entry: [name, { summary }] }) =>
    [name, summary].some((text) => folded(text).includes(wanted)),
  );
  found.sort((one, other) =>
    sort === 'name' ? byKorean(one.entry[0], other.entry[0]) : other.time - one.time,
  );
  return found.map(({ entry }) => entry);
}
