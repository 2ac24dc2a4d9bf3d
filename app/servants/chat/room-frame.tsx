import type { ReactNode } from 'react';

import type { ServantRecord } from '~/guild/people/servant-record';
import { desktopTalk } from '~/guild/brains/brains';
import { useHeldKeys } from '~/ui/held-keys';

import { ActivityButton } from '../games/activity-button';
import { activitySetupOpen, useActivityShown } from '../games/activity-shown';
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
  const isSetUp = activitySetupOpen.use((rooms) => rooms.has(room));
  // When a game or its choices go with the button that was pressed, the keys go to the one that brings them back.
  const heldKeys = useHeldKeys(`${isPlaying} ${isSetUp}`, 'header > [aria-pressed]');
  const hasHead = group || !side;
  const states = ['vk-room', side && 'is-side', isPlaying && !side && 'has-stage'];
  return (
    <div className={states.filter(Boolean).join(' ')} {...heldKeys}>
      {hasHead && (
        <header className={group ? 'vk-room-head is-group' : 'vk-room-head'}>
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
