import { bankSize } from '../song/grain-shapes';
import type { SongDraws } from '../song/song-draws';
import {
  addNode,
  changeNode,
  type NodeRecord,
  type SongState,
  type StepPattern,
} from '../song/song-records';
import type { Quirk } from '../tables/music-moods';
import { grainOfKind, isPicked, newNode, placeBeside, withOwnPattern } from './new-node';
import { spreadSteps } from './step-masks';

/** Changes one thing in a new song that its mood doesn't ask for. */
export const applyQuirk = (song: SongState, quirk: Quirk, draws: SongDraws): SongState =>
  quirks[quirk](song, draws);

const quirks: Readonly<Record<Quirk, (song: SongState, draws: SongDraws) => SongState>> = {
  revPiano(song, { pick }) {
    const piano =
      song.nodes.find(({ inst }) => inst === 'piano') ??
      (isPicked(song, 'piano')
        ? song.nodes.find(({ inst }) => inst !== 'flow' && inst !== 'drum' && inst !== 'noise')
        : undefined);
    if (!piano) return song;
    const div = pick([4, 8]);
    return changeNode(song, piano.id, { inst: 'piano', rev: true, fx: 'reverb', div, vol: 0.5 });
  },
  musicBoxDrop(song, draws) {
    if (!isPicked(song, 'box')) return song;
    const { random } = draws;
    const place = { x: 0.15 + random() * 0.7, y: 0.06 + random() * 0.12 };
    const step = () => 1 << Math.floor(random() * 16);
    const pat = step() | (random() < 0.5 ? step() : 0);
    const change = { inst: 'box', div: 8, fx: 'delay', vol: 0.4, rev: false } as const;
    return addLoop(song, draws, place, { len: 16, pat }, change);
  },
  raindrop(song, draws) {
    if (!isPicked(song, 'glitch')) return song;
    const { random } = draws;
    const place = { x: 0.1 + random() * 0.8, y: 0.05 + random() * 0.1 };
    const buf = grainOfKind(Math.floor(random() * bankSize), [0, 10, 1], song.seed);
    const pat = spreadSteps(16, 3 + Math.floor(random() * 3), Math.floor(random() * 16));
    const change = { inst: 'glitch', buf, div: 16, fx: 'delay', vol: 0.35, rev: false } as const;
    return addLoop(song, draws, place, { len: 16, pat }, change);
  },
  five(song, draws) {
    const node = anyNode(song, draws, ['flow']);
    if (!node) return song;
    const len = draws.pick([5, 7]);
    const pat = spreadSteps(len, 2 + Math.floor(draws.random() * 2), 0);
    return changeNode(song, node.id, withOwnPattern(node, { len, pat }));
  },
  grainOne(song, draws) {
    const node = anyNode(song, draws, ['flow', 'drum']);
    return node ? changeNode(song, node.id, { fx: 'grain', vol: Math.min(node.vol, 0.45) }) : song;
  },
  crushOne(song, draws) {
    const node = anyNode(song, draws, []);
    return node ? changeNode(song, node.id, { fx: 'crush' }) : song;
  },
  tapeSag: (song) => ({ ...song, M: { ...song.M, tape: Math.max(song.M.tape, 0.85) } }),
};

function anyNode(
  song: SongState,
  { pick }: SongDraws,
  except: readonly string[],
): NodeRecord | undefined {
  const nodes = song.nodes.filter(({ inst }) => !except.includes(inst));
  return nodes.length > 0 ? pick(nodes) : undefined;
}

/** Adds a node beside those that the mood drew. */
export const addLoop = (
  song: SongState,
  draws: SongDraws,
  place: { readonly x: number; readonly y: number },
  pattern: StepPattern,
  change: Partial<NodeRecord>,
): SongState =>
  addNode(song, {
    ...withOwnPattern(newNode(song, draws, place.x, place.y), pattern),
    x: placeBeside(song.nodes, place),
    ...change,
  });
