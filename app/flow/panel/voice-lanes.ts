import { hasComposedBass } from '../composing/accompaniment';
import { drumsFor } from '../composing/drum-patterns';
import { growthWords } from '../composing/melody-phrases';
import { namesIn } from '../composing/table-names';
import { readTheme, themeText } from '../song/song-theme';
import { drumKitNames, drumStyleNames } from '../tables/drum-names';
import { instrumentDrawings } from '../tables/instrument-drawings';
import { bassInstrumentNames, instrumentNames } from '../tables/instrument-names';
import type { Lane, ShownNode } from './node-lanes';
import { editSong, editSound } from './panel-edits';

const growthNames = new Map<string, string>(Object.entries(growthWords));

/** The theme of the melody, and what the song makes of it. */
export function themeLanes({ board, song, plan }: ShownNode): Lane[] {
  const { theme } = song;
  const hold = () => {
    const next = theme ? null : readTheme(plan?.theme);
    editSong(board, { theme }, { theme: next });
  };
  const lanes: Lane[] = [
    {
      label: '주제',
      look: 'chips',
      isMany: true,
      words: themeText(theme ?? plan?.theme ?? null) || '재생하면 지어진다',
      chips: [
        {
          text: theme ? '고정됨' : '고정',
          help: '이 주제를 붙잡아 둔다 — 진행, 새 곡이 바뀌어도 이 주제로 변주한다',
          isOn: theme !== null,
          choose: hold,
        },
      ],
    },
  ];
  if (plan) {
    lanes.push({
      label: '전개',
      look: 'chips',
      words: `A ${growthNames.get(plan.growth.onward)}, B ${growthNames.get(plan.growth.opposite)}`,
      help: 'A 를 키우는 법, B 가 맞서는 법 — 새 진행마다 다시 뽑는다',
      chips: [],
    });
  }
  return lanes;
}

const bassModeNames = { pattern: '리듬', changes: '바뀔 때', pedal: '페달', rest: '쉼' } as const;

/** What the node sounds like. Drums and bass are set for the whole song. */
export function voiceLanes({ board, song, node }: ShownNode): Lane[] {
  if (node.sing === 'drums') {
    const { drumStyle, drumPat, drumFeel, drumKit } = song;
    return [
      {
        label: '드럼',
        look: 'chips',
        chips: namesIn(drumStyleNames).map((style) => ({
          text: drumStyleNames[style],
          isOn: style === drumStyle,
          choose: () =>
            editSong(
              board,
              { drumStyle, drumPat, drumFeel },
              {
                drumStyle: style,
                drumPat: drumsFor(song, style, board.band.draws),
                drumFeel: 'full',
              },
            ),
        })),
      },
      {
        label: '한 벌',
        look: 'chips',
        chips: (['', ...namesIn(drumKitNames)] as const).map((kit) => ({
          text: kit ? drumKitNames[kit] : '무드대로',
          help: kit ? undefined : '곡의 무드가 고른 소리(경계곡 = TR-808)',
          isOn: kit === drumKit,
          choose: () => editSong(board, { drumKit }, { drumKit: kit }),
        })),
      },
    ];
  }
  if (node.sing === 'bass') {
    const { bassInst, bassMode } = song;
    const voice: Lane = {
      label: '악기',
      look: 'chips',
      chips: namesIn(bassInstrumentNames).map((inst) => ({
        text: bassInstrumentNames[inst],
        isOn: inst === bassInst,
        choose: () => editSong(board, { bassInst }, { bassInst: inst }),
      })),
    };
    const mode: Lane = {
      label: '방식',
      look: 'chips',
      chips: namesIn(bassModeNames).map((id) => ({
        text: bassModeNames[id],
        isOn: id === bassMode,
        choose: () => editSong(board, { bassMode }, { bassMode: id }),
      })),
    };
    return hasComposedBass(song) ? [voice] : [voice, mode];
  }
  return [
    {
      label: '악기',
      look: 'pictures',
      chips: namesIn(instrumentNames).map((inst) => ({
        text: instrumentNames[inst],
        drawing: instrumentDrawings[inst],
        isOn: inst === node.inst,
        choose: () => editSound(board, node.id, { inst }),
      })),
    },
  ];
}
