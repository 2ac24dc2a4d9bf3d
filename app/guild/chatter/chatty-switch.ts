import { deviceChoice } from '~/base/device-choice';

import { askToNotify } from '../talk/delivery';

/** Whether the servants of this device speak without being asked. */
const chatty = deviceChoice('vesk:servant-chatty', ['off', 'on'], 'on');

export const chattyMode = chatty.get;
export const useChattyMode = chatty.use;

export function setChatty(mode: 'off' | 'on'): void {
  chatty.set(mode);
  if (mode === 'on') askToNotify();
}

export const toggleChatty = (): void => setChatty(chattyMode() === 'on' ? 'off' : 'on');
