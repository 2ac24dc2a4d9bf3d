import type { ReactNode } from 'react';

import type { ServantRecord } from '~/guild/people/servant-record';
import { desktopTalk } from '~/guild/brains/brains';
import { useKeptFocus } from '~/ui/kept-focus';

import { ActivityButton } from '../games/activity-button';
import { useActivityShown } from '../games/activity-shown';
import { ActivityStage } from '../games/activity-stage';
import { useBrains } from '../use-brains';

import './chat-room.css';

interface RoomFrameProps {
  /** The room's key. */
  readonly room: string;
  /** The servants who live here. */
  readonly players: readonly ServantRecord[];
  /** The room stands beside the scrolls: smaller, and without a head. */
  readonly side: boolean;
  /** Several servants live here. Who they are has to be seen beside the scrolls, too. */
  readonly group?: boolean;
  /** Who lives here. */
  readonly title: ReactNode;
  readonly tools: ReactNode;
  /** The talk and the field below it. */
  readonly children: ReactNode;
}

/** What all rooms of the servants have in common: a head, a game if they play one, and the talk. */
export function RoomFrame(props: RoomFrameProps) {
  const { room, players, side, group = false, title, tools, children } = props;
  const isReady = useBrains(desktopTalk);
  const isPlaying = useActivityShown(room);
  // From a game or its choices that go, the focus goes to the button that brings them back.
  const place = useKeptFocus<HTMLDivElement>('header > :nth-child(1 of [aria-pressed])');
  const head = useKeptFocus<HTMLElement>('button');
  const hasHead = group || !side;
  const states = ['vk-room', side && 'is-side', isPlaying && !side && 'has-stage'];
  return (
    <div ref={place} className={states.filter(Boolean).join(' ')}>
      {hasHead && (
        <header ref={head} className={group ? 'vk-room-head is-group' : 'vk-room-head'}>
          {title}
          <ActivityButton room={room} players={players} disabled={!isReady} />
          {tools}
        </header>
      )}
      <ActivityStage room={room} players={players} side={side} hasButton={hasHead} />
      {children}
    </div>
  );
}
