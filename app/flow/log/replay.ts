import { second } from '~/base/durations';

import type { SoundingBand } from '../playing/band';
import { droneNote, subNote } from '../playing/bass-voices';
import { lineBus } from '../playing/node-channel';
import { enterSong, playReplay, togglePlay } from '../playing/playback';
import { intoEffect } from '../sound/effect-buses';
import { layerIn, route } from '../sound/effect-routes';
import { grainOf } from '../sound/grain-bank';
import { freezeNote } from '../sound/note-shapes';
import { keepVoice, playBuffer } from '../sound/note-voice';
import type { SampleName, SoundWay } from '../sound/played-sounds';
import { noteBuffer, renderAhead, type NoteWish } from '../sound/rendered-notes';
import type { Passage, PathLog } from './path-log';
import type { ScoreSound } from './score-rows';

/** From the moment when the first notes are there until they sound. */
const lead = 0.2;
/** How long they may take to be rendered, in ms, and how many seconds of the passage they are. */
const longestRendering = second;
const opening = 2;

/** Plays a passage again as it was. Then the band stops, or goes on from its end. */
export function startReplay(
  { band, view }: PathLog,
  { sounds, from, to, start, end }: Passage,
  goesOn: boolean,
): void {
  playReplay(band, start, (sounding) => {
    const { sound } = sounding;
    const waves: Waves = new Map();
    /** What the audio clock is ahead of the passage's own times. */
    let ahead: number | null = null;
    let next = 0;
    const first = renderAhead(sound, wishesOf(sounds.filter(({ time }) => time < from + opening)));
    void Promise.race([first, new Promise((late) => setTimeout(late, longestRendering))]).then(
      () => {
        ahead = sound.context.currentTime + lead - from;
        return renderAhead(sound, wishesOf(sounds));
      },
    );
    view.set((now) => ({ ...now, isReplaying: true }));
    return {
      pump(now, horizon) {
        if (ahead === null) return;
        for (let due = sounds[next]; due && due.time + ahead < horizon; due = sounds[next]) {
          playSound(sounding, waves, due, due.time + ahead);
          next += 1;
        }
        if (next < sounds.length || now <= to + ahead) return;
        if (goesOn) enterSong(band, end);
        else void togglePlay(band);
      },
      end() {
        for (const id of waves.keys()) endWave(waves, id, sound.context.currentTime);
        view.set((now) => ({ ...now, isReplaying: false }));
      },
    };
  });
}

/** Has the band begin anew with the song as it was when the passage began. */
export function playFrom({ band, view }: PathLog, { start }: Passage): void {
  view.set((now) => ({ ...now, chosen: null }));
  enterSong(band, start);
  if (!band.view.get().playing) void togglePlay(band);
}

/** All rendered notes, those that come first at the head of the list. */
function wishesOf(sounds: readonly ScoreSound[]): NoteWish[] {
  const names = new Set(sounds.map((sound) => ('sample' in sound ? sound.sample : null)));
  return [...names].flatMap((name) => {
    if (name?.[0] !== 'n') return [];
    const [, inst, midi, reversed, duty] = name;
    return [{ inst, midi, reversed: reversed === 1, duty }];
  });
}

/** The waves that hum, by the ids of their nodes. */
type Waves = Map<number, { readonly source: AudioBufferSourceNode; readonly gain: GainNode }>;

function playSound(band: SoundingBand, waves: Waves, played: ScoreSound, time: number): void {
  const { sound } = band;
  switch (played.kind) {
    case 'sub': {
      const { hz, gain, duration: length, from } = played;
      subNote(band, { hz, gain, length, from: from || undefined }, time, lineBus(band, 'bass'));
      return;
    }
    case 'drn':
      droneNote(band, played.hz, time, played.duration, lineBus(band, 'bass'));
      return;
    case 'fstop':
      endWave(waves, played.id, time);
      return;
    case 'flow':
      moveWave(band, waves, played, time);
      return;
    case 'v':
    case 'frz': {
      const { rate, gain } = played;
      const buffer = bufferOf(band, played.sample);
      const entrance = openWay(band, played.way);
      if (played.kind === 'v') playBuffer(sound, buffer, time, rate, gain, entrance, played);
      else freezeNote(sound, buffer, time, rate, gain, entrance);
    }
  }
}

const bufferOf = ({ sound }: SoundingBand, name: SampleName): AudioBuffer =>
  name[0] === 'b'
    ? grainOf(sound, name[1], name[2] === 1)
    : noteBuffer(sound, name[1], name[2], name[3] === 1, name[4]);

/** Builds the way that a sound went, with as much of the effects as the mix gave them then. */
function openWay(band: SoundingBand, way: SoundWay): AudioNode {
  const { sound } = band;
  if (way.k === 'bus') {
    if (way.b === 'drum') return lineBus(band, 'drums');
    if (way.b === 'bass') return lineBus(band, 'bass');
    if (way.b === 'reverb') return intoEffect(sound, 'reverb') ?? sound.master;
    return way.b === 'pump' ? sound.pumpBus : sound.master;
  }
  const panner = new StereoPannerNode(sound.context, { pan: way.pan });
  if (way.k === 'pan') {
    panner.connect(sound.pumpBus);
    return panner;
  }
  const { layer, fx, fx2, depth, send, lp, b } = way;
  const placed = layerIn(sound, panner, { layer }, true);
  if (b && fx === 'none') placed.connect(lineBus(band, b === 'drum' ? 'drums' : 'bass'));
  else {
    const song = band.song.get();
    const then = { ...song, fxOff: [], M: { ...song.M, send } };
    route(sound, placed, fx, { fx2, ...(depth !== null && { depth }) }, then);
  }
  if (lp === 0) return panner;
  const soft = new BiquadFilterNode(sound.context, { type: 'lowpass', frequency: lp, Q: 0.5 });
  soft.connect(panner);
  return soft;
}

type WaveStep = Extract<ScoreSound, { readonly kind: 'flow' }>;

/** A step of a wave node, whose grain loops from the first one on. */
function moveWave(band: SoundingBand, waves: Waves, step: WaveStep, time: number): void {
  const { id, rate, gain: level, glide, loop } = step;
  const [loopStart, length] = loop;
  const wave = waves.get(id) ?? startWave(band, step, time);
  waves.set(id, wave);
  const { source, gain } = wave;
  source.playbackRate.setValueAtTime(rate, time);
  gain.gain.setTargetAtTime(level, time, glide);
  source.loopStart = loopStart;
  source.loopEnd = loopStart + length;
}

function startWave(band: SoundingBand, { sample, way, loop }: WaveStep, time: number) {
  const { sound } = band;
  const buffer = bufferOf(band, sample);
  const source = new AudioBufferSourceNode(sound.context, { buffer, loop: true });
  const gain = new GainNode(sound.context, { gain: 0 });
  source.connect(gain).connect(openWay(band, way));
  const start = Math.max(time, sound.context.currentTime);
  source.start(start, loop[0]);
  keepVoice(sound, source, gain, start);
  return { source, gain };
}

function endWave(waves: Waves, id: number, time: number): void {
  const wave = waves.get(id);
  if (!wave) return;
  waves.delete(id);
  wave.gain.gain.cancelScheduledValues(time);
  wave.gain.gain.setTargetAtTime(0, time, 0.05);
  wave.source.stop(time + 0.4);
}
