import { mulberry32 } from '~/base/seeded-draws';
import { createStore } from '~/base/store';

import { barChord } from '../composing/bar-chords';
import { drumsFor } from '../composing/drum-patterns';
import { followLines, pickBassMode } from '../composing/line-nodes';
import { bassFrom, growMotif, motifVariant } from '../composing/motifs';
import { newProgression } from '../composing/new-progression';
import { repeatMode } from '../composing/song-plan';
import { modulo } from '../harmony/pitch-sets';
import { dialStore, labStore } from '../song/device-choices';
import { drawsFrom } from '../song/song-draws';
import type { SongState } from '../song/song-records';
import { barAt, barLength, barsOfPhrase } from './bar-grid';
import { audioNow, type Band } from './band';
import { keyExcursion, shiftKey } from './key-moves';
import { followsArc, followsForm } from './song-form';

/** Enters the chord of the bar that begins at the time; after the last pass, that of a new progression. */
export function nextChord(band: Band, time: number): void {
  const { harmony, song } = band;
  if (harmony.bar >= song.get().prog.length) beginPass(band, time);
  harmony.chords.push({
    time,
    chord: barChord(song.get(), harmony.bar),
    bar: harmony.bar,
    lap: harmony.lap,
    playsTheme: harmony.playsTheme,
    middle: time + barLength(band) / 2,
  });
  while (harmony.chords.length > 3 && (harmony.chords[1]?.time ?? 0) < audioNow(band) - 1) {
    harmony.chords.shift();
  }
  harmony.bar += 1;
  if (harmony.bar >= song.get().prog.length) harmony.luck = band.draws.random();
}

/**
 * The band as it will be when its next bar begins, if nobody changes anything until then. With that, the players'
 * next plan and its sounds can be made while this bar plays.
 */
export function nextBar(band: Band): Band {
  const { harmony, song, view } = band;
  const isOver = harmony.bar >= song.get().prog.length;
  if (isOver) harmony.luck ??= band.draws.random();
  const then = {
    ...band,
    harmony: { ...harmony },
    song: createStore(song.get()),
    view: createStore(view.get()),
  };
  if (isOver) beginPass(then, harmony.next);
  return then;
}

function beginPass(before: Band, time: number): void {
  const { harmony, song } = before;
  const luck = harmony.luck ?? before.draws.random();
  const band = { ...before, draws: drawsFrom(mulberry32(luck * 2 ** 32)) };
  harmony.luck = null;
  const { prog, cadence, hand, autoProg } = song.get();
  const isCutOff = cadence && prog.length % barsOfPhrase !== 0;
  let isNewDue = prog.length === 0 || (!hand && (isCutOff || harmony.needsProgression));
  if (!isNewDue && autoProg) {
    harmony.reps -= 1;
    isNewDue = harmony.reps <= 0;
  }
  harmony.bar = 0;
  harmony.needsProgression = false;
  if (isNewDue) changeProgression(band, time);
  harmony.lap += 1;
  harmony.playsTheme = harmony.lap === 0 || (autoProg ? harmony.reps <= 1 : harmony.lap % 4 === 0);
}

function changeProgression(band: Band, time: number): void {
  const { harmony, song, draws } = band;
  const before = song.get();
  if (harmony.forceKey) {
    shiftKey(band, harmony.forceKey, time);
    harmony.forceKey = null;
  } else if (before.prog.length > 0 && before.autoKey && !followsForm(band)) {
    keyExcursion(band, time);
  }
  const length = before.cadence && !before.char?.song ? cadenceLength(band, time) : 0;
  song.set(newProgression(song.get(), draws, length, labStore.get()));
  harmony.reps = song.get().progEvery || passes(band);
  harmony.lap = -1;
  if (harmony.chords.length > 0 && before.autoParts) song.set(newParts(band));
}

/** Bars until the progression's end falls on the end of a phrase. */
function cadenceLength(band: Band, time: number): number {
  const place = modulo(barAt(band, time).bar, barsOfPhrase);
  if (place > 0) return 2 * barsOfPhrase - place;
  return band.draws.random() < 0.3 ? 2 * barsOfPhrase : barsOfPhrase;
}

/** How often the progression is played. */
function passes({ song, draws }: Band): number {
  const { char, prog } = song.get();
  if (char?.song) {
    return (
      (repeatMode({ char }, dialStore.get()) === 'solo' ? 3 : 2) + Math.floor(draws.random() * 2)
    );
  }
  return prog.length > 5 ? 1 + Math.floor(draws.random() * 2) : 2 + Math.floor(draws.random() * 3);
}

/** With a new progression, bass and drums may find another rhythm. */
function newParts(band: Band): SongState {
  const { draws } = band;
  let song = band.song.get();
  if (song.motifs.length > 0 && draws.random() < 0.5) {
    song = { ...song, bassPat: bassFrom(motifVariant(song.motifs, draws), draws) };
  }
  song = { ...song, bassMode: pickBassMode(song.char, draws) };
  song = growMotif(song, draws);
  song = { ...song, drumFeel: newFeel(band) };
  if (draws.random() < 0.4) song = { ...song, drumPat: drumsFor(song, song.drumStyle, draws) };
  return followLines(song);
}

function newFeel(band: Band): SongState['drumFeel'] {
  const conducted = band.conductor.get().plan?.drums;
  if (conducted) return conducted;
  const { level } = band.tension;
  if (!followsArc(band)) return band.draws.pickByWeight({ full: 3, light: 1.5, rest: 0.7 });
  if (level < 0.22) return 'rest';
  return level < 0.45 ? 'light' : 'full';
}
