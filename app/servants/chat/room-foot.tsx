import type { ComponentProps } from 'react';

import { useKeptFocus } from '~/ui/kept-focus';

import { ReadingBar } from './reading-bar';
import { SayField } from './say-field';

type RoomFootProps = ComponentProps<typeof ReadingBar> & ComponentProps<typeof SayField>;

/** What stands below a talk: the field for the next words, and over it the voice that reads, as long as it does. */
export const RoomFoot = ({ lines, ...field }: RoomFootProps) => (
  <footer ref={useKeptFocus<HTMLElement>('textarea')} className="vk-room-foot">
    <ReadingBar lines={lines} />
    <SayField {...field} />
  </footer>
);
