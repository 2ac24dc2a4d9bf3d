import { fieldsOf } from '~/base/fields';
import { forgetFlow, isFlowPlaying, nowPlayingStore, setNowPlaying } from '~/workspace/now-playing';

import type { Band } from '../playing/band';
import { togglePlay } from '../playing/playback';
import { aboutText } from './about-text';

const reportPause = 5000;
const longestTitle = 60;
const longestAbout = 160;

/** Tells the other windows, the status bar and the servants what the band plays. */
export function reportPlaying(band: Band, signal: AbortSignal): void {
  let timer: ReturnType<typeof setInterval> | undefined;
  let reported = '';
  let hasPlayed = false;

  const songOf = () => {
    const { seed, char, nodes } = band.song.get();
    const isHeard = band.view.get().playing && nodes.length > 0 && !signal.aborted;
    return isHeard ? `${seed}|${char?.name ?? ''}` : '';
  };
  const report = () => {
    const song = songOf();
    if (song) {
      hasPlayed = true;
      const state = band.song.get();
      setNowPlaying({
        source: 'Flow',
        song,
        title: (state.char?.name || 'Flow').slice(0, longestTitle),
        about: aboutText(state, band.view.get().section).slice(0, longestAbout),
      });
    } else if (nowPlayingStore.get()?.source === 'Flow') setNowPlaying(null);
    reported = song;
  };
  /** At once when another song plays or none, and then again and again while one does. */
  const follow = () => {
    if (songOf() === reported) return;
    report();
    clearInterval(timer);
    timer = reported ? setInterval(report, reportPause) : undefined;
  };
  const ends = [band.song.subscribe(follow), band.view.subscribe(follow)];
  signal.addEventListener('abort', () => {
    follow();
    for (const end of ends) end();
    if (hasPlayed && !isFlowPlaying()) forgetFlow();
  });
  const leave = () => {
    if (reported || (hasPlayed && !isFlowPlaying())) forgetFlow();
  };
  window.addEventListener('pagehide', leave, { signal });
}

/** Lets the status bar, the phone's media keys and other windows stop and resume the music. */
export function hearRemote(band: Band, signal: AbortSignal): void {
  const channel = new BroadcastChannel('vesk-flow-control');
  let hasPlayed = false;
  const end = band.view.subscribe(() => {
    hasPlayed ||= band.view.get().playing;
  });
  channel.onmessage = ({ data }: MessageEvent<unknown>) => {
    const { cmd } = fieldsOf(data);
    const { playing } = band.view.get();
    const canResume = hasPlayed && band.song.get().nodes.length > 0;
    if ((cmd === 'pause' && playing) || (cmd === 'resume' && !playing && canResume)) {
      void togglePlay(band);
    }
  };
  signal.addEventListener('abort', () => {
    channel.close();
    end();
  });
}
