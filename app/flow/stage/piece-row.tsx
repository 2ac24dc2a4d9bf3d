import { useState } from 'react';

import { Icon } from '~/ui/icon';
import { LineField } from '~/ui/line-field';
import { Menu, type MenuItem } from '~/ui/menu';
import { notice } from '~/ui/notices';
import { runAction } from '~/ui/run-action';
import { openSession } from '~/vault/session';

import type { KeptPiece } from '../pieces/flow-file';
import { removePiece, renamePiece } from '../pieces/library';
import { divisionColour } from '../tables/kind-colours';
import { cleanPieceName } from './song-library';

interface PieceRowProps {
  readonly name: string;
  readonly piece: KeptPiece;
  /** On the board, and whether it is heard. */
  readonly isCurrent: boolean;
  readonly isPlaying: boolean;
  readonly tabIndex: 0 | -1;
  readonly menu: readonly MenuItem[];
  readonly onPlay: () => void;
}

/** A song of the library: its name, its first nodes and what it sounds like. */
export function PieceRow(props: PieceRowProps) {
  const { name, piece, isCurrent, isPlaying, tabIndex, menu, onPlay } = props;
  const [menuAt, setMenuAt] = useState<Element | null>(null);
  return (
    <div className="vk-tune">
      <button
        type="button"
        tabIndex={tabIndex}
        aria-current={isCurrent || undefined}
        onClick={onPlay}
      >
        <b>{name}</b>
        {isPlaying && (
          <span className="vk-bars" role="img" aria-label="재생 중">
            <i />
            <i />
            <i />
          </span>
        )}
        <small>
          <Seeds divs={piece.divs} />
          <span>{piece.summary}</span>
        </small>
      </button>
      <button
        type="button"
        className="vk-button is-icon"
        tabIndex={tabIndex}
        aria-label={`${name} 관리`}
        title="이름 바꾸기, 복제, 지우기"
        aria-haspopup="menu"
        aria-expanded={menuAt !== null}
        onClick={({ currentTarget }) => setMenuAt(currentTarget)}
      >
        <Icon id="more" />
      </button>
      {menuAt && (
        <Menu label={`${name} 관리`} items={menu} at={menuAt} onClose={() => setMenuAt(null)} />
      )}
    </div>
  );
}

/** A song's fingerprint: its first nodes, long notes as large seeds. */
const Seeds = ({ divs }: { readonly divs: readonly number[] }) => (
  <span className="vk-seeds" aria-hidden>
    {divs.map((div, place) => (
      <i key={place} data-div={div} style={{ '--hue': `var(--vk-${divisionColour(div)})` }} />
    ))}
  </span>
);

interface EditedRowProps {
  readonly name: string;
  readonly piece: KeptPiece;
  /** Hears the name that the piece has now; "" when it is gone. */
  readonly onDone: (name: string) => void;
}

/** Takes the row's place while the piece gets another name. One that is taken changes nothing. */
export const RenamedRow = ({ name, onDone }: EditedRowProps) => (
  <div className="vk-tune is-edited">
    <LineField
      label="새 이름"
      value={name}
      focused
      submitOnLeave
      onSubmit={async (text) => {
        const wanted = cleanPieceName(text);
        const isNew = wanted !== '' && wanted !== name;
        onDone(isNew ? await renamePiece(openSession(), name, wanted) : name);
      }}
      onCancel={() => onDone(name)}
    />
  </div>
);

/** Takes the row's place while the user is asked whether the piece is to go. */
export const AskedRow = ({ name, piece, onDone }: EditedRowProps) => (
  <div
    className="vk-tune is-asked"
    role="group"
    aria-label={`'${name}' 지울까?`}
    onKeyDown={(event) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      onDone(name);
    }}
  >
    <span>'{name}' 지울까?</span>
    <button
      type="button"
      className="vk-button is-danger"
      onClick={() =>
        void runAction('지우기', async () => {
          const isGone = await removePiece(openSession(), name, piece);
          onDone(isGone ? '' : name);
          if (isGone) notice(`지웠어요 — ${name}`);
          else notice(`그사이 바뀐 곡이라 남겨 두었어요 — ${name}`, { tone: 'warn' });
        })
      }
    >
      지우기
    </button>
    <button type="button" className="vk-button" autoFocus onClick={() => onDone(name)}>
      취소
    </button>
  </div>
);
