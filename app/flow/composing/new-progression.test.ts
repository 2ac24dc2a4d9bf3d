import { expect, it } from 'vitest';

import { emptySong } from '../song/song-records';
import { musicMoods, openMood } from '../tables/music-moods';
import { barChord, firstHalfChord } from './bar-chords';
import { colourChords } from './new-progression';
import { sampleSong } from './sample-songs';

it.each([...musicMoods, openMood])('finds chords for $name', (mood) => {
  for (let number = 0; number < 30; number += 1) {
    for (const bars of [4, 7, 8]) {
      const { song } = sampleSong(mood, `${mood.name}${number}`, {}, bars);
      const { prog, cols, prog2, cols2 } = song;
      const length = mood.song ? 16 : bars;
      expect([prog.length, cols.length]).toEqual([length, length]);
      expect([prog2.length, cols2.length]).toEqual(song.char?.halfHarm ? [16, 16] : [0, 0]);
      const chords = prog.map((_, bar) => barChord(song, bar));
      expect(chords.every(({ pitches, name }) => pitches.length > 1 && name !== '')).toBe(true);
      if (mood.song) expect(prog.at(-1)).toBe(0);
    }
  }
});

const moodNamed = (name: string) => musicMoods.find((mood) => mood.name === name) ?? openMood;

it('colours the same chords of a song the same way each time', () => {
  const { song, draws } = sampleSong(moodNamed('Coast'), 'abc123');
  expect(colourChords(song, draws)).toEqual(song);
});

it('swings between two chords with the pendulum', () => {
  const { song } = sampleSong(moodNamed('Hearth'), 'abc123', { pendulum: true });
  expect(song.progName).toBe('시계추');
  expect(song.prog.filter((degree) => degree === 0)).toHaveLength(4);
});

it('names a plain chord in a simple scale, and the one that its code asks for', () => {
  const song = { ...emptySong, prog: [1, 1, 1], cols: [null, '7', 'c089'], scale: 'major' };
  expect([0, 1, 2].map((bar) => firstHalfChord(song, bar).name)).toEqual(['Dm', 'Dm7', 'Dm']);
});
