import type { ChessColour } from '~/guild/games/game-records';
import { otherColour } from '~/guild/games/chess/chess-sides';

import { ChessMan } from './chess-man';
import { pieces, type SideBalance } from './move-notes';

interface ChessPlayerStripProps extends SideBalance {
  readonly name: string;
  readonly side: ChessColour;
  readonly isServant?: boolean;
  readonly isTurn: boolean;
  readonly isThinking?: boolean;
}

/** One player: the colour, what was taken and who leads. */
export function ChessPlayerStrip(props: ChessPlayerStripProps) {
  const { name, side, taken, lead, isServant, isTurn, isThinking } = props;
  const states = ['vk-chess-strip', isServant && 'is-them', isTurn && 'is-turn'];
  const names = taken.map((piece) => pieces[piece].name).join(', ');
  return (
    <div className={states.filter(Boolean).join(' ')}>
      <i className={side === 'w' ? 'vk-chess-side is-white' : 'vk-chess-side'} />
      <b>{name}</b>
      {isTurn && isThinking && <small>생각 중…</small>}
      <span
        className="vk-chess-taken"
        role="img"
        aria-label={names ? `잡은 말: ${names}` : '잡은 말 없음'}
      >
        {taken.map((piece, index) => (
          <ChessMan
            key={index}
            type={piece}
            colour={otherColour(side)}
            state={index > 0 && piece !== taken[index - 1] && 'is-next'}
          />
        ))}
      </span>
      {lead > 0 && <span className="vk-chess-lead">+{lead}</span>}
    </div>
  );
}
