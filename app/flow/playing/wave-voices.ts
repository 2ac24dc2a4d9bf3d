import { activeEffect, type NodeRecord } from '../song/song-records';
import { wiringKey } from '../sound/device-circuit';
import { keepVoice } from '../sound/note-voice';
import { tellSampled } from '../sound/played-sounds';
import type { SoundingBand, WaveVoice } from './band';
import { openChannel } from './node-channel';
import { volumeOf } from './node-level';
import { toneOf } from './node-tone';
import { densityNow } from './play-note';
import { baseNote } from './sounding-pitches';

/**
 * A step of a wave node. Its grain loops without end; the step moves its pitch, its loudness and the part that
 * loops. False when it only hums.
 */
export function waveStep(
  band: SoundingBand,
  node: NodeRecord,
  time: number,
  isOn: boolean,
): boolean {
  const { draws, breath } = band;
  const { buffer, rate } = toneOf(band, node, baseNote(band, node, time));
  const wave = waveOf(band, node, time, buffer);
  const isResting = breath.resting.has(node.id);
  const isSounding =
    isOn &&
    !node.mute &&
    (!isResting || draws.random() < 0.35) &&
    draws.random() <= densityNow(band);

  wave.source.playbackRate.setValueAtTime(rate, time);
  const swell = isResting ? 0.22 : 0.4;
  const share = isSounding ? swell : node.mute ? 0 : 0.06;
  const gain = volumeOf(band, node, time) * share;
  const glide = isSounding ? 0.015 : 0.12;
  wave.gain.gain.setTargetAtTime(gain, time, glide);
  wander(wave);
  const loop = [wave.start, wave.width] as const;
  tellSampled(band.sound, buffer, wave.entrance, {
    kind: 'flow',
    time,
    id: node.id,
    rate,
    gain,
    glide,
    loop,
  });
  return isSounding;
}

function wander(wave: WaveVoice): void {
  const { source, width, span } = wave;
  wave.start += wave.direction * width * 0.06;
  if (wave.start > span) [wave.start, wave.direction] = [span, -1];
  if (wave.start < 0) [wave.start, wave.direction] = [0, 1];
  source.loopStart = wave.start;
  source.loopEnd = wave.start + width;
}

/** The node's voice; a new one when what it is made of changed. */
function waveOf(
  band: SoundingBand,
  node: NodeRecord,
  time: number,
  buffer: AudioBuffer,
): WaveVoice {
  const { sound, song, waves, draws } = band;
  const fx = node.fx === 'grain' ? 'none' : activeEffect(song.get(), node.fx);
  const wiring = wiringKey(song.get(), node.id);
  const made = [node.buf, node.rev, fx, node.len, node.x, wiring].join();
  const known = waves.get(node.id);
  if (known?.made === made) return known;
  stopWave(band, node.id, time);

  const width = Math.max(0.025, buffer.duration * (0.12 + (0.4 * node.len) / 16));
  const span = Math.max(0, 0.7 * buffer.duration - width);
  const start = span * draws.random();
  const source = new AudioBufferSourceNode(sound.context, {
    buffer,
    loop: true,
    loopStart: start,
    loopEnd: start + width,
  });
  const gain = new GainNode(sound.context, { gain: 0 });
  const entrance = openChannel(band, node, { width: 0.92, fx });
  source.connect(gain).connect(entrance);
  const begin = Math.max(time, sound.context.currentTime);
  source.start(begin, start);
  keepVoice(sound, source, gain, begin);
  const wave: WaveVoice = { source, gain, entrance, made, width, span, start, direction: 1 };
  waves.set(node.id, wave);
  return wave;
}

export function stopWave({ sound, waves }: SoundingBand, id: number, time: number): void {
  const wave = waves.get(id);
  if (!wave) return;
  waves.delete(id);
  sound.listener?.({ kind: 'fstop', time, id });
  wave.gain.gain.cancelScheduledValues(time);
  wave.gain.gain.setTargetAtTime(0, time, 0.05);
  wave.source.stop(time + 0.4);
}

export function stopWaves(band: SoundingBand): void {
  for (const id of [...band.waves.keys()]) stopWave(band, id, band.sound.context.currentTime);
}
