import { useEffect, useRef } from 'react';

import type { HandResult, MahjongGame, Seat } from '~/guild/games/game-records';
import { againMahjong, closeMahjong, nextRound } from '~/guild/games/mahjong/mahjong-play';
import { allSeats, rankSeats } from '~/guild/games/mahjong/seats';
import { limitName, yakuName } from '~/guild/games/mahjong/yaku-names';

import { resultTitle } from './mahjong-news';
import { Melds, TileFace } from './tile-face';

interface HandResultCardProps {
  readonly room: string;
  readonly game: MahjongGame;
  readonly result: HandResult;
}

/** How a hand ended, over the table. The game already stands at the next one. */
export function HandResultCard({ room, game, result }: HandResultCardProps) {
  const { players, over } = game;
  const nameOf = (seat: Seat) => players[seat]?.name ?? '';
  const { kind, tenpai, deltas } = result;
  const next = useRef<HTMLButtonElement>(null);
  // Whoever is writing to the servants goes on writing.
  useEffect(() => {
    const held = document.activeElement;
    if (!held || held === document.body || held.closest('.vk-mj')) next.current?.focus();
  }, []);
  const waiting = allSeats.filter((seat) => tenpai[seat]).map(nameOf);
  return (
    <div className="vk-mj-result" role="dialog" aria-label="국 결과">
      <h3>{resultTitle(game, result)}</h3>
      {kind === 'draw' ? (
        <p>텐파이: {waiting.join(' · ') || '없음'}</p>
      ) : (
        <WinningHand result={result} />
      )}
      <ol className="vk-ranks">
        {rankSeats(game).map((seat, rank) => (
          <li key={seat} className={seat === 0 ? 'is-me' : undefined}>
            <span>
              {over && `${rank + 1}등 `}
              {nameOf(seat)}
            </span>
            <b>{(players[seat]?.score ?? 0).toLocaleString('ko')}</b>
            <Change points={deltas[seat] ?? 0} />
          </li>
        ))}
      </ol>
      <div className="vk-actions">
        {over && (
          <button type="button" className="vk-button" onClick={() => closeMahjong(room)}>
            닫기
          </button>
        )}
        <button
          ref={next}
          type="button"
          className="vk-button is-primary"
          onClick={() => (over ? againMahjong(room) : nextRound(room))}
        >
          {over ? '한 판 더' : '다음 국'}
        </button>
      </div>
    </div>
  );
}

const Change = ({ points }: { readonly points: number }) => (
  <i className={points > 0 ? 'is-plus' : points < 0 ? 'is-minus' : undefined}>
    {points > 0 && '+'}
    {points !== 0 && points.toLocaleString('ko')}
  </i>
);

function WinningHand({ result }: Pick<HandResultCardProps, 'result'>) {
  const { hand, tile, melds, yaku, dora, aka, ura, han, fu, points, deltas } = result;
  // What the others didn't pay lay on the table.
  const sticks = deltas.reduce((sum, delta) => sum + delta, 0);
  const extras = [
    { name: '도라', count: dora },
    { name: '적도라', count: aka },
    { name: '뒷도라', count: ura },
  ].filter(({ count }) => count > 0);
  return (
    <>
      <div className="vk-tiles">
        {hand
          .filter((one) => one !== tile)
          .map((one) => (
            <TileFace key={one} tile={one} />
          ))}
        {tile !== null && <TileFace tile={tile} state="is-hot" />}
        <Melds melds={melds} />
      </div>
      <ul className="vk-yaku">
        {yaku.map(({ name, han: worth }) => (
          <li key={name}>
            <span>{yakuName(name)}</span>
            <span>{worth > 0 ? `${worth}판` : '역만'}</span>
          </li>
        ))}
        {extras.map(({ name, count }) => (
          <li key={name}>
            <span>{name}</span>
            <span>{count}판</span>
          </li>
        ))}
      </ul>
      <p className="vk-mj-sum">
        {limitName(result) ?? `${han}판 ${fu}부`} —{' '}
        <b>{(points - sticks).toLocaleString('ko')}점</b>
        {sticks > 0 && ` + 공탁 ${sticks.toLocaleString('ko')}점`}
      </p>
    </>
  );
}
