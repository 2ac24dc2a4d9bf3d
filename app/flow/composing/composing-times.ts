import { musicMoods } from '../tables/music-moods';
import { sampleSong } from './sample-songs';
import { makePlan } from './song-plan';

const songsOfMood = 20;

/** For `npm run bench`: how many ms it takes to compose for each of many bands, with all later passes. */
export const composingTimes = (): number[] =>
  musicMoods
    .filter(({ song }) => song)
    .flatMap((mood) =>
      Array.from({ length: songsOfMood }, (_, number) => {
        const { song } = sampleSong(mood, `song${number}`);
        const begun = performance.now();
        makePlan(song, 'solo');
        return performance.now() - begun;
      }),
    );
