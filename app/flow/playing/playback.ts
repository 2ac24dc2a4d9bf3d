import { second } from '~/base/durations';
import { notice } from '~/ui/notices';

import { followLines } from '../composing/line-nodes';
import { makeSong } from '../composing/new-song';
import { dialStore, labStore, pickStore } from '../song/device-choices';
import { makeDraws, randomSeed, type ReadySong } from '../song/song-draws';
import { boardOf, chordsOf, pushUndo } from '../song/song-undo';
import { stopUnstarted } from '../sound/note-voice';
import { sleepWhenSilent, wakeSound } from '../sound/sleeping';
import { closeSound } from '../sound/sound-graph';
import { bpmNow, moveClocks, remapTempo } from './bar-grid';
import { audioNow, isSounding, setFields, type Band, type Replay, type SoundingBand } from './band';
import { openBandSound } from './band-sound';
import { playBarLine, tick } from './band-tick';
import { startClock } from './beat-clock';
import { forgetPlans } from './conductor';
import { prepareBar, prepareSong } from './notes-ahead';
import { setSection } from './section-change';
import { followsArc } from './song-form';
import { stopWaves } from './wave-voices';

/** From the decision to play until the first note: what comes later than planned is heard. */
const lead = 0.06;
/** How long a start may wait for its first bar to be rendered, in ms. */
const longestRendering = 240;
/** How long the sound may take to begin, in ms. */
const longestSilence = 4 * second;
const unheard = '소리를 재생하지 못했어요 — 스피커나 헤드폰이 연결되어 있는지 봐 주세요.';

/** Plays or stops. An empty board gets a new song. To be called by a person's hand, or browsers stay silent. */
export async function togglePlay(band: Band): Promise<void> {
  if (band.view.get().playing) {
    stop(band);
    return;
  }
  if (band.song.get().nodes.length === 0) newSong(band);
  begin(openBandSound(band));
  await restart(band);
}

function begin(band: SoundingBand): void {
  void wakeSound(band.sound);
  band.view.set((view) => ({ ...view, playing: true }));
  // Whoever renders a song offline ticks between two stretches of it.
  if (!(band.sound.context instanceof AudioContext)) return;
  band.stopClock = startClock(() => tick(band));
  const start = audioNow(band);
  setTimeout(() => {
    if (!band.view.get().playing || audioNow(band) > start) return;
    // Where there is no speaker, Firefox waits for one without a word.
    stop(band);
    notice(unheard, { tone: 'error' });
  }, longestSilence);
}

/** Stops the band and lets something be heard again, until it ends or the person wants something else. */
export function playReplay(
  band: Band,
  song: ReadySong,
  startReplay: (band: SoundingBand) => Replay,
): void {
  if (band.view.get().playing) stop(band);
  enterSong(band, song);
  const sounding = openBandSound(band);
  band.replay = startReplay(sounding);
  begin(sounding);
}

function stop(band: Band): void {
  band.view.set((view) => ({ ...view, playing: false }));
  band.stopClock?.();
  band.stopClock = null;
  band.opening = null;
  if (!isSounding(band)) return;
  silence(band);
  sleepWhenSilent(band.sound);
}

/** Takes back what has not begun to sound, and the board's marks for it. What sounds rings out. */
function silence(band: SoundingBand): void {
  band.replay?.end();
  band.replay = null;
  stopWaves(band);
  stopUnstarted(band.sound);
  band.nodes.clear();
  band.pulses.clear();
}

/** Makes a song from a song number, or from a new one, and goes on with it if the band plays. */
export function newSong(band: Band, seed = ''): void {
  const number = seed.trim() || randomSeed(band.world.random);
  const draws = makeDraws(number);
  const song = makeSong(band.song.get(), number, draws, {
    lab: labStore.get(),
    dials: dialStore.get(),
    pick: pickStore.get(),
    kept: band.world.keptTempos?.() ?? new Map(),
    energy: band.listening.get().energy,
  });
  enterSong(band, { song, draws, reps: 0 });
}

/**
 * Puts a song in place of the one before, and goes on with it if the band plays. Undo brings back the one before if
 * somebody had changed it.
 */
export function enterSong(band: Band, { song, draws, reps }: ReadySong): void {
  const { edits } = band.undo;
  if (edits.length > 0) {
    const left = { song: band.song.get(), draws: band.draws, reps: band.harmony.reps, edits };
    setFields(band.undo, { edits: [], left });
  }
  band.draws = draws;
  band.song.set(song);
  // Whatever drew from the last song's source would change this one.
  setFields(band.pink, { breath: null, evolution: null, evolutionPace: 1 });
  setFields(band.micro, { sound: null, drift: 0 });
  band.tension.noise = null;
  setFields(band.section, { plan: null, hadBreak: false });
  // The form goes on, but what its part B would give back belongs to the last song.
  setFields(band.form, { varied: new Map(), homeKey: null });
  setFields(band.harmony, { homeKey: null, trip: null, untilTrip: 0 });
  setFields(band.harmony, { needsProgression: false, reps, lap: 0, playsTheme: true });
  band.view.set((view) => ({ ...view, selected: null, keyChange: null }));
  void restart(band);
}

/** Begins the song anew: with play, a new song, another meter. Resolves when its first bar is on its way. */
export async function restart(band: Band): Promise<void> {
  if (isSounding(band)) silence(band);
  const start = audioNow(band) + lead;
  forgetPlans(band);
  const { layers, char } = band.song.get();
  setFields(band, { startedAt: start, gridStart: start, tempoFactor: 1, planned: 0, answers: [] });
  for (const clock of [band.breath, band.harmony, band.micro, band.skip]) clock.next = start;
  setFields(band.harmony, { bar: 0, chords: [], forceKey: null, luck: null });
  setSection(band, layers ? 'thin' : 'full', followsArc(band) || char?.song ? 1 : 2);
  setFields(band.tension, { bar: band.tension.length, level: 0.08 });
  setFields(band.breath, { density: 0.5, target: 0.5, left: 0, resting: new Set() });
  band.view.set((view) => ({ ...view, chord: null, bar: -1 }));
  if (band.view.get().playing && isSounding(band)) await open(band, start);
}

/** Decides the first bar, has its notes rendered and lets it begin then. */
async function open(band: SoundingBand, start: number): Promise<void> {
  const opening = Symbol('opening');
  band.opening = opening;
  playBarLine(band, start);
  await Promise.race([prepareBar(band), new Promise((late) => setTimeout(late, longestRendering))]);
  if (band.opening !== opening) return;
  band.opening = null;
  const delay = audioNow(band) + lead - start;
  moveClocks(band, (time) => time + delay);
  band.startedAt += delay;
  band.onPhrase?.(band.startedAt);
  void prepareSong(band);
}

/** Leaves an empty board. The band goes on playing on it. */
export function clearBoard(band: Band): void {
  if (isSounding(band)) stopWaves(band);
  const before = band.song.get();
  if (before.nodes.length > 0) pushUndo(band, { ...boardOf(before), ...chordsOf(before) });
  const none = { nodes: [], links: [], prog: [], cols: [], prog2: [], cols2: [] };
  band.song.set((song) => followLines({ ...song, ...none }));
  band.view.set((view) => ({ ...view, selected: null }));
}

/** Changes the tempo. What is planned already keeps its time; all that follows keeps its place in the bar. */
export function setTempo(band: Band, bpm: number): void {
  const before = bpmNow(band);
  band.song.set((song) => ({ ...song, bpm }));
  if (band.view.get().playing) remapTempo(band, before, Math.max(audioNow(band), band.planned));
}

/** Silence at once and for good. */
export async function closeBand(band: Band): Promise<void> {
  if (band.view.get().playing) stop(band);
  band.unfollow?.();
  band.unfollow = null;
  if (isSounding(band)) await closeSound(band.sound);
  setFields(band, { sound: null });
}
