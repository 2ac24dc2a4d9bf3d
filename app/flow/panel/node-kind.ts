import type { Board } from '../board/board';
import { makeDrums } from '../composing/drum-patterns';
import { followLines } from '../composing/line-nodes';
import { barSteps, everyStep } from '../composing/step-masks';
import { renderNotes } from '../playing/notes-ahead';
import { byId, changeNode, type NodeRecord, type SongRole } from '../song/song-records';
import { boardOf, pushUndo } from '../song/song-undo';
import { moveToGrid } from './panel-edits';

export type NodeKind = SongRole | 'loop';

export const kindOf = ({ sing }: NodeRecord): NodeKind => sing ?? 'loop';

/** Makes a node a player of the song's band, or a loop again, which then has its old rhythm. */
export function setNodeKind(board: Board, node: NodeRecord, kind: NodeKind): void {
  if (kindOf(node) === kind) return;
  const { band } = board;
  const before = band.song.get();
  const drumPat =
    kind === 'drums' && !before.drumPat ? makeDrums(before, before.drumStyle, band.draws) : null;
  pushUndo(band, { ...boardOf(before), ...(drumPat && { drumPat: null }) });
  const change = kind === 'loop' ? asLoop(node) : asPlayer(node, kind, barSteps(before));
  band.song.set((song) =>
    followLines(changeNode({ ...song, ...(drumPat && { drumPat }) }, node.id, change)),
  );
  moveToGrid(band, node.id, byId(band.song.get(), node.id)?.div ?? node.div);
  renderNotes(band);
}

const asLoop = (node: NodeRecord): Partial<NodeRecord> => ({
  ...node.loopWas,
  inst: instrumentOf(node),
  sing: undefined,
  singAuto: undefined,
  loopWas: undefined,
});

function asPlayer(node: NodeRecord, kind: SongRole, bar: number): Partial<NodeRecord> {
  const { sing, len, pat, div, loopWas } = node;
  const inst = instrumentOf(node);
  const rhythm = sing ? loopWas : { len, pat, div };
  return {
    sing: kind,
    singAuto: null,
    loopWas: rhythm && { ...rhythm, inst },
    div: 16,
    len: bar,
    pat: everyStep(bar),
    arp: false,
    inst: kind === 'drums' ? 'drum' : inst,
  };
}

/** Drums and bass have an instrument of the song. Whoever was one of them only for a while has their own again. */
const instrumentOf = ({ sing, inst, loopWas }: NodeRecord): NodeRecord['inst'] =>
  (sing === 'drums' || sing === 'bass') && loopWas ? loopWas.inst : inst;
