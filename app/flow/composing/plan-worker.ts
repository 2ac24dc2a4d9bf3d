import type { SongState } from '../song/song-records';
import type { RepeatMode } from '../tables/music-styles';
import { makePlan } from './song-plan';

export interface PlanTask {
  readonly song: SongState;
  readonly vary: RepeatMode;
}

// Composes beside the page. The message is a song, the answer its plan.
addEventListener('message', ({ data: { song, vary } }: MessageEvent<PlanTask>) => {
  postMessage(makePlan(song, vary));
});
