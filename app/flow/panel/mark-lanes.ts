import { namesIn } from '../composing/table-names';
import { tapSound } from '../playing/tap-sound';
import { byId, type NodeRecord } from '../song/song-records';
import {
  articulationMarks,
  dynamicLevels,
  hairpinMarks,
  ornamentMarks,
  playingMarks,
} from '../tables/playing-marks';
import { fermataDrawing } from '../tables/score-drawings';
import type { Chip, Lane, ShownNode } from './node-lanes';
import { editNode } from './panel-edits';

/** How the node's notes are to be played, in the marks of a score. */
export function markLanes({ board, node }: ShownNode): Lane[] {
  const { id, dyn, art, hair, ferm, orn } = node;
  const edit = (change: Partial<NodeRecord>) => () => editNode(board, id, change);
  const none = (help: string, isOn: boolean, choose: () => void): Chip => ({
    text: '—',
    help,
    isOn,
    choose,
  });
  const setLevel = (level: typeof dyn) => () => {
    editNode(board, id, { dyn: level });
    const changed = byId(board.band.song.get(), id);
    if (changed) tapSound(board.band, changed);
  };
  return [
    {
      label: '셈여림',
      look: 'marks',
      chips: [
        none('음량 밀대대로', !dyn, setLevel(undefined)),
        ...namesIn(dynamicLevels).map((level) => ({
          text: level,
          help: `${level} — 세기 ${Math.round(100 * dynamicLevels[level])}`,
          isOn: dyn === level,
          choose: setLevel(level),
        })),
      ],
    },
    {
      label: '치는 법',
      look: 'marks',
      chips: [
        none('그대로', !art, edit({ art: undefined })),
        ...namesIn(articulationMarks).map((mark) => ({
          text: articulationMarks[mark].symbol,
          help: articulationMarks[mark].help,
          isOn: art === mark,
          choose: edit({ art: mark }),
        })),
      ],
    },
    {
      label: '점점',
      look: 'marks',
      chips: [
        none('그대로', !hair, edit({ hair: undefined })),
        ...namesIn(hairpinMarks).map((mark) => ({
          text: hairpinMarks[mark].symbol,
          help: hairpinMarks[mark].help,
          isOn: hair === mark,
          choose: edit({ hair: mark }),
        })),
      ],
    },
    {
      label: '늘임',
      look: 'marks',
      chips: [
        none('그대로', !ferm, edit({ ferm: undefined })),
        {
          text: '페르마타',
          drawing: fermataDrawing,
          help: '페르마타 — 악절 끝 마디의 마지막 음을 끝까지 울린다',
          isOn: ferm === true,
          choose: edit({ ferm: true }),
        },
      ],
    },
    {
      label: '꾸밈',
      look: 'marks',
      chips: [
        none('그대로', !orn, edit({ orn: undefined })),
        ...namesIn(ornamentMarks).map((mark) => ({
          text: ornamentMarks[mark].symbol,
          help: ornamentMarks[mark].help,
          isOn: orn === mark,
          choose: edit({ orn: mark }),
        })),
      ],
    },
    {
      label: '울림',
      look: 'marks',
      isMany: true,
      chips: namesIn(playingMarks).map((mark) => ({
        text: playingMarks[mark].symbol,
        help: playingMarks[mark].help,
        isOn: node[mark] === true,
        choose: edit({ [mark]: node[mark] ? undefined : true }),
      })),
    },
  ];
}
