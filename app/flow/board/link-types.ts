import { portOf } from '../playing/modulators';
import type { NodeRecord } from '../song/song-records';
import { isDevice, isModulator } from '../tables/device-names';
import type { LinkType } from '../tables/effect-names';

/** What a new link from one node to another does; null when there is nothing that it could do. */
export function linkTypeFor(from: NodeRecord, to: NodeRecord): LinkType | null {
  if (from.id === to.id || isModulator(to.part)) return null;
  if (isModulator(from.part)) return portOf(to) === null ? null : 'mod';
  return isDevice(to.part) ? 'feed' : 'sync';
}
