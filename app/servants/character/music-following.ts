import { errorText } from '~/base/error-text';

import { startBeatCapture } from './beat-capture';
import type { FigureLife } from './frame-loop';

export interface MusicFollowing {
  readonly isOn: () => boolean;
  start(): Promise<void>;
  stop(): void;
}

/**
 * Has a figure move to the music that the computer plays. Only the user starts it: each time, the browser asks
 * which sound it may hear. One figure listens, the first that stands on the desktop.
 */
export function followMusic(
  life: FigureLife,
  isListener: () => boolean,
  tell: (message: string) => void,
): MusicFollowing {
  let isStarting = false;
  const stop = () => {
    life.capture?.stop();
    life.capture = null;
  };
  window.addEventListener('pagehide', stop);
  return {
    isOn: () => life.capture !== null,
    stop,
    async start() {
      if (!isListener()) {
        tell('음악은 먼저 뜬 캐릭터가 듣고 있어요.');
        return;
      }
      if (isStarting || life.capture) return;
      isStarting = true;
      try {
        const capture = await startBeatCapture(() => (life.capture = null));
        if (isListener()) life.capture = capture;
        else capture.stop();
      } catch (error) {
        tell(errorText(error));
      } finally {
        isStarting = false;
      }
    },
  };
}
