import { tellSampled } from './played-sounds';
import type { SoundGraph } from './sound-graph';

export interface VoiceOptions {
  /** Seconds into the buffer, and how long it sounds; to the end of the buffer if missing. */
  readonly offset?: number;
  readonly duration?: number;
  /** The ratio to the pitch from which it slides in. */
  readonly glide?: number;
  readonly vib?: boolean;
  /** The part of the buffer that repeats, in seconds; it needs a duration. */
  readonly loop?: readonly [start: number, end: number];
}

const mostVoices = { touch: 40, other: 96 };

/** Plays a buffer once. A start that lies before now is moved to now. */
export function playBuffer(
  graph: SoundGraph,
  buffer: AudioBuffer,
  when: number,
  rate: number,
  gain: number,
  destination: AudioNode,
  { offset = 0, duration = 0, glide = 0, vib = false, loop }: VoiceOptions = {},
): { readonly source: AudioBufferSourceNode; readonly envelope: GainNode } {
  const { context } = graph;
  const start = Math.max(when, context.currentTime);
  const length = duration || (buffer.duration - offset) / rate;
  const source = new AudioBufferSourceNode(context, { buffer, playbackRate: rate });
  const envelope = new GainNode(context, { gain: duration ? 0 : gain });
  source.connect(envelope).connect(destination);
  if (loop) [source.loop, source.loopStart, source.loopEnd] = [true, ...loop];

  if (glide) {
    source.playbackRate.setValueAtTime(rate * glide, start);
    source.playbackRate.exponentialRampToValueAtTime(rate, start + 0.09);
  }
  if (vib) addVibrato(source, rate, start, length);
  if (duration) {
    envelope.gain.setValueAtTime(0, start);
    envelope.gain.linearRampToValueAtTime(gain, start + Math.min(0.004, 0.3 * duration));
    envelope.gain.setValueAtTime(gain, start + 0.7 * duration);
    envelope.gain.linearRampToValueAtTime(0, start + duration);
  }
  source.start(start, offset);
  source.stop(start + length + (duration ? 0.01 : 0.02));
  enter(graph, source, envelope, start, true);
  tellSampled(graph, buffer, destination, {
    kind: 'v',
    time: start,
    rate,
    gain,
    offset,
    duration,
    loop,
  });
  makeRoom(graph);
  return { source, envelope };
}

function addVibrato(
  source: AudioBufferSourceNode,
  rate: number,
  start: number,
  length: number,
): void {
  const wave = new OscillatorNode(source.context, { frequency: 5.3 });
  const depth = new GainNode(source.context, { gain: 0 });
  depth.gain.setValueAtTime(0, start);
  depth.gain.linearRampToValueAtTime(rate * 0.008, start + 0.3);
  wave.connect(depth).connect(source.playbackRate);
  wave.start(start);
  wave.stop(start + length + 0.05);
}

/** Enters a started source that `playBuffer` didn't make, an oscillator or a loop, so that stop finds it. */
export const keepVoice = (
  graph: SoundGraph,
  source: AudioScheduledSourceNode,
  gain: GainNode,
  time: number,
): void => enter(graph, source, gain, time, false);

function enter(
  { voices }: SoundGraph,
  source: AudioScheduledSourceNode,
  gain: GainNode,
  time: number,
  isNote: boolean,
): void {
  const entry = { time, source, gain, isNote };
  voices.add(entry);
  source.addEventListener('ended', () => voices.delete(entry), { once: true });
}

/** When too many notes sound, those that began first fade away. */
function makeRoom({ context, voices, isTouch }: SoundGraph): void {
  const now = context.currentTime;
  const sounding = [...voices].filter(({ time, isNote }) => isNote && time <= now);
  const most = isTouch ? mostVoices.touch : mostVoices.other;
  for (const oldest of sounding.slice(0, Math.max(0, sounding.length - most))) {
    voices.delete(oldest);
    const { gain } = oldest.gain;
    const level = gain.value;
    gain.cancelScheduledValues(now);
    gain.setValueAtTime(level, now);
    gain.linearRampToValueAtTime(0, now + 0.04);
    oldest.source.stop(now + 0.05);
  }
}

/** Ends every source that has not begun. What sounds already rings out. */
export function stopUnstarted(
  { context, voices, listener }: SoundGraph,
  now: number = context.currentTime,
): void {
  listener?.({ kind: 'cut', time: now });
  for (const entry of voices) {
    if (entry.time <= now) continue;
    voices.delete(entry);
    entry.source.stop();
    entry.gain.disconnect();
  }
}
