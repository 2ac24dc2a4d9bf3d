import type { Drawing } from '~/ui/icon-drawings';

import type { Board } from '../board/board';
import type { LabFlags } from '../song/device-choices';
import type { SongPlan } from '../song/song-events';
import type { NodeRecord, SongState } from '../song/song-records';
import type { KindColour } from '../tables/kind-colours';

/** One choice of a lane. */
export interface Chip {
  readonly text: string;
  readonly help?: string;
  /** Shown in place of the text, which then is its name. */
  readonly drawing?: Drawing;
  readonly colour?: KindColour;
  readonly isOn: boolean;
  readonly choose: () => void;
}

/** One thing that is set of a node, with all that it may be. */
export interface Lane {
  readonly label: string;
  readonly chips: readonly Chip[];
  /** Side by side in one box, as chips that wrap, as marks of a score, or as small pictures below a title. */
  readonly look: 'box' | 'chips' | 'marks' | 'pictures';
  /** Each chip is on or off by itself. */
  readonly isMany?: boolean;
  /** Words before the chips. */
  readonly words?: string;
  /** Words after them: what the chosen one means. */
  readonly chosenWords?: string;
  readonly help?: string;
}

/** What the panel of a node is drawn from. */
export interface ShownNode {
  readonly board: Board;
  readonly song: SongState;
  readonly node: NodeRecord;
  readonly lab: LabFlags;
  /** What the band plays, once it plays. */
  readonly plan: SongPlan | null;
}
