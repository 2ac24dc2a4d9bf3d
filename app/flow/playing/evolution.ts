import { clamp } from '~/base/numbers';

import { motifVariant } from '../composing/motifs';
import { bankSize } from '../song/grain-shapes';
import { labStore } from '../song/device-choices';
import { changeNode, type NodeRecord, type SongState } from '../song/song-records';
import { allEffects, deviceLinkTypes, linkTypes } from '../tables/effect-names';
import { tripletDivisions } from '../tables/song-meters';
import { onGrid, stepLength } from './bar-grid';
import { playOf, type Band } from './band';

/** Changes one thing about a node that plays its own loop, or about a link. */
export function evolve(band: Band, node: NodeRecord): void {
  if (node.part || node.sing) return;
  const { draws } = band;
  const song = band.song.get();
  const change = (fields: Partial<NodeRecord>) => band.song.set(changeNode(song, node.id, fields));
  const chance = draws.random();
  if (chance < 0.38) change(newPattern(band, node));
  else if (chance < 0.58) change({ buf: Math.floor(draws.random() * bankSize) });
  else if (chance < 0.68) {
    const isTriplet = labStore.get().trip && draws.random() < 0.25;
    const div = draws.pick<number>(isTriplet ? tripletDivisions : [4, 8, 16, 32]);
    const play = playOf(band, node.id);
    play.next = onGrid(band, play.next, stepLength(band, div));
    change({ div });
  } else if (chance < 0.76) change({ fx: draws.pick(allEffects) });
  else if (chance < 0.82) change({ rev: !node.rev });
  else if (chance < 0.9 || chance >= 0.95 || song.links.length === 0) {
    change({ vol: clamp(node.vol + (draws.random() - 0.5) * 0.25, 0.25, 0.95) });
  } else band.song.set(withOtherLink(band, song));
}

function newPattern({ song, draws }: Band, node: NodeRecord): Pick<NodeRecord, 'len' | 'pat'> {
  const { motif, motifs } = song.get();
  if (motif && motifs.length > 0 && node.useMot) return motifVariant(motifs, draws);
  return { len: node.len, pat: node.pat ^ (1 << Math.floor(draws.random() * node.len)) || 1 };
}

const deviceLinks: ReadonlySet<string> = new Set(deviceLinkTypes);

function withOtherLink({ draws }: Band, song: SongState): SongState {
  const free = song.links.filter(({ type }) => !deviceLinks.has(type));
  if (free.length === 0) return song;
  const chosen = draws.pick(free);
  const type = draws.pick(linkTypes(labStore.get().links).filter((other) => other !== 'open'));
  const links = song.links.map((link) => (link === chosen ? { ...link, type } : link));
  return { ...song, links };
}
