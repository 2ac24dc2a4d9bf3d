import type { PieceSymbol } from 'chess.js';
import type { ReactNode } from 'react';

import type { ChessColour } from '~/guild/games/game-records';

import './chess-man.css';

const foot = (
  <path d="M12.6 38.2c7.5-1 15.3-1 22.8 0 1.3.2 2.1 1.1 2.1 2.3v1c0 1.1-.8 1.9-1.9 2-7.7.7-15.5.7-23.2 0-1.1-.1-1.9-.9-1.9-2v-1c0-1.2.8-2.1 2.1-2.3z" />
);

/** On a field of 48. `vk-piece-cut` and `vk-piece-eye` are drawn in the other colour. */
const drawings: Readonly<Record<PieceSymbol, ReactNode>> = {
  p: (
    <>
      <path d="M24 9.5C28 9.5 31 12.4 31 16.2C31 18.7 29.7 20.9 27.7 22.1C28.3 28 30.6 33 34 37.9L14 37.9C17.4 33 19.7 28 20.3 22.1C18.3 20.9 17 18.7 17 16.2C17 12.4 20 9.5 24 9.5z" />
      {foot}
      <path className="vk-piece-cut" d="M19.8 22.7c2.8.8 5.6.8 8.4 0" />
    </>
  ),
  n: (
    <>
      <path d="M13.8 37.9c.2-5.4 2.4-8.7 5.3-11.5 1.3-1.3 2-2.6 2.2-4.2-1.9 1.5-3.8 2.2-5.6 2.6-1 1.6-2.2 2.6-3.9 2.7-2 .1-3.5-1.4-3.6-3.4-.1-1.5.8-2.6 1.8-4.1 1.5-2.3 2.3-4.4 3.5-6.6.8-1.5 1.9-2.7 3.3-3.7l-.3-4.3c2 .6 3.7 1.7 5 3.2 8.5.8 14.4 7.5 14.6 17 .1 4.3-.6 8.5-1.8 12.3z" />
      {foot}
      <path className="vk-piece-cut" d="M24.5 12.3c5 2.3 7.7 6.7 7.9 12.7M10.9 23.7l1.2-.5" />
      <circle className="vk-piece-eye" cx="17.2" cy="15.7" r="1.45" />
    </>
  ),
  b: (
    <>
      <circle cx="24" cy="6.8" r="2.3" />
      <path d="M24 9C29.8 13.3 32.6 17.6 32.3 22C32.1 25 30.6 27.5 28.4 29C29 32.5 31 35.5 34.2 37.9L13.8 37.9C17 35.5 19 32.5 19.6 29C17.4 27.5 15.9 25 15.7 22C15.4 17.6 18.2 13.3 24 9z" />
      {foot}
      <path className="vk-piece-cut" d="M27.7 14.6 23.6 20M18.9 29.4c3.4.9 6.8.9 10.2 0" />
    </>
  ),
  r: (
    <>
      <path d="M24 9L27 9L27 12.6L30.2 12.6L30.2 8.6L34.6 8.2C34.5 12 34.2 15.2 33.2 18.2L30.6 20C30.8 27 31.7 33 34.4 37.9L13.6 37.9C16.3 33 17.2 27 17.4 20L14.8 18.2C13.8 15.2 13.5 12 13.4 8.2L17.8 8.6L17.8 12.6L21 12.6L21 9L24 9z" />
      {foot}
      <path className="vk-piece-cut" d="M17.6 20.2c4.3.6 8.5.6 12.8 0" />
    </>
  ),
  q: (
    <>
      <path d="M24 14.5L28.6 22.5L31.3 11.8L33.7 21.6L40.3 14.3C38.5 21.5 36 27 33.2 31C33.4 33.6 34.2 36 35.5 37.9L12.5 37.9C13.8 36 14.6 33.6 14.8 31C12 27 9.5 21.5 7.7 14.3L14.3 21.6L16.7 11.8L19.4 22.5L24 14.5z" />
      <circle cx="24" cy="11" r="2.5" />
      <circle cx="32.5" cy="8.9" r="2.3" />
      <circle cx="15.5" cy="8.9" r="2.3" />
      <circle cx="41.2" cy="12" r="2.2" />
      <circle cx="6.8" cy="12" r="2.2" />
      {foot}
      <path className="vk-piece-cut" d="M15.2 31.3c5.9-1.1 11.7-1.1 17.6 0" />
    </>
  ),
  k: (
    <>
      <path d="M22.4 3.6c1.1-.3 2.1-.3 3.2 0l-.2 2.9 3-.2c.3 1 .3 2 0 3l-3-.2.2 4.4h-3.2l.2-4.4-3 .2c-.3-1-.3-2 0-3l3 .2z" />
      <path d="M24 12.5C26 13.5 27.3 15.2 27.7 17.4C31.7 13.8 40.2 15 40.2 21.8C40.2 25.6 36.8 28.6 33.2 31C33.4 33.6 34.2 36 35.5 37.9L12.5 37.9C13.8 36 14.6 33.6 14.8 31C11.2 28.6 7.8 25.6 7.8 21.8C7.8 15 16.3 13.8 20.3 17.4C20.7 15.2 22 13.5 24 12.5z" />
      {foot}
      <path
        className="vk-piece-cut"
        d="M15.2 31.3c5.9-1.1 11.7-1.1 17.6 0M24 27.3c-.2-4 1.1-7.3 3.7-9.9M24 27.3c.2-4-1.1-7.3-3.7-9.9"
      />
    </>
  ),
};

interface ChessManProps {
  readonly type: PieceSymbol;
  readonly colour: ChessColour;
  /** States, such as "is-fallen". */
  readonly state?: string | false | undefined;
}

/** A chess man; whoever shows it names it. */
export const ChessMan = ({ type, colour, state }: ChessManProps) => (
  <svg
    className={['vk-piece', colour === 'w' && 'is-white', state].filter(Boolean).join(' ')}
    viewBox="0 0 48 48"
    aria-hidden
  >
    {drawings[type]}
  </svg>
);
