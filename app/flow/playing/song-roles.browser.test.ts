import { afterEach, expect, test } from 'vitest';

import { singEvents } from '../composing/song-plan';
import { pickStore } from '../song/device-choices';
import { changeNode, type SongRole } from '../song/song-records';
import { barLength, sixteenth } from './bar-grid';
import { newSong, togglePlay } from './playback';
import { setSection } from './section-change';
import { testBand } from './test-band';

const usualPick = pickStore.get();
afterEach(() => pickStore.set(usualPick));

/** A band that plays its first bar, and the steps of that bar in which somebody is heard. */
async function cityBand() {
  pickStore.set({ style: 'city', mood: 'Coast', count: 12 });
  const { band, clock, played, run } = testBand({ layers: true });
  newSong(band, 'abc123');
  await togglePlay(band);
  clock.lookahead = 0.01;
  run(0.1, 0.01);
  const nodeOf = (role: SongRole) => {
    const node = band.song.get().nodes.find(({ sing }) => sing === role);
    if (!node) throw new Error(`Nobody plays ${role}.`);
    return node;
  };
  const heard = (role: SongRole, place: number) => {
    const from = band.harmony.chords.find(({ bar }) => bar === place)?.time ?? Infinity;
    return played
      .filter(({ id, isHeard, time }) => id === nodeOf(role).id && isHeard && time > from - 0.001)
      .map(({ time }) => Math.round((time - from) / sixteenth(band)))
      .filter((step) => step < 16);
  };
  const written = (role: SongRole, bar: number) => {
    const { plan } = band.score;
    if (!plan) throw new Error('Nothing was composed.');
    const events = singEvents(plan, band.song.get().nodes, nodeOf(role), bar, {
      lap: 0,
      playsTheme: true,
    });
    return [...new Set(events.map(({ start }) => start))].sort((a, b) => a - b);
  };
  return { band, nodeOf, heard, written, playBar: () => run(barLength(band), 0.05) };
}

test('the players play what was composed for them', async () => {
  const { band, nodeOf, heard, written, playBar } = await cityBand();
  playBar();
  for (const role of ['lead', 'chord', 'bass', 'pad', 'sect'] as const) {
    expect(heard(role, 0), role).toEqual(written(role, 0));
  }
  expect(heard('bass', 0).length).toBeGreaterThan(3);

  // Whoever changes a player's steps hears only those; the bass rests in breaks.
  band.song.set((song) => changeNode(song, nodeOf('chord').id, { pat: 0b1 }));
  setSection(band, 'brk', 1);
  playBar();
  playBar();
  expect(heard('chord', 1)).toEqual(written('chord', 1).filter((step) => step === 0));
  expect(heard('pad', 1)).toEqual(written('pad', 1));
  expect(heard('bass', 2)).toEqual([]);
});
