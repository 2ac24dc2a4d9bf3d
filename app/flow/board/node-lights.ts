import type { Band, NodePlay } from '../playing/band';
import { stepLength } from '../playing/bar-grid';
import type { NodeRecord } from '../song/song-records';

/** What the board knows of a node's playing, from one frame to the next. */
export interface NodeLight {
  play: NodePlay | undefined;
  /** The step that it is at, and since when. */
  step: number | null;
  since: number;
  /** When it was last struck. */
  struck: number;
}

/** Takes over what the node has played by now. True when it was struck since the last look. */
export function followNode(light: NodeLight, play: NodePlay | undefined, now: number): boolean {
  if (play !== light.play) {
    Object.assign(light, { play, step: null, since: Number.NEGATIVE_INFINITY });
  }
  if (!play) return false;
  let wasStruck = play.flash > 0;
  if (wasStruck) {
    light.struck = now;
    play.flash = 0;
  }
  for (const { time, step, isHeard } of play.steps) {
    if (time <= light.since || time > now) continue;
    Object.assign(light, { step, since: time });
    if (!isHeard) continue;
    light.struck = time;
    wasStruck = true;
  }
  return wasStruck;
}

export const newLight = (): NodeLight => ({
  play: undefined,
  step: null,
  since: Number.NEGATIVE_INFINITY,
  struck: Number.NEGATIVE_INFINITY,
});

/** Seconds after which nothing is left of a struck node's light. */
export const coolingTime = 1.5;

/** It lights up in a twentieth of a second and cools in one: nothing blinks in the corner of the eye. */
export function glowOf({ struck }: NodeLight, { vol }: NodeRecord, now: number): number {
  const since = now - struck;
  if (since < 0 || since > coolingTime) return 0;
  return Math.min(1, since / 0.05) * Math.exp(-since / 0.45) * (0.45 + 0.4 * vol);
}

/** How far the node is through its pattern, from 0 to 1; null while it doesn't play. */
export function turnOf(band: Band, light: NodeLight, node: NodeRecord, now: number): number | null {
  if (light.step === null || light.step >= node.len) return null;
  const share = Math.min(1, (now - light.since) / stepLength(band, node.div));
  return (light.step + share) / node.len;
}
