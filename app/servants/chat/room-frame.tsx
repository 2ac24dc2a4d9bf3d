import type { ReactNode } from 'react';

import './chat-room.css';

interface RoomFrameProps {
  /** The room stands beside the scrolls: smaller, and without a head. */
  readonly side: boolean;
  /** Who lives here. */
  readonly title: ReactNode;
  readonly tools: ReactNode;
  /** The talk and the field below it. */
  readonly children: ReactNode;
}

/** What all rooms of the servants have in common. */
export const RoomFrame = ({ side, title, tools, children }: RoomFrameProps) => (
  <div className={side ? 'vk-room is-side' : 'vk-room'}>
    {!side && (
      <header className="vk-room-head">
        {title}
        {tools}
      </header>
    )}
    {children}
  </div>
);
