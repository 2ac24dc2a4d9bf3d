import { Chess } from 'chess.js';
import { memo, useEffect, useMemo, useState } from 'react';

import { errorText } from '~/base/error-text';
import { playMove } from '~/guild/games/chess/chess-replay';
import {
  loadOpenings,
  searchOpenings,
  type OpeningRow,
  type Openings,
} from '~/guild/games/chess/openings';
import { Icon } from '~/ui/icon';

const firstRows = 60;
const moreRows = 120;

interface OpeningPickerProps {
  readonly picked: OpeningRow | null;
  readonly onPick: (row: OpeningRow) => void;
}

/** Finds a named opening to begin with. */
export function OpeningPicker({ picked, onPick }: OpeningPickerProps) {
  const [openings, setOpenings] = useState<Openings>();
  const [error, setError] = useState('');
  const [query, setQuery] = useState('');
  const [limit, setLimit] = useState(firstRows);
  useEffect(() => {
    loadOpenings().then(setOpenings, (failure: unknown) => setError(errorText(failure)));
  }, []);
  const found = useMemo(() => (openings ? searchOpenings(openings, query) : []), [openings, query]);
  if (error) {
    return (
      <p className="vk-error" role="alert">
        {error}
      </p>
    );
  }
  if (!openings) return <small>오프닝 표를 받는 중…</small>;
  const left = found.length - limit;
  return (
    <div className="vk-openings">
      <label className="vk-search">
        <Icon id="search" />
        <input
          type="search"
          autoFocus
          aria-label="오프닝 찾기"
          placeholder="이름 · ECO 로 찾기 (예: sicilian najdorf, B90, queen's gambit)"
          value={query}
          onChange={({ currentTarget }) => {
            setQuery(currentTarget.value);
            setLimit(firstRows);
          }}
        />
      </label>
      <small role="status">
        {found.length.toLocaleString('ko')}개
        {query.trim() ? ' 찾음' : ' — 이름 붙은 자리 전부(Lichess)'}
      </small>
      <ul>
        {found.slice(0, limit).map((row) => (
          <li key={row.epd}>
            <button
              type="button"
              className="vk-opening"
              aria-pressed={row.epd === picked?.epd}
              onClick={() => onPick(row)}
            >
              <b>{row.eco}</b>
              <span>{row.name}</span>
              <OpeningMoves uci={row.uci} />
            </button>
          </li>
        ))}
      </ul>
      {left > 0 && (
        <button
          type="button"
          className="vk-button is-quiet"
          onClick={() => setLimit(limit + moreRows)}
        >
          더 보기 ({left.toLocaleString('ko')})
        </button>
      )}
    </div>
  );
}

/** Such as "1. e4 c5 2. Nf3 d6". Playing the moves takes a while. */
const OpeningMoves = memo(({ uci }: Pick<OpeningRow, 'uci'>) => {
  const board = new Chess();
  uci.every((move) => playMove(board, move));
  const moves = board
    .history()
    .map((san, index) => (index % 2 === 0 ? `${index / 2 + 1}. ${san}` : san));
  return <small>{moves.join(' ')}</small>;
});
