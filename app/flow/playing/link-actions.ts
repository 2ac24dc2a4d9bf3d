import { turnSteps } from '../composing/step-masks';
import { labStore } from '../song/device-choices';
import { bankSize } from '../song/grain-shapes';
import {
  byId,
  changeNode,
  usualWeight,
  type LinkRecord,
  type NodeRecord,
} from '../song/song-records';
import { openByHit } from '../sound/device-circuit';
import { deviceLinkTypes, labLinkTypes } from '../tables/effect-names';
import { barLength, onGrid, stepLength } from './bar-grid';
import { playOf, type SoundingBand } from './band';
import { markPlayed, markPulse } from './board-marks';
import { emitNote } from './play-note';
import { allowedAt, inRange, stepIn } from './sounding-pitches';

const deviceLinks: ReadonlySet<string> = new Set(deviceLinkTypes);
const labLinks: ReadonlySet<string> = new Set(labLinkTypes);

/** Whether a link acts this time. Its chance is no part of the song's own draws. */
function fires({ world }: SoundingBand, { type, p = 1 }: LinkRecord): boolean {
  if (deviceLinks.has(type)) return true;
  if (!labStore.get().links) return !labLinks.has(type);
  return p >= 1 || world.random() < p;
}

/** The links of a node that act now, each with its target as the links before left it. */
function* firing(band: SoundingBand, { id }: NodeRecord) {
  for (const link of band.song.get().links) {
    if (link.a !== id || !fires(band, link)) continue;
    const target = byId(band.song.get(), link.b);
    if (target) yield { link, target };
  }
}

/** What a node's note does to others. */
export function fireLinks(band: SoundingBand, node: NodeRecord, time: number): void {
  for (const { link, target } of firing(band, node)) {
    if (act(band, link, { node, target, time })) markPulse(band, link, time);
  }
}

interface Meeting {
  readonly node: NodeRecord;
  readonly target: NodeRecord;
  readonly time: number;
}

function act(
  band: SoundingBand,
  { type, w: strength = usualWeight }: LinkRecord,
  { node, target, time }: Meeting,
): boolean {
  const other = playOf(band, target.id);
  const canSound = !target.mute && target.inst !== 'flow';
  switch (type) {
    case 'pos':
      other.step = playOf(band, node.id).step % target.len;
      return true;
    case 'harm': {
      const { lastMidi } = playOf(band, node.id);
      return (
        canSound && lastMidi !== undefined && harmonise(band, { node, target, time }, lastMidi)
      );
    }
    case 'answer':
      if (canSound) {
        band.answers = [...band.answers, { id: target.id, time: time + barLength(band) / 2 }];
      }
      return canSound;
    case 'duck':
      other.duck = { time, length: barLength(band) / 4 };
      return true;
    case 'open':
      openByHit(band.sound, target.id, time, strength, barLength(band));
      return true;
    case 'feed':
      return band.sound.devices.byId.has(target.id);
    // These act when a pattern ends, and through what they move.
    case 'sync':
    case 'jump':
    case 'mod':
      return false;
  }
}

/** The target plays the next allowed note above. */
function harmonise(band: SoundingBand, { target, time }: Meeting, below: number): boolean {
  const midi = inRange(stepIn(below, 1, allowedAt(band, time)));
  const isHeard = emitNote(band, { node: target, time }, { force: true, midi, gain: 0.75 });
  if (isHeard) markPlayed(band, target, time, true);
  return isHeard;
}

/** What the end of a node's pattern does to others. */
export function wrapLinks(band: SoundingBand, node: NodeRecord, time: number): void {
  for (const { link, target } of firing(band, node)) {
    if (link.type === 'sync') {
      const other = playOf(band, target.id);
      other.step = 0;
      other.next = onGrid(band, time, stepLength(band, target.div));
    } else if (link.type === 'jump' && !target.sing) {
      band.song.set((song) => changeNode(song, target.id, jumped(band, target)));
    } else continue;
    markPulse(band, link, time);
  }
}

/** Another grain, and the pattern turned round. */
function jumped(
  { draws: { random } }: SoundingBand,
  { len, pat }: NodeRecord,
): Partial<NodeRecord> {
  const buf = Math.floor(random() * bankSize);
  const by = 1 + Math.floor(random() * (len - 1));
  return { buf, pat: turnSteps(pat, len, by) || 1 };
}
