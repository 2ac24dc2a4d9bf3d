import { describe, expect, it } from 'vitest';

import { modulo, scaleSteps } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import type { SongBars } from '../song/song-events';
import type { SongState } from '../song/song-records';
import { readTheme } from '../song/song-theme';
import { musicMoods, type MusicMood } from '../tables/music-moods';
import { barChord } from './bar-chords';
import { sampleSong } from './sample-songs';
import { lapPlan, makePlan, showPlan, singEvents } from './song-plan';

const bands = musicMoods.filter(({ song }) => song);

function planned(mood: MusicMood, seed: string, vary: 'same' | 'deco' | 'solo' = 'same') {
  const { song } = sampleSong(mood, seed, { duet: true });
  const plan = makePlan(song, vary);
  if (!plan) throw new Error('A song without chords.');
  return { song, plan };
}

interface Sung {
  readonly song: SongState;
  readonly bars: SongBars;
}

/** What a listener would say about melodies, in shares of 0 to 1. */
function singingOf(melodies: readonly Sung[]) {
  const moves: number[] = [];
  const narrow: boolean[] = [];
  const rests: boolean[] = [];
  const tones: boolean[] = [];
  for (const { song, bars } of melodies) {
    for (let bar = 0; bar < bars.length; bar += 4) {
      const phrase = bars.slice(bar, bar + 4);
      const pitches = phrase.flat().map(({ midi }) => midi);
      moves.push(...pitches.slice(1).map((midi, at) => Math.abs(midi - (pitches[at] ?? midi))));
      narrow.push(Math.max(...pitches) - Math.min(...pitches) <= 14);
      rests.push(phrase[3]?.every(({ start, len }) => start + len < 16) ?? false);
    }
    for (const [bar, notes] of bars.entries()) {
      const chord = barChord(song, bar);
      for (const { start, midi, isEarly: ant } of notes) {
        const { pitches } = (start === 8 && chord.mid) || chord;
        if (start % 8 === 0 && !ant) tones.push(pitches.includes(modulo(midi, 12)));
      }
    }
  }
  const share = (list: readonly boolean[]) => list.filter(Boolean).length / list.length;
  return {
    steps: share(moves.map((move) => move === 1 || move === 2)),
    leaps: share(moves.map((move) => move >= 5)),
    narrow: share(narrow),
    rests: share(rests),
    tones: share(tones),
  };
}

describe.each([...new Set(bands.map(({ song }) => song?.feel))])('melodies that %s', (feel) => {
  const moods = bands.filter(({ song }) => song?.feel === feel);
  const melodies = Array.from({ length: 200 }, (_, number): Sung => {
    const { song, plan } = planned(memberAt(moods, number % moods.length), `song${number}`);
    return { song, bars: plan.bars };
  });

  it('can be sung', () => {
    const { steps, leaps, narrow, rests, tones } = singingOf(melodies);
    expect(steps).toBeGreaterThan(0.55);
    expect(steps).toBeLessThan(0.8);
    expect(leaps).toBeLessThan(0.12);
    expect(narrow).toBeGreaterThan(0.95);
    // City pop and bossa rest on colours of the chord, and bossa sings over the bar line.
    expect(tones).toBeGreaterThan(feel === 'city' || feel === 'bossa' ? 0.7 : 0.95);
    expect(rests).toBeGreaterThan(feel === 'bossa' ? 0.4 : 0.8);
  });

  it('are told from notes by chance', () => {
    const wandering = melodies.map(({ song, bars }): Sung => {
      const scale = scaleSteps(song.scale) ?? [];
      const stray = (midi: number, at: number) => {
        const up = memberAt(scale, (midi * 7 + at * 5) % scale.length);
        return 60 + modulo(song.root + up, 12) + 12 * (at % 2);
      };
      return {
        song,
        bars: bars.map((notes) => notes.map((n, at) => ({ ...n, midi: stray(n.midi, at) }))),
      };
    });
    const { steps, leaps } = singingOf(wandering);
    expect(steps).toBeLessThan(0.55);
    expect(leaps).toBeGreaterThan(0.12);
  });
});

describe.each(bands)('$name', (mood) => {
  it('gives every player something that can be played', () => {
    for (let number = 0; number < 4; number += 1) {
      const { song, plan } = planned(mood, `band${number}`, 'deco');
      expect(structuredClone(plan)).toEqual(makePlan(song, 'deco'));
      for (const { bars, accompaniment: acc } of [
        plan,
        ...plan.laps,
        { bars: plan.counter, accompaniment: [] },
      ]) {
        for (const { start, len, midi, level } of [...bars, ...acc].flat()) {
          expect(Number.isInteger(start) && start >= 0 && start < 16, `step ${start}`).toBe(true);
          expect(
            len >= 0 && len <= 34 && midi >= 28 && midi <= 100 && level > 0 && level <= 1,
            `${len} ${midi} ${level}`,
          ).toBe(true);
        }
      }
      const roles = song.nodes.flatMap(({ sing }) => (sing && sing !== 'drums' ? [sing] : []));
      expect(roles).toEqual(expect.arrayContaining(['lead', 'lead2', 'chord', 'bass']));
      for (const node of song.nodes.filter(({ sing }) => sing && sing !== 'drums')) {
        const notes = plan.bars.flatMap((_, bar) =>
          singEvents(plan, song.nodes, node, bar, { lap: 0, playsTheme: true }),
        );
        expect(notes.length, node.sing).toBeGreaterThan(2);
      }
    }
  });
});

it.each(['5/4', '7/8'] as const)('begins every bar of %s on the one', (meter) => {
  for (const mood of bands) {
    for (const seed of ['one', 'two', 'three']) {
      const { song } = sampleSong(mood, seed);
      const plan = makePlan({ ...song, meter }, 'deco');
      for (const { accompaniment: acc } of plan ? [plan, ...plan.laps] : []) {
        expect(acc.filter((events) => !events.some(({ start }) => start === 0))).toEqual([]);
      }
    }
  }
});

const [club, , ballad] = bands;
if (!club || !ballad) throw new Error('No bands.');

it('lets two voices take turns, or one sing below the other', () => {
  const sungBy = (mood: MusicMood, lap: number) => {
    const { song, plan } = planned(mood, 'duet');
    return song.nodes
      .filter(({ sing }) => sing === 'lead' || sing === 'lead2')
      .map((node) =>
        plan.bars
          .map((_, bar) => singEvents(plan, song.nodes, node, bar, { lap, playsTheme: false }))
          .map((notes) => (notes.length > 0 ? 'o' : '.'))
          .join(''),
      );
  };
  expect(sungBy(club, 0)).toEqual(['oooooooo....oooo', '........oooo....']);
  expect(sungBy(club, 1)).toEqual(['........oooo....', 'oooooooo....oooo']);
  expect(sungBy(ballad, 1)).toEqual(['oooooooooooooooo', 'oooooooooooooooo']);
});

it('returns from solos to the theme', () => {
  const { plan } = planned(club, 'solo', 'solo');
  expect(lapPlan(plan, { lap: 0, playsTheme: true })).toBe(plan);
  expect(lapPlan(plan, { lap: 3, playsTheme: true })).toBe(plan);
  const solos = [1, 2, 3, 4, 5].map((lap) => lapPlan(plan, { lap, playsTheme: false }));
  expect(new Set(solos).size).toBe(4);
  expect(solos[4]).toBe(solos[0]);
});

it('sings the theme that it is given', () => {
  const theme = readTheme({
    rh: [
      { s: 2, len: 2 },
      { s: 4, len: 4 },
      { s: 8, len: 8 },
    ],
    iv: [0, 1, 2],
  });
  const { song } = sampleSong(ballad, 'given');
  const plan = makePlan({ ...song, theme }, 'same');
  expect(plan?.theme).toEqual(theme);
  expect(plan?.bars[0]?.map(({ start }) => start)).toEqual([2, 4, 8]);
});

it('shows on the nodes when they play, and leaves steps that somebody changed', () => {
  const { song, plan } = planned(club, 'shown');
  const shown = showPlan(song, plan);
  expect(showPlan(shown, plan)).toBe(shown);
  const bass = shown.nodes.find(({ sing }) => sing === 'bass');
  expect(bass).toMatchObject({ pat: 0x11_11, len: 16 });
  const edited = { ...shown, nodes: shown.nodes.map((node) => ({ ...node, pat: 0b10 })) };
  expect(showPlan(edited, plan)).toBe(edited);
});

it('repeats a melody alike, and not the same', () => {
  const onsets = (bars: SongBars) =>
    new Set(bars.flatMap((notes, bar) => notes.map(({ start }) => bar * 16 + start)));
  for (const mood of bands) {
    const { plan } = planned(mood, 'repeats', 'deco');
    const theme = onsets(plan.bars);
    for (const { bars } of plan.laps) {
      const kept = [...onsets(bars)].filter((onset) => theme.has(onset)).length;
      expect(kept / theme.size).toBeGreaterThan(0.5);
      expect(bars).not.toEqual(plan.bars);
    }
    expect(planned(mood, 'repeats', 'same').plan.laps).toEqual([]);
  }
});
