import type { MahjongGame, MahjongHand, Seat } from '~/guild/games/game-records';
import { dealerSeat, seatAt, seatWind, windName } from '~/guild/games/mahjong/seats';

import { Melds, TileFace } from './tile-face';

interface MahjongSeatProps {
  readonly game: MahjongGame;
  readonly hand: MahjongHand;
  readonly seat: Seat;
  /** The user is to answer a discard. */
  readonly isAsked: boolean;
}

/** Who sits there, what they called and what they discarded. The user's own hand lies below the table. */
export function MahjongSeat({ game, hand, seat, isAsked }: MahjongSeatProps) {
  const { name = '', score = 0 } = game.players[seat] ?? {};
  const { hand: held, melds, discards, riichi } = seatAt(hand, seat);
  const isUser = seat === 0;
  const isTurn = hand.phase !== 'end' && hand.turn === seat;
  const answered = hand.phase === 'call' && hand.discard?.seat === seat ? discards.length - 1 : -1;
  const states = [
    `vk-mj-seat is-${seat}`,
    isTurn && 'is-turn',
    isAsked && answered >= 0 && 'is-asked',
  ];
  return (
    <div className={states.filter(Boolean).join(' ')}>
      <div className="vk-mj-name">
        <span className="vk-mj-who">
          <i className={dealerSeat(game) === seat ? 'vk-wind is-dealer' : 'vk-wind'}>
            {windName(seatWind(game, seat))}
          </i>
          <b title={name}>{name}</b>
        </span>
        <span>
          {score.toLocaleString('ko')}
          {!isUser && <small title="손패">{held.length}장</small>}
        </span>
        {riichi > 0 && <span className="vk-riichi">리치</span>}
      </div>
      {!isUser && <Melds melds={melds} />}
      <div className="vk-pond" role="group" aria-label={`${name}의 버린 패`}>
        {discards.map((discard, index) => {
          const marks = [
            discard.riichi && 'is-side',
            discard.taken && 'is-dim',
            index === answered && 'is-hot',
          ];
          return (
            <TileFace
              key={discard.tile}
              tile={discard.tile}
              state={marks.filter(Boolean).join(' ')}
            />
          );
        })}
      </div>
    </div>
  );
}
