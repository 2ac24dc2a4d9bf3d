import { second } from '~/base/durations';

import { pendulum } from '../composing/bar-chords';
import { followLines } from '../composing/line-nodes';
import { labStore } from '../song/device-choices';
import { byId, effectsOf, type NodeRecord } from '../song/song-records';
import { tuneResonator } from '../sound/chord-resonator';
import { followCircuit } from '../sound/device-circuit';
import { restEffects } from '../sound/effect-buses';
import { wakeSound } from '../sound/sleeping';
import { isPart } from '../tables/device-names';
import { barLength, isPhraseStart, onGrid, shapeTempo, stepLength } from './bar-grid';
import { isSounding, playOf, type Band, type SoundingBand } from './band';
import { followPlan } from './band-plan';
import { markPlayed } from './board-marks';
import { breathe } from './breathing';
import { nextChord } from './chord-track';
import { conduct } from './conductor';
import { partStep } from './device-steps';
import { evolve } from './evolution';
import { fireLinks, wrapLinks } from './link-actions';
import { breathRest } from './node-level';
import { prepareSong } from './notes-ahead';
import { emitNote } from './play-note';
import { chooseSection } from './sections';
import { singStep } from './song-roles';
import { microStep, microTick, skipStep, skipTick } from './side-voices';
import { allowedAt, chordAt } from './sounding-pitches';
import { conditionHolds, turnStep } from './step-rules';
import { stopWave, waveStep } from './wave-voices';

/** Clocks are sums of steps: what differs by less happens at once. */
const atOnce = 1e-6;

/**
 * Plans everything that is due before the horizon, moment by moment over all clocks. So it makes no difference
 * how often, how late or how far ahead this runs.
 */
export function tick(band: Band): void {
  const { world, view, song } = band;
  if (!view.get().playing || band.opening || !isSounding(band)) return;
  const { context } = band.sound;
  if (!world.isRunning(context)) {
    askToRun(band);
    return;
  }
  const now = context.currentTime;
  const horizon = now + world.lookahead();
  if (band.replay) {
    band.replay.pump(now, horizon);
    return;
  }
  song.set(followLines);
  followCircuit(band.sound, song.get());
  for (const id of band.waves.keys()) {
    if (byId(song.get(), id)?.inst !== 'flow') stopWave(band, id, now);
  }
  catchUp(band, now);
  const bars = band.harmony.next;
  for (let time = nextMoment(band); time < horizon; time = nextMoment(band)) {
    playMoment(band, time + atOnce);
  }
  if (band.harmony.next > bars) void prepareSong(band);
  band.planned = Math.max(band.planned, horizon);
  showChord(band, now);
}

function askToRun(band: SoundingBand): void {
  const now = band.world.now();
  if (now < band.wokenAt + second) return;
  band.wokenAt = now;
  void wakeSound(band.sound);
}

/** Clocks that fell far behind go on from now instead of playing what nobody heard. */
function catchUp(band: SoundingBand, now: number): void {
  const bar = barLength(band);
  const realign = (clock: { next: number }, step: number, leeway = 0.2) => {
    if (clock.next < now - leeway) clock.next = onGrid(band, now, step);
  };
  realign(band.breath, bar, 8 * bar);
  realign(band.harmony, bar, 8 * bar);
  realign(band.micro, microStep(band));
  realign(band.skip, skipStep(band));
  for (const { id, div } of band.song.get().nodes) realign(playOf(band, id), stepLength(band, div));
}

function nextMoment(band: SoundingBand): number {
  const { chord, nodes } = band.song.get();
  const { micro, skip } = labStore.get();
  return Math.min(
    band.breath.next,
    chord ? band.harmony.next : Infinity,
    micro ? band.micro.next : Infinity,
    skip ? band.skip.next : Infinity,
    ...band.answers.map(({ time }) => time),
    ...nodes.map(({ id }) => playOf(band, id).next),
  );
}

/** Plays all that is due together, in one order: the song first, what patterns' ends do, then the steps. */
function playMoment(band: SoundingBand, until: number): void {
  const { song } = band;
  const lab = labStore.get();
  const bar = band.breath.next;
  playBarLine(band, until);
  if (bar <= until && isPhraseStart(band, bar)) band.onPhrase?.(bar);
  followPlan(band);
  if (lab.micro && band.micro.next <= until) microTick(band, band.micro.next);
  if (lab.skip && band.skip.next <= until) skipTick(band, band.skip.next);
  playAnswers(band, until);
  for (const { id } of song.get().nodes) {
    const play = playOf(band, id);
    const node = play.wraps && play.next <= until ? byId(song.get(), id) : undefined;
    if (!node) continue;
    play.wraps = false;
    endPattern(band, node, play.next);
  }
  for (const { id } of song.get().nodes) {
    const node = playOf(band, id).next <= until ? byId(song.get(), id) : undefined;
    if (node) playStep(band, node);
  }
}

/** What a new bar decides: sections, density, tempo, chord. */
export function playBarLine(band: SoundingBand, until: number): void {
  const { breath, harmony, sound, song } = band;
  if (breath.next <= until) {
    const time = breath.next;
    if (isPhraseStart(band, time)) {
      conduct(band);
      chooseSection(band);
    }
    breathe(band);
    restEffects(sound, effectsOf(song.get()));
    breath.next = time + barLength(band);
    if (!song.get().chord) tuneResonator(sound, time, allowedAt(band, time));
  }
  if (song.get().chord && harmony.next <= until) {
    const time = harmony.next;
    shapeTempo(band, time);
    nextChord(band, time);
    tuneResonator(sound, time, allowedAt(band, time));
    harmony.next = time + barLength(band);
  }
}

function playAnswers(band: SoundingBand, until: number): void {
  const due = band.answers.filter(({ time }) => time <= until);
  if (due.length === 0) return;
  band.answers = band.answers.filter(({ time }) => time > until);
  for (const { id, time } of due) {
    const node = byId(band.song.get(), id);
    const isLate = time <= band.sound.context.currentTime - 0.05;
    if (!node || node.mute || isLate) continue;
    if (emitNote(band, { node, time }, { force: true, gain: 0.8 })) {
      markPlayed(band, node, time, true);
    }
  }
}

function endPattern(band: SoundingBand, node: NodeRecord, time: number): void {
  wrapLinks(band, node, time);
  const { autoNodes, evo } = band.song.get();
  const { pink, context } = labStore.get();
  const pace =
    (pink ? band.pink.evolutionPace : 1) * (context && band.listening.get().focus ? 0.5 : 1);
  const chance = evo * 0.5 * (0.2 + 1.6 * band.breath.density) * pace;
  if (autoNodes && band.draws.random() < chance) {
    evolve(band, byId(band.song.get(), node.id) ?? node);
  }
}

function playStep(band: SoundingBand, before: NodeRecord): void {
  const lab = labStore.get();
  const play = playOf(band, before.id);
  const time = play.next;
  const isRestart = isPhraseStart(band, time) && !pendulum(band.song.get(), lab);
  play.step = isRestart ? 0 : play.step % before.len;
  if (play.step === 0) play.loop += 1;
  const node = lab.turing ? turnStep(band, before) : before;
  const isOn =
    (node.pat & (1 << play.step)) !== 0 &&
    (!lab.cond || conditionHolds(band, node, time)) &&
    !breathRest(band, time);
  const isHeard = soundStep(band, node, time, isOn);
  markPlayed(band, node, time, isHeard);
  if (isHeard) fireLinks(band, node, time);
  play.next = time + stepLength(band, node.div);
  play.step = (play.step + 1) % node.len;
  play.wraps = play.step === 0;
}

function soundStep(band: SoundingBand, node: NodeRecord, time: number, isOn: boolean): boolean {
  if (isPart(node)) {
    partStep(band, node, time, isOn && !node.mute);
    return false;
  }
  if (node.sing) return singStep(band, node, time);
  if (node.inst === 'flow') return waveStep(band, node, time, isOn);
  return isOn && !node.mute && emitNote(band, { node, time });
}

/** Shows the chord when it is heard, not when it is planned. */
function showChord(band: SoundingBand, now: number): void {
  const bar = band.harmony.chords.findLast(({ time }) => time <= now)?.bar ?? -1;
  const chord = bar < 0 || !band.song.get().chord ? null : chordAt(band, now);
  band.view.set((view) =>
    view.chord === chord && view.bar === bar ? view : { ...view, chord, bar },
  );
}
