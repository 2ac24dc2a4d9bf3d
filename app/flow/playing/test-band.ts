import { mulberry32 } from '~/base/seeded-draws';

import type { NodeRecord, SongState } from '../song/song-records';
import { makeSoundGraph } from '../sound/sound-graph';
import { makeBand, type Band, type PlayedStep } from './band';
import { tick } from './band-tick';

export const testNode = (id: number, fields: Partial<NodeRecord> = {}): NodeRecord => ({
  id,
  x: 0.5,
  y: 0.5,
  inst: 'square',
  buf: 0,
  duty: 0.25,
  div: 8,
  len: 8,
  pat: 1,
  fx: 'none',
  vol: 0.5,
  rev: false,
  mute: false,
  free: { len: 8, pat: 1 },
  mot: null,
  useMot: false,
  arp: false,
  layer: 0,
  ...fields,
});

/** Two seconds a bar, and nothing changes by itself. */
export const stillSong: Partial<SongState> = {
  bpm: 120,
  scale: 'major',
  chord: false,
  autoNodes: false,
  layers: false,
  sway: 0,
};

/** A band whose audio clock is moved by hand. It plays through the real graph, which only pages have. */
export function testBand(song: Partial<SongState> = {}) {
  const clock = { now: 0, lookahead: 0.25 };
  const random = mulberry32(1);
  const band = makeBand({
    openSound() {
      const context = new OfflineAudioContext(2, 1, 8000);
      Object.defineProperty(context, 'currentTime', { get: () => clock.now });
      return makeSoundGraph({ context, random, isTouch: false });
    },
    isRunning: () => true,
    lookahead: () => clock.lookahead,
    random,
    now: () => clock.now * 1000,
  });
  band.song.set((before) => ({ ...before, ...stillSong, ...song }));

  const played: (PlayedStep & { readonly id: number })[] = [];
  const run = (seconds: number, every = 0.1) => {
    for (const end = clock.now + seconds; clock.now < end - 1e-9; clock.now += every) {
      tick(band);
      takePlayed(band, played);
    }
  };
  return { band, clock, played, run };
}

function takePlayed(band: Band, played: (PlayedStep & { readonly id: number })[]): void {
  for (const [id, play] of band.nodes) {
    played.push(...play.steps.map((step) => ({ ...step, id })));
    play.steps = [];
  }
}
