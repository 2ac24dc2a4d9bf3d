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
export function voice(
  graph: SoundGraph,
  buffer: AudioBuffer,
  when: number,
  rate: number,
  gain: number,
  destination: AudioNode,
  { offset = 0, duration = 0, glide = 0, vib = false, loop }: VoiceOptions = {},
): { readonly src: AudioBufferSourceNode; readonly gn: GainNode } {
  const { context } = graph;
  const start = Math.max(when, context.currentTime);
  const length = duration || (buffer.duration - offset) / rate;
  const src = new AudioBufferSourceNode(context, { buffer, playbackRate: rate });
  const gn = new GainNode(context, { gain: duration ? 0 : gain });
  src.connect(gn).connect(destination);
  if (loop) [src.loop, src.loopStart, src.loopEnd] = [true, ...loop];

  if (glide) {
    src.playbackRate.setValueAtTime(rate * glide, start);
    src.playbackRate.exponentialRampToValueAtTime(rate, start + 0.09);
  }
  if (vib) addVibrato(src, rate, start, length);
  if (duration) {
    gn.gain.setValueAtTime(0, start);
    gn.gain.linearRampToValueAtTime(gain, start + Math.min(0.004, 0.3 * duration));
    gn.gain.setValueAtTime(gain, start + 0.7 * duration);
    gn.gain.linearRampToValueAtTime(0, start + duration);
  }
  src.start(start, offset);
  src.stop(start + length + (duration ? 0.01 : 0.02));
  enter(graph, src, gn, start, true);
  tellSampled(graph, buffer, destination, { k: 'v', t: start, rate, gain, offset, duration, loop });
  makeRoom(graph);
  return { src, gn };
}

function addVibrato(src: AudioBufferSourceNode, rate: number, start: number, length: number): void {
  const wave = new OscillatorNode(src.context, { frequency: 5.3 });
  const depth = new GainNode(src.context, { gain: 0 });
  depth.gain.setValueAtTime(0, start);
  depth.gain.linearRampToValueAtTime(rate * 0.008, start + 0.3);
  wave.connect(depth).connect(src.playbackRate);
  wave.start(start);
  wave.stop(start + length + 0.05);
}

/** Enters a started source that `voice` didn't make, an oscillator or a loop, so that stop finds it. */
export const keepVoice = (
  graph: SoundGraph,
  src: AudioScheduledSourceNode,
  gain: GainNode,
  t: number,
): void => enter(graph, src, gain, t, false);

function enter(
  { voices }: SoundGraph,
  src: AudioScheduledSourceNode,
  gain: GainNode,
  t: number,
  isNote: boolean,
): void {
  const entry = { t, src, gain, isNote };
  voices.add(entry);
  src.addEventListener('ended', () => voices.delete(entry), { once: true });
}

/** When too many notes sound, those that began first fade away. */
function makeRoom({ context, voices, isTouch }: SoundGraph): void {
  const now = context.currentTime;
  const sounding = [...voices].filter(({ t, isNote }) => isNote && t <= now);
  const most = isTouch ? mostVoices.touch : mostVoices.other;
  for (const oldest of sounding.slice(0, Math.max(0, sounding.length - most))) {
    voices.delete(oldest);
    const { gain } = oldest.gain;
    const level = gain.value;
    gain.cancelScheduledValues(now);
    gain.setValueAtTime(level, now);
    gain.linearRampToValueAtTime(0, now + 0.04);
    oldest.src.stop(now + 0.05);
  }
}

/** Ends every source that has not begun. What sounds already rings out. */
export function stopUnstarted(
  { context, voices, listener }: SoundGraph,
  now: number = context.currentTime,
): void {
  listener?.({ k: 'cut', t: now });
  for (const entry of voices) {
    if (entry.t <= now) continue;
    voices.delete(entry);
    entry.src.stop();
    entry.gain.disconnect();
  }
}
