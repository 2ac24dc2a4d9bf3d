import { createMix } from './cue-mix';
import type { VoicePlan } from './voice-plan';

/** A cue as stereo sound. */
interface CuePcm {
  readonly sampleRate: number;
  /** Seconds. */
  readonly duration: number;
  readonly left: Float32Array<ArrayBuffer>;
  readonly right: Float32Array<ArrayBuffer>;
  /** The largest sample, whatever its sign. */
  readonly peak: number;
}

/** Computes a cue's sound. The same plan and rate always give the same samples, noise included. */
export function renderCuePcm(plan: VoicePlan, sampleRate = 44100): CuePcm {
  const frames = countFrames(plan, sampleRate);
  const left = new Float32Array(frames);
  const right = new Float32Array(frames);
  const channels = [left, right];
  const sampleAt = createMix(plan, sampleRate);
  for (let frame = 0; frame < frames; frame++) {
    const time = frame / sampleRate;
    const sample = sampleAt(time);
    // Equally loud wherever it stands.
    const angle = ((placeAt(plan, time) + 1) * Math.PI) / 4;
    left[frame] = sample * Math.cos(angle);
    right[frame] = sample * Math.sin(angle);
  }
  if (!plan.loop) {
    for (const channel of channels) {
      addEcho(channel, plan.echo, sampleRate);
      fadeOut(channel, sampleRate);
    }
  }
  const gain = Math.min(2.2, targetPeak(plan) / peakOf(channels));
  for (const channel of channels) scaleFrom(channel, 0, () => gain);
  return { sampleRate, duration: frames / sampleRate, left, right, peak: peakOf(channels) };
}

function countFrames({ notes, loop, duration, cue, pack, echo }: VoicePlan, rate: number): number {
  if (loop) return Math.max(1, Math.round(duration * rate));
  const end = Math.max(0, ...notes.map(({ at, length }) => at + length));
  const body = Math.min(duration, end + (pack === 'zen' ? 0.12 : 0.06));
  const tail = (cue === 'typing' ? 0.048 : 0.024) + 1.6 * echo;
  return Math.max(1, Math.round((body + tail) * rate));
}

/** From -1 (left) to 1 (right). A loop comes back to where it began, so that its ends meet. */
function placeAt({ duration, loop, panFrom, panTo }: VoicePlan, time: number): number {
  const part = Math.min(1, time / Math.max(duration, 0.001));
  const way = loop ? (1 - Math.cos(2 * Math.PI * part)) / 2 : part;
  return panFrom + (panTo - panFrom) * way;
}

/** Every repeat is itself repeated. */
function addEcho(channel: Float32Array, echo: number, rate: number): void {
  if (echo <= 0) return;
  const delay = Math.floor((0.035 + 0.38 * echo) * rate);
  const gain = Math.min(0.22, 1.65 * echo);
  for (let frame = delay; frame < channel.length; frame++) {
    channel[frame] = (channel[frame] ?? 0) + gain * (channel[frame - delay] ?? 0);
  }
}

function fadeOut(channel: Float32Array, rate: number): void {
  const last = channel.length - 1;
  const length = Math.min(channel.length, Math.round(0.028 * rate));
  scaleFrom(
    channel,
    channel.length - length,
    (frame) => Math.sin(((Math.PI / 2) * (last - frame)) / Math.max(1, length - 1)) ** 2,
  );
}

function scaleFrom(
  channel: Float32Array,
  start: number,
  factorAt: (frame: number) => number,
): void {
  for (let frame = start; frame < channel.length; frame++) {
    channel[frame] = (channel[frame] ?? 0) * factorAt(frame);
  }
}

/** How loud a cue is made at most, before its volume. */
function targetPeak({ pack, cue, loop }: VoicePlan): number {
  const isZen = pack === 'zen';
  if (cue === 'typing') return isZen ? 0.15 : 0.28;
  if (loop) return isZen ? 0.18 : 0.32;
  if (cue === 'hover') return isZen ? 0.15 : 0.3;
  return isZen ? 0.28 : 0.42;
}

function peakOf(channels: readonly Float32Array[]): number {
  let peak = 0;
  for (const channel of channels) {
    for (const sample of channel) peak = Math.max(peak, Math.abs(sample));
  }
  return peak;
}
