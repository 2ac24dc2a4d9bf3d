import { Component, type ReactNode } from 'react';

import { useRoomGame } from '~/guild/games/activities';
import { closeGame } from '~/guild/games/close-game';
import type { ServantRecord } from '~/guild/people/servant-record';
import { lazyScreen } from '~/ui/lazy-screen';

import { activitySetupOpen, closeSetup, useActivityHere } from './activity-shown';
import { ActivitySetup } from './game-setup';

import './activity-stage.css';

const ChessBoard = lazyScreen(() => import('./chess-board').then((file) => file.ChessBoard));
const MahjongTable = lazyScreen(
  () => import('./mahjong-table').then((file) => file.MahjongTable),
  <div className="vk-play-still">
    <p className="vk-wait">마작 탁을 펴는 중…</p>
  </div>,
);

interface ActivityStageProps {
  readonly room: string;
  readonly players: readonly ServantRecord[];
  /** The room stands beside the scrolls. */
  readonly side: boolean;
  /** The room has the button that opens and closes the choices before a game. */
  readonly hasButton: boolean;
}

/** The room's game, or what is to be chosen before there is one. */
export function ActivityStage({ room, players, side, hasButton }: ActivityStageProps) {
  const game = useRoomGame(room);
  const isHere = useActivityHere(room, side);
  const isSetUp = activitySetupOpen.use((rooms) => rooms.has(room));
  if (game) {
    return (
      isHere && (
        <section className={side ? 'vk-play is-side' : 'vk-play'}>
          <WholeGame onClose={() => closeGame(room)}>
            {game.kind === 'chess' ? (
              <ChessBoard room={room} game={game} />
            ) : (
              <MahjongTable room={room} game={game} />
            )}
          </WholeGame>
        </section>
      )
    );
  }
  if (!isSetUp || !hasButton || players.length === 0) return null;
  return <ActivitySetup room={room} players={players} onDone={() => closeSetup(room)} />;
}

interface WholeGameProps {
  readonly onClose: () => void;
  readonly children: ReactNode;
}

/** A game whose record is damaged can't be drawn. It must not take the room with it. */
class WholeGame extends Component<WholeGameProps, { readonly isBroken: boolean }> {
  override state = { isBroken: false };

  static getDerivedStateFromError(): { readonly isBroken: boolean } {
    return { isBroken: true };
  }

  override render(): ReactNode {
    if (!this.state.isBroken) return this.props.children;
    return (
      <div className="vk-play-still" role="alert">
        <p>이 판을 그릴 수 없어요.</p>
        <button type="button" className="vk-button" onClick={this.props.onClose}>
          판 닫기
        </button>
      </div>
    );
  }
}
