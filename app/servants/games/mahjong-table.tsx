import { useEffect, useRef, useState, type RefObject } from 'react';

import type { MahjongGame, MahjongHand } from '~/guild/games/game-records';
import { actionChoices } from '~/guild/games/mahjong/action-choices';
import { resumeMahjong, userAct, userCanCall } from '~/guild/games/mahjong/mahjong-play';
import { roundName } from '~/guild/games/mahjong/seats';
import { doraIndicators } from '~/guild/games/mahjong/tiles';
import { announce, isSeen } from '~/ui/announce';
import { useKeptFocus } from '~/ui/kept-focus';

import { useFirstFocus } from './activity-shown';
import { HandResultCard } from './hand-result';
import { MahjongActs } from './mahjong-acts';
import { mahjongNews } from './mahjong-news';
import { MahjongSeat } from './mahjong-seat';
import { OwnHand } from './own-hand';
import { TileFace } from './tile-face';

import './mahjong-table.css';

const userSeat = 0;
/** From the top of the table to the user. */
const seatsInView = [2, 3, 1, userSeat];
const indicatorPlaces = [0, 1, 2, 3, 4];

interface MahjongTableProps {
  readonly room: string;
  readonly game: MahjongGame;
}

/** The riichi table with the user's hand below it. */
export function MahjongTable({ room, game }: MahjongTableProps) {
  useEffect(() => resumeMahjong(room), [room]);
  return game.hand && <DealtHand room={room} game={game} hand={game.hand} />;
}

/** The tile of the user's hand to which the Tab key leads. */
const ownTile = '.vk-hand > [tabindex="0"]';

function useToldTable(game: MahjongGame, table: RefObject<Element | null>): void {
  const before = useRef<MahjongGame>(null);
  useEffect(() => {
    const news = mahjongNews(before.current, game);
    before.current = game;
    if (news !== '' && isSeen(table.current)) announce(news);
  }, [game, table]);
}

interface DealtHandProps extends MahjongTableProps {
  readonly hand: MahjongHand;
}

function DealtHand({ room, game, hand }: DealtHandProps) {
  // The next discard declares riichi. It is forgotten as soon as anything else happens.
  const [riichiIn, setRiichiIn] = useState<MahjongHand | null>(null);
  const declares = riichiIn === hand;
  const table = useKeptFocus<HTMLDivElement>(ownTile);
  useFirstFocus(room, ownTile);
  useToldTable(game, table);
  const choices = actionChoices(game, userSeat);
  const isAsked = userCanCall(game);
  const result = hand.phase === 'end' ? game.last : null;
  return (
    <div ref={table} className="vk-mj" role="region" aria-label="리치마작">
      <div className="vk-mj-table" inert={result !== null}>
        <TableMiddle game={game} hand={hand} />
        {seatsInView.map((seat) => (
          <MahjongSeat key={seat} game={game} hand={hand} seat={seat} isAsked={isAsked} />
        ))}
      </div>
      <div className="vk-mj-me" inert={result !== null}>
        <OwnHand
          hand={hand}
          open={declares ? choices.riichi : choices.discard}
          declares={declares}
          onDiscard={(tile) => userAct(room, { t: 'discard', tile, riichi: declares })}
        />
        <MahjongActs
          room={room}
          game={game}
          hand={hand}
          choices={choices}
          isAsked={isAsked}
          declares={declares}
          onDeclare={() => setRiichiIn(declares ? null : hand)}
        />
      </div>
      {result && <HandResultCard room={room} game={game} result={result} />}
    </div>
  );
}

function TableMiddle({ game, hand }: Pick<DealtHandProps, 'game' | 'hand'>) {
  const indicators = doraIndicators(hand);
  return (
    <div className="vk-mj-mid">
      <b>{roundName(game)}</b>
      <span>
        {game.round.honba}본장 · 공탁 {game.round.sticks}
      </span>
      <span className="vk-tiles" role="group" aria-label="도라 표시패">
        {indicatorPlaces.map((place) => (
          <TileFace key={place} tile={indicators[place] ?? null} />
        ))}
      </span>
      <span>남은 패 {hand.wall.length}</span>
    </div>
  );
}
