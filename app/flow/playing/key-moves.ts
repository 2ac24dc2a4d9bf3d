import { modulo, pitchName, scaleTitle } from '../harmony/pitch-sets';
import { weightedChoice } from '../harmony/weighted-choice';
import { relativeKeys } from '../tables/named-scales';
import { setFields, type Band, type KeyMove, type KeyPlace } from './band';

/** Modes from bright to dark. */
const modeLadder = ['lydian', 'major', 'mixolydian', 'dorian', 'minor', 'phrygian'];

/** Goes to a key and shows it. */
export function moveKey(
  band: Band,
  arrow: '→' | '←',
  { scale, root }: KeyPlace,
  time: number,
): void {
  band.song.set((song) => ({ ...song, scale, root }));
  const name = `${arrow} ${pitchName(root)} ${scaleTitle(scale)}`;
  band.view.set((view) => ({ ...view, keyChange: { name, time } }));
}

const keyOf = (band: Band): KeyPlace => {
  const { scale, root } = band.song.get();
  return { scale, root };
};

/** Makes the key that the song has now its home: excursions and the form's part B come back to it. */
export function settleKey(band: Band): void {
  const homeKey = keyOf(band);
  setFields(band.harmony, { homeKey, trip: null });
  if (band.form.homeKey) band.form.homeKey = homeKey;
}

function relativeKey({ scale, root }: KeyPlace): KeyPlace | undefined {
  const relative = relativeKeys[scale];
  return relative && { scale: relative.scale, root: modulo(root + relative.up, 12) };
}

const transposed = ({ scale, root }: KeyPlace, up: number): KeyPlace => ({
  scale,
  root: modulo(root + up, 12),
});

/** Moves the key for good. Only scales that have a relative key move. */
export function shiftKey(band: Band, move: KeyMove, time: number): void {
  const key = keyOf(band);
  const relative = relativeKey(key);
  if (!relative) return;
  band.harmony.homeKey ??= key;
  band.harmony.trip = null;
  const there = { relative, up5: transposed(key, 7), down5: transposed(key, 5) };
  moveKey(band, '→', there[move], time);
}

/** Now and then leaves the home key for a near one, and comes back one or two progressions later. */
export function keyExcursion(band: Band, time: number): void {
  const { harmony, breath, draws } = band;
  const key = keyOf(band);
  harmony.homeKey ??= key;
  const pause = () => 4 + Math.floor(draws.random() * 5);
  if (harmony.trip) {
    harmony.trip = { left: harmony.trip.left - 1 };
    if (harmony.trip.left > 0) return;
    harmony.trip = null;
    harmony.untilTrip = pause();
    moveKey(band, '←', harmony.homeKey, time);
    return;
  }
  if (harmony.untilTrip <= 0) harmony.untilTrip = pause();
  harmony.untilTrip -= 1;
  if (harmony.untilTrip > 0) return;
  if (band.song.get().sway > 0 && breath.density > 0.6) {
    harmony.untilTrip = 1;
    return;
  }
  const { place } = weightedChoice(nearKeys(key), ({ weight }) => weight, draws.random);
  harmony.trip = { left: 1 + Math.floor(draws.random() * 2) };
  moveKey(band, '→', place, time);
}

function nearKeys(key: KeyPlace): { readonly place: KeyPlace; readonly weight: number }[] {
  const relative = relativeKey(key);
  const rung = modeLadder.indexOf(key.scale);
  const modes = rung < 0 ? [] : modeLadder.filter((_, other) => Math.abs(other - rung) === 1);
  return [
    ...(relative ? [{ place: relative, weight: 3 }] : []),
    { place: transposed(key, 7), weight: 1 },
    { place: transposed(key, 5), weight: 1 },
    ...modes.map((scale) => ({ place: { scale, root: key.root }, weight: 1.5 })),
  ];
}
