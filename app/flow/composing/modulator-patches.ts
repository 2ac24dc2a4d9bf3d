import { clamp } from '~/base/numbers';

import { memberAt } from '../harmony/weighted-choice';
import type { LabFlags } from '../song/device-choices';
import type { SongDraws } from '../song/song-draws';
import { addNode, type LinkRecord, type NodeRecord, type SongState } from '../song/song-records';
import { barsOfWave, type PartId } from '../tables/device-names';
import { partShape, placeBeside, plainNode } from './new-node';
import { everyStep, stepsOf } from './step-masks';

type Patch = (song: SongState, draws: SongDraws) => SongState | undefined;

/** Gives a new song one or two modulators that already move something. */
export function addModulators(song: SongState, draws: SongDraws, lab: LabFlags): SongState {
  if (!lab.ctrl) return song;
  let left = draws.random() < 0.6 ? 1 : 2;
  const order = [breath, dice, sweep]
    .map((patch) => ({ patch, place: draws.random() }))
    .sort((a, b) => a.place - b.place);
  let next = song;
  for (const { patch } of order) {
    const patched = left > 0 ? patch(next, draws) : undefined;
    if (!patched) continue;
    next = patched;
    left -= 1;
  }
  return next;
}

/** Something that lasts grows and fades, very slowly. */
const breath: Patch = (song, draws) => {
  const targets = song.nodes.filter(hasVolume);
  const lasting = targets.filter(
    ({ sing, inst }) =>
      sing === 'pad' || sing === 'chord' || inst === 'flow' || inst === 'pad' || inst === 'bowl',
  );
  const target = pickFrom(lasting.length > 0 ? lasting : targets, draws);
  if (!target) return undefined;
  const y = heightOfPeriod(draws.random() < 0.5 ? 8 : 16);
  return addPart(song, draws, target, 'lfo', { y }, { type: 'mod', w: 0.45 });
};

/** A busy node is now louder and now softer, beat by beat. */
const dice: Patch = (song, draws) => {
  const target = pickFrom(
    song.nodes.filter(hasVolume).filter(({ sing, inst, pat, len }) => {
      const isBusy = inst !== 'flow' && stepsOf(pat, len).length >= 4;
      return sing === 'lead' || (!sing && isBusy);
    }),
    draws,
  );
  const change = { y: 0.4, len: 16, div: 16, pat: 0x11_11 };
  return target && addPart(song, draws, target, 'rand', change, { type: 'mod', w: 0.35 });
};

/** A filter that opens and closes behind a node. */
const sweep: Patch = (song, draws) => {
  const target = pickFrom(
    song.nodes.filter(({ part, sing, inst }) => !part && !sing && inst !== 'flow'),
    draws,
  );
  if (!target) return undefined;
  const y = 0.3 + 0.2 * draws.random();
  const filtered = addPart(song, draws, target, 'filter', { y }, { type: 'feed', w: 0.7 });
  const filter = memberAt(filtered.nodes, filtered.nodes.length - 1);
  const period = heightOfPeriod(draws.random() < 0.5 ? 2 : 4);
  return addPart(filtered, draws, filter, 'lfo', { y: period }, { type: 'mod', w: 0.6 });
};

const hasVolume = ({ part, sing }: NodeRecord): boolean => !part && sing !== 'drums';

const pickFrom = (nodes: readonly NodeRecord[], { pick }: SongDraws): NodeRecord | undefined =>
  nodes.length > 0 ? pick(nodes) : undefined;

/** Where an oscillator stands whose wave lasts so many bars. */
const heightOfPeriod = (bars: (typeof barsOfWave)[number]): number =>
  (barsOfWave.indexOf(bars) + 0.5) / barsOfWave.length;

/** Adds a device or a modulator beside a node. Devices are fed by the node, modulators move it. */
function addPart(
  song: SongState,
  draws: SongDraws,
  { id, x }: NodeRecord,
  part: PartId,
  change: Pick<NodeRecord, 'y'> & Partial<NodeRecord>,
  link: Pick<LinkRecord, 'type' | 'w'>,
): SongState {
  const beside = clamp(x <= 0.5 ? x + 0.11 : x - 0.11, 0.04, 0.96);
  const y = clamp(change.y, 0.06, 0.94);
  const steps = { len: 8, pat: everyStep(8), div: 8 };
  const plain = plainNode(song, draws, beside, y);
  const place = { x: placeBeside(song.nodes, { x: beside, y }), y };
  const node = { ...plain, ...partShape(part), ...steps, ...change, ...place };
  const [a, b] = link.type === 'feed' ? [id, node.id] : [node.id, id];
  const { len, pat } = node;
  const next = addNode(song, { ...node, free: { len, pat } });
  return { ...next, links: [...next.links, { a, b, ...link }] };
}
