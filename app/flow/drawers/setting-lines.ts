import { firstHalfChord } from '../composing/bar-chords';
import { namesIn } from '../composing/table-names';
import { pitchName, scaleTitle, withSigns } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { toolName } from '../playing/held-tool';
import { dialChoiceNames } from '../song/device-choices';
import type { SongState } from '../song/song-records';
import { drumStyleNames } from '../tables/drum-names';
import { textureNames } from '../tables/effect-names';
import { bassInstrumentNames, pickableInstruments } from '../tables/instrument-names';
import { styleById } from '../tables/music-styles';
import type { DrawerKey } from './drawer-pictures';
import { type SettingsNow } from './setting-kinds';

/** The style of the song on the board; before there is one, of the next. */
export const styleName = ({ char }: Pick<SongState, 'char'>, picked: string): string =>
  styleById(char?.style ?? picked)?.name ?? '아무거나';

/** "F♯ Dorian" */
export const keyName = ({ root, scale }: Pick<SongState, 'root' | 'scale'>): string =>
  withSigns(`${pitchName(root)} ${scaleTitle(scale)}`);

/** What is heard now: none while nothing plays, or chords are off. */
export const soundingChord = ({ song, view }: SettingsNow): ChordRecord | null =>
  song.chord && view.playing ? view.chord : null;

/** How many sides of the song change by themselves. */
export const automaticCount = (song: SongState): number =>
  [song.autoProg, song.autoKey, song.autoNodes, song.autoParts, song.layers].filter(Boolean).length;

/** The effects of old tapes and machines that are heard. */
const texturesOf = ({ M }: SongState): string[] =>
  namesIn(textureNames)
    .filter((key) => M[key] > 0.02)
    .map((key) => textureNames[key]);

const pickedNames = ({ inst }: SongState): string[] => inst.map((id) => pickableInstruments[id]);

/** What a drawer is about, in one or two words for its button. */
export const shortLines: Readonly<Record<DrawerKey, (now: SettingsNow) => string>> = {
  song: ({ song, pick }) => styleName(song, pick.style),
  pitch: ({ song }) => keyName(song),
  time: ({ song }) => `♩${song.bpm}`,
  change: ({ song }) => {
    const count = automaticCount(song);
    return count > 0 ? `자동 ${count}` : '고정';
  },
  sound: ({ song }) => texturesOf(song).join(', ') || '맑음',
  inst: ({ song }) => {
    const names = pickedNames(song);
    const [first, ...others] = names;
    return others.length > 1 ? `${first} 외 ${others.length}` : names.join(', ') || '자동';
  },
  fx: ({ view }) => (view.held ? toolName(view.held) : '고르기'),
};

/** What a drawer's settings are now. */
export const nowLines: Readonly<Record<DrawerKey, (now: SettingsNow) => string>> = {
  song: ({ song, pick }) =>
    [...new Set([styleName(song, pick.style), song.char?.name])].filter(Boolean).join(', '),
  pitch: (now) => {
    const { song } = now;
    if (!song.chord) return `${keyName(song)}, 코드 없음`;
    const chord = soundingChord(now) ?? (song.prog.length > 0 ? firstHalfChord(song, 0) : null);
    return chord ? `${keyName(song)}, 코드 ${withSigns(chord.name)}` : keyName(song);
  },
  time: ({ song: { bpm, meter, swing, drums, drumStyle } }) =>
    [
      `♩${bpm}`,
      meter,
      swing > 0.01 ? `스윙 ${Math.round(swing * 100)}` : '스윙 없음',
      drums ? `드럼 ${drumStyleNames[drumStyle]}` : '드럼 없음',
    ].join(', '),
  change: ({ song, dials }) => {
    const count = automaticCount(song);
    return [
      count > 0 ? `자동 ${count}개` : '모두 고정',
      `반복 ${dialChoiceNames[dials.vary]}`,
      song.progEvery > 0 && `${song.progEvery}바퀴마다 새 코드 진행`,
    ]
      .filter(Boolean)
      .join(', ');
  },
  sound: ({ song }) =>
    [`음량 ${Math.round(song.M.vol * 100)}`, song.mono && '모노', ...texturesOf(song)]
      .filter(Boolean)
      .join(', '),
  inst: ({ song }) => pickedNames(song).join(', ') || '자동 선택',
  fx: ({ view }) => (view.held ? `손에 ${toolName(view.held)}` : '빈손'),
};

const bassModeWords = { pattern: '', changes: ' 길게', pedal: ' 페달', rest: ' 쉼' } as const;
const drumFeelWords = { full: '', light: ' 가볍게', rest: ' 쉼' } as const;

/** Who plays beside the progression: the bass and the drums. */
export const linesText = ({
  chord,
  bass,
  bassInst,
  bassMode,
  drums,
  drumStyle,
  drumFeel,
}: SongState): string =>
  [
    chord && bass && `${bassInstrumentNames[bassInst]}${bassModeWords[bassMode]}`,
    drums && `드럼 ${drumStyleNames[drumStyle]}${drumFeelWords[drumFeel]}`,
  ]
    .filter(Boolean)
    .join(', ');
