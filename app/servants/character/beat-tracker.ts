import { clamp } from '~/base/numbers';

/** The tempos that people move to, in beats a minute. */
const [slowest, fastest, usual] = [60, 180, 120];
const memory = 6;
const tuneEvery = 0.5;
/** Below this loudness there is no music. */
const silence = 0.004;
/** So many agreeing measurements make a tempo steady. */
const steadyAfter = 6;
/** So many agreeing ones replace it. */
const replacedAfter = 3;
/** Tempos that are easily taken for one another. */
const kindred = [2, 1 / 2, 4, 1 / 4, 3 / 2, 2 / 3];

const isNear = (one: number, other: number): boolean => Math.abs(one - other) <= other * 0.1;
const kinship = (one: number, other: number): number | undefined =>
  kindred.find((ratio) => Math.abs(Math.log2(one / other / ratio)) <= 0.06);
const sumOf = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0);

/** Follows tempo and beats of music by how suddenly it grows louder, 50 times a second. Times are in seconds. */
export class BeatTracker {
  period = 0.5;
  /** When the last beat was; -1 before the first. */
  beatAt = -1;
  count = 0;
  /** How clear the beat is, and how loud the music, from 0 to 1. */
  confidence = 0;
  level = 0;

  #onsets: number[] = [];
  #times: number[] = [];
  #spacing = 0.02;
  #tunedAt = -1;
  #nextBeat = -1;
  #loudness = 0;
  #peak = 0.02;
  #steady = 0;
  #candidate = 0;
  #candidateCount = 0;
  #isMeasured = false;

  /** Takes in how much louder the music has become, and how loud it is. True when a beat falls due. */
  push(flux: number, rms: number, time: number): boolean {
    this.#onsets.push(Math.max(0, flux));
    this.#times.push(time);
    while (time - (this.#times[0] ?? time) > memory) {
      this.#onsets.shift();
      this.#times.shift();
    }
    this.#loudness += (rms - this.#loudness) * 0.15;
    this.#peak = Math.max(this.#loudness, this.#peak * 0.9995, 0.02);
    this.level = Math.min(1, this.#loudness / this.#peak);
    const isSilent = this.#loudness < silence;
    if (time - this.#tunedAt >= tuneEvery) {
      this.#tunedAt = time;
      if (!isSilent) this.#tune();
    }
    if (isSilent) {
      this.confidence *= 0.9;
      this.#steady = 0;
      this.#isMeasured = false;
    } else this.#hearOnset();

    if (this.#nextBeat < 0 || time < this.#nextBeat) return false;
    this.beatAt = this.#nextBeat;
    this.#nextBeat += this.period;
    if (this.#nextBeat < time) this.#nextBeat = time + this.period;
    this.count++;
    return true;
  }

  /** How much of the current beat is over, from 0 to 1. */
  phase(time: number): number {
    if (this.beatAt < 0) return 0;
    return clamp((time - this.beatAt) / this.period, 0, 1);
  }

  /** The sample before the last one may be a peak that stands out. It pulls the next beat towards itself. */
  #hearOnset(): void {
    const [before = 0, peak = 0, after = 0] = this.#onsets.slice(-3);
    if (this.#onsets.length < 3 || peak <= before || peak < after) return;
    const recent = this.#onsets.slice(-Math.max(10, Math.round(1 / this.#spacing)));
    const mean = sumOf(recent) / recent.length;
    const deviation = Math.sqrt(sumOf(recent.map((value) => (value - mean) ** 2)) / recent.length);
    if (peak <= mean + 1.5 * deviation + 0.000_001) return;
    const time = this.#times.at(-2) ?? 0;
    if (this.#nextBeat < 0) {
      this.beatAt = time;
      this.#nextBeat = time + this.period;
      return;
    }
    const late = time - (this.#nextBeat - this.period);
    const early = time - this.#nextBeat;
    const error = Math.abs(late) < Math.abs(early) ? late : early;
    if (Math.abs(error) < 0.3 * this.period) this.#nextBeat += 0.3 * error;
  }

  /** Measures the tempo: the distance at which the last seconds are most like themselves. */
  #tune(): void {
    const count = this.#onsets.length;
    const span = (this.#times.at(-1) ?? 0) - (this.#times[0] ?? 0);
    if (count < 30 || span < 3) return;
    this.#spacing = span / (count - 1);
    const onsets = smoothed(this.#onsets);
    const energy = sumOf(onsets.map((value) => value ** 2));
    if (energy <= 1e-12) {
      this.confidence *= 0.8;
      return;
    }
    const shortest = Math.floor(60 / fastest / this.#spacing);
    const longest = Math.ceil(60 / slowest / this.#spacing);
    const last = Math.min(2 * longest + 1, count - Math.round(1 / this.#spacing));
    const likeness = Array.from({ length: last + 1 }, (_, lag) => {
      let sum = 0;
      for (let at = lag; at < count; at++) sum += (onsets[at] ?? 0) * (onsets[at - lag] ?? 0);
      return (sum / energy) * (count / (count - lag));
    });
    const at = (lag: number): number => likeness[lag] ?? 0;

    let best = 0;
    let bestScore = -Infinity;
    for (let lag = Math.max(1, shortest); lag <= Math.min(longest, last); lag++) {
      if (at(lag) < at(lag - 1) || at(lag) < at(lag + 1)) continue;
      const octaves = Math.log2(60 / (lag * this.#spacing) / usual);
      const score = at(lag) * Math.exp(-0.5 * (octaves / 0.9) ** 2);
      if (score > bestScore) [best, bestScore] = [lag, score];
    }
    const atDouble = Math.max(at(2 * best - 1), at(2 * best), at(2 * best + 1));
    const clarity = best === 0 ? 0 : Math.max(0, Math.min(at(best), atDouble));
    this.confidence += (Math.min(1, 2.2 * clarity) - this.confidence) * 0.35;
    if (clarity < 0.12) return;
    this.#follow((best + summit(at(best - 1), at(best), at(best + 1))) * this.#spacing);
  }

  #follow(measured: number): void {
    const isSteady = this.#steady >= steadyAfter;
    const related = kinship(measured, this.period);
    const period = isSteady && related !== undefined ? measured / related : measured;
    if (isNear(period, this.period)) {
      this.period += (period - this.period) * 0.35;
      this.#steady++;
      this.#candidate = 0;
      this.#candidateCount = 0;
      return;
    }
    if (this.#candidate > 0 && isNear(period, this.#candidate)) this.#candidateCount++;
    else {
      this.#candidate = period;
      this.#candidateCount = 1;
    }
    const isProtected = isSteady || (this.#isMeasured && related !== undefined);
    if (isProtected && this.#candidateCount < replacedAfter) return;
    this.period = period;
    this.#isMeasured = true;
    this.#steady = 0;
    this.#candidate = 0;
    this.#candidateCount = 0;
  }
}

/** The values with their neighbours mixed in, around 0. */
function smoothed(values: readonly number[]): readonly number[] {
  const soft = values.map(
    (value, at) => ((values[at - 1] ?? value) + 2 * value + (values[at + 1] ?? value)) / 4,
  );
  const mean = sumOf(soft) / soft.length;
  return soft.map((value) => value - mean);
}

/** How far beside the highest of three values a curve through them has its top. */
function summit(left: number, centre: number, right: number): number {
  const bend = left - 2 * centre + right;
  return bend === 0 ? 0 : clamp((0.5 * (left - right)) / bend, -0.5, 0.5);
}

/** Turns beats into an even movement that never jumps. */
export class GrooveClock {
  /** Counts beats. */
  #position = 0;

  step(tracker: BeatTracker, time: number, dt: number): { bounce: number; swing: number } {
    if (tracker.beatAt >= 0) {
      this.#position += dt / tracker.period;
      const difference = tracker.count + tracker.phase(time) - this.#position;
      // Swinging to the other side takes two beats, so only the nearest even number can be left out.
      const shortest = difference - 2 * Math.round(difference / 2);
      this.#position += shortest * (1 - Math.exp(-2 * dt));
    }
    const bounce = (0.5 + 0.5 * Math.cos(2 * Math.PI * this.#position)) ** 2;
    return { bounce, swing: Math.cos(Math.PI * this.#position) };
  }
}
