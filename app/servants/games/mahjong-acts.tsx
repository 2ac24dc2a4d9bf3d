import type {
  ActionChoices,
  MahjongAction,
  MahjongGame,
  MahjongHand,
} from '~/guild/games/game-records';
import { closeMahjong, userAct } from '~/guild/games/mahjong/mahjong-play';
import { seatAt } from '~/guild/games/mahjong/seats';
import { kindName, tileName } from '~/guild/games/mahjong/tiles';
import { chessLevelName } from '~/guild/games/strength';
import { useAnnounced } from '~/ui/announce';

import { CloseGameButton } from './close-game-button';
import { TileFace } from './tile-face';

interface MahjongActsProps {
  readonly room: string;
  readonly game: MahjongGame;
  readonly hand: MahjongHand;
  readonly choices: ActionChoices;
  /** The user is to answer a discard. */
  readonly isAsked: boolean;
  /** The next discard declares riichi. */
  readonly declares: boolean;
  readonly onDeclare: () => void;
}

/** Whose turn it is, and what the user can do beside discarding a tile. */
export function MahjongActs(props: MahjongActsProps) {
  const { room, game, choices, isAsked, declares, onDeclare } = props;
  const { tsumo, riichi, ankan, shouminkan, ron, pon, daiminkan, chi } = choices;
  const button = (name: string, action: MahjongAction, look = 'vk-button') => (
    <button key={name} type="button" className={look} onClick={() => userAct(room, action)}>
      {name}
    </button>
  );
  const primary = 'vk-button is-primary';
  const state = stateOf(props);
  // The table tells everything else.
  const told = useAnnounced<HTMLSpanElement>(declares ? state : '');
  return (
    <div className="vk-mj-acts">
      <span ref={told} className="vk-mj-state">
        {state}
      </span>
      {tsumo && button('쯔모', { t: 'tsumo' }, primary)}
      {riichi.length > 0 && (
        <button type="button" className="vk-button" aria-pressed={declares} onClick={onDeclare}>
          리치
        </button>
      )}
      {ankan.map((kind) => button(`깡 ${kindName(kind)}`, { t: 'ankan', kind }))}
      {shouminkan.map((kind) => button(`가깡 ${kindName(kind)}`, { t: 'shouminkan', kind }))}
      {ron && button('론', { t: 'ron' }, primary)}
      {pon && button('퐁', { t: 'pon' })}
      {daiminkan && button('깡', { t: 'daiminkan' })}
      {chi.map((tiles) => (
        <button
          key={tiles.join()}
          type="button"
          className="vk-button"
          aria-label={`치 ${tiles.map(tileName).join(' ')}`}
          onClick={() => userAct(room, { t: 'chi', tiles })}
        >
          치
          <span className="vk-tiles">
            {tiles.map((tile) => (
              <TileFace key={tile} tile={tile} isNamed />
            ))}
          </span>
        </button>
      ))}
      {isAsked && button('넘기기', { t: 'pass' })}
      <small title="세기는 저절로 맞춰요 — 판 순위로 오르내려요.">
        맞춤 · {chessLevelName(game.strength)}
      </small>
      <CloseGameButton isRunning={!game.over} onClose={() => closeMahjong(room)} />
    </div>
  );
}

function stateOf({ game, hand, isAsked, declares }: MahjongActsProps): string {
  if (hand.phase === 'end') return '';
  if (isAsked) return '울까요?';
  if (hand.phase === 'call') return '…';
  if (hand.turn !== 0) return `${game.players[hand.turn]?.name ?? ''} 차례`;
  if (declares) return '리치 — 버릴 패를 골라요';
  return seatAt(hand, 0).riichi > 0 ? '리치 중' : '내 차례 — 버릴 패를 눌러요';
}
