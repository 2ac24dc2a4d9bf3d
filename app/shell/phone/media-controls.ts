import { joinStops } from '~/base/join-stops';
import {
  flowNowPlayingStore,
  isFlowPlaying,
  nowPlayingStore,
  pauseFlow,
  resumeFlow,
} from '~/workspace/now-playing';

import { phoneFeed } from './phone-feed';

/** Shows Flow's music on the lock screen, where it can be stopped and switched on again. */
export function startMediaControls(): () => void {
  const send = phoneFeed('media');
  const tell = () => {
    const piece = flowNowPlayingStore.get();
    void send(piece ? { ...piece, playing: isFlowPlaying() } : { clear: true });
  };
  const press = (event: Event) => {
    const button: unknown = event instanceof CustomEvent ? event.detail : null;
    if (button === 'pause') pauseFlow();
    if (button === 'play') resumeFlow(false);
  };
  const stopFollowing = joinStops([
    nowPlayingStore.subscribe(tell),
    flowNowPlayingStore.subscribe(tell),
  ]);
  window.addEventListener('vesk:media', press);
  tell();
  return () => {
    stopFollowing();
    window.removeEventListener('vesk:media', press);
  };
}
