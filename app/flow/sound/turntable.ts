/** What a record keeps, in seconds. */
const memory = 6;
/** How many samples the needle stays behind the newest: reading between samples needs those around. */
const closest = 2;
const fastest = 8;

/** One channel: its last seconds, and what the last sample left behind. */
interface Groove {
  readonly samples: Float32Array;
  before: number;
  played: number;
}

/**
 * A record that what sounds is cut into as it passes. While a hand holds it, it plays its last seconds at the
 * speed of the hand, also backwards; after that the music goes on where it is by now.
 */
export class Turntable {
  readonly #length: number;
  readonly #grooves: readonly [Groove, Groove];
  /** How quickly speed follows the hand, and the record comes in and goes. */
  readonly #inertia: number;
  readonly #comeIn: number;
  readonly #goOut: number;
  #next = 0;
  /** Samples between the newest and the needle. */
  #lag = closest;
  #isHeld = false;
  #speed = 1;
  #wantedSpeed = 1;
  /** From 0 for the music to 1 for the record. */
  #mix = 0;
  #level = 0;

  constructor(sampleRate: number) {
    this.#length = Math.floor(memory * sampleRate);
    const groove = () => ({ samples: new Float32Array(this.#length), before: 0, played: 0 });
    this.#grooves = [groove(), groove()];
    const within = (seconds: number) => 1 - Math.exp(-1 / (sampleRate * seconds));
    [this.#inertia, this.#comeIn, this.#goOut] = [within(0.022), within(0.004), within(0.07)];
  }

  hold(isHeld: boolean): void {
    if (isHeld && this.#mix < 0.001) [this.#lag, this.#speed] = [closest, 1];
    if (!isHeld) this.#wantedSpeed = 1;
    this.#isHeld = isHeld;
  }

  /** 1 is the usual speed; below 0 it runs backwards. */
  turn(speed: number): void {
    if (this.#isHeld) this.#wantedSpeed = Math.min(fastest, Math.max(-fastest, speed));
  }

  /** Cuts a block and plays what is to be heard instead. Without a second input both channels get the first. */
  play(
    [left, right = left]: readonly Float32Array[],
    outputs: readonly Float32Array[],
    frames: number,
  ): void {
    for (let frame = 0; frame < frames; frame += 1) {
      const inputs = [left?.[frame] ?? 0, right?.[frame] ?? 0] as const;
      const newest = this.#next;
      this.#grooves[0].samples[newest] = inputs[0];
      this.#grooves[1].samples[newest] = inputs[1];
      this.#next = (newest + 1) % this.#length;
      const isScratched = this.#move();
      for (const channel of [0, 1] as const) {
        const output = outputs[channel];
        if (!output) continue;
        const input = inputs[channel];
        output[frame] = isScratched
          ? input + (this.#read(this.#grooves[channel], newest) - input) * this.#mix
          : input;
      }
    }
  }

  /** One sample on. False while nobody hears the record. */
  #move(): boolean {
    this.#mix += this.#isHeld ? (1 - this.#mix) * this.#comeIn : -this.#mix * this.#goOut;
    if (this.#mix < 0.0001 && !this.#isHeld) return false;
    this.#speed += (this.#wantedSpeed - this.#speed) * this.#inertia;
    this.#lag = Math.min(this.#length - 4, Math.max(closest, this.#lag + 1 - this.#speed));
    // A slow record is soft.
    this.#level += (Math.min(1, 1.6 * Math.abs(this.#speed)) - this.#level) * this.#inertia;
    return true;
  }

  #read(groove: Groove, newest: number): number {
    const place = newest - this.#lag + this.#length;
    const whole = Math.floor(place);
    const value = between(groove.samples, whole, place - whole);
    // A record that stands still gives nothing, wherever the needle lies.
    groove.played = value - groove.before + 0.995 * groove.played;
    groove.before = value;
    return groove.played * this.#level;
  }
}

/** The curve through four samples, between the second and the third. */
function between(samples: Float32Array, place: number, part: number): number {
  const at = (index: number) => samples[(place + index) % samples.length] ?? 0;
  const [a, b, c, d] = [at(-1), at(0), at(1), at(2)];
  return (
    b + 0.5 * part * (c - a + part * (2 * a - 5 * b + 4 * c - d + part * (3 * (b - c) + d - a)))
  );
}
