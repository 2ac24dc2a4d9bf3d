import { expect, it } from 'vitest';

import { sampleSong } from '../composing/sample-songs';
import { musicMoods } from '../tables/music-moods';
import { barLength } from './bar-grid';
import { makeBand } from './band';
import { nextBar, nextChord } from './chord-track';

it.each(musicMoods.filter(({ name }) => name === 'Rain' || name === 'Swing Club'))(
  'knows a bar ahead what becomes of $name',
  (mood) => {
    const band = makeBand({
      openSound: () => {
        throw new Error('Nothing is to sound.');
      },
      isRunning: () => true,
      lookahead: () => 0.1,
      random: () => 0.5,
      now: () => 0,
    });
    const { song, draws } = sampleSong(mood, 'ahead');
    band.song.set({ ...song, progEvery: 1, autoKey: true, autoParts: true });
    band.draws = draws;
    const progressions = new Set<string>();
    for (let bar = 0; bar < 80; bar += 1) {
      band.harmony.next = bar * barLength(band);
      const then = nextBar(band);
      nextChord(band, band.harmony.next);
      expect(band.song.get()).toEqual(then.song.get());
      progressions.add(band.song.get().prog.join());
    }
    expect(progressions.size).toBeGreaterThan(3);
  },
);
