import { singEvents } from '../composing/song-plan';
import { modulo } from '../harmony/pitch-sets';
import type { Band } from '../playing/band';
import { sixteenth } from '../playing/bar-grid';
import { chordAt } from '../playing/sounding-pitches';
import type { SongEvent } from '../song/song-events';
import type { NodeRecord } from '../song/song-records';

/** What the face of a player shows of its playing. */
export interface PlayerNow {
  /** The notes that sound, without their octaves. */
  readonly pitches: readonly number[];
  /** The root of the chord, or of the song while nothing plays. */
  readonly root: number;
  /** The drums that the step strikes: hat, ghost note, kick, snare or clap. */
  readonly drums: readonly [hat: boolean, ghost: boolean, kick: boolean, snare: boolean];
}

export function playerNow(
  band: Band,
  node: NodeRecord,
  step: number | null,
  now: number,
): PlayerNow {
  const { root } = band.song.get();
  const isPlaying = band.view.get().playing && !node.mute;
  return {
    pitches: isPlaying ? soundingEvents(band, node, now).map(({ midi }) => modulo(midi, 12)) : [],
    root: (isPlaying ? chordAt(band, now)?.root : undefined) ?? root,
    drums: struckDrums(band, node, isPlaying ? step : null),
  };
}

/** What a player has at the moment, by the plan that the band plays from. */
function soundingEvents(band: Band, node: NodeRecord, now: number): readonly SongEvent[] {
  const { plan } = band.score;
  const { chords: at } = band.harmony;
  const entry = at.findLast(({ time }) => time <= now) ?? at[0];
  if (!plan || !entry || node.sing === 'drums') return [];
  const place = (now - entry.time) / sixteenth(band);
  const bar = entry.bar % plan.bars.length;
  return singEvents(plan, band.song.get().nodes, node, bar, entry).filter(
    ({ start, len }) => start <= place && place < start + (len || 2),
  );
}

function struckDrums(band: Band, { pat }: NodeRecord, step: number | null): PlayerNow['drums'] {
  const { drumPat } = band.song.get();
  if (!drumPat || step === null || !(pat & (1 << step))) return [false, false, false, false];
  const strikes = (lane: number) => (lane & (1 << (step % 16))) !== 0;
  const { hat, ghost, kick, snare, clap } = drumPat;
  return [strikes(hat), strikes(ghost), strikes(kick), strikes(snare | clap)];
}
