import { modulo } from '../harmony/pitch-sets';
import type { HandMove } from '../sound/scratch-processor';

const fullTurn = 2 * Math.PI;
/** A record turns 33⅓ times a minute: one turn in so many ms. */
export const turnTime = 1800;
/** A hand that hasn't moved for so many ms holds the record still. */
const restTime = 50;

/** A hand on the record. Angles are in radians, clockwise; times in ms. */
export class RecordHand {
  readonly #send: (move: HandMove) => void;
  #angle = 0;
  #time = 0;
  #rate = 1;
  #rest: ReturnType<typeof setTimeout> | undefined;

  constructor(send: (move: HandMove) => void) {
    this.#send = send;
  }

  take(angle: number, time: number): void {
    clearTimeout(this.#rest);
    [this.#angle, this.#time, this.#rate] = [angle, time, 1];
    this.#send({ hold: true });
  }

  /** Turns the record the shorter way to an angle, and gives the part of a turn that this was. */
  turnTo(angle: number, time: number): number {
    const turned = (modulo(angle - this.#angle + Math.PI, fullTurn) - Math.PI) / fullTurn;
    const speed = (turned * turnTime) / Math.max(1, time - this.#time);
    [this.#angle, this.#time] = [angle, time];
    this.#turn(0.4 * this.#rate + 0.6 * speed);
    clearTimeout(this.#rest);
    this.#rest = setTimeout(() => this.#turn(0), restTime);
    return turned;
  }

  /** A flick by a part of a turn, for those who have no pointer. */
  flick(turns: number, time: number): number {
    this.#time = Math.min(this.#time, time - restTime);
    return this.turnTo(this.#angle + turns * fullTurn, time);
  }

  letGo(): void {
    clearTimeout(this.#rest);
    this.#send({ hold: false });
  }

  #turn(rate: number): void {
    this.#rate = rate;
    this.#send({ rate });
  }
}
