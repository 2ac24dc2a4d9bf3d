import { hasComposedBass } from '../composing/accompaniment';
import type { Band } from '../playing/band';
import type { SongState } from '../song/song-records';
import { drumStyleNames } from '../tables/drum-names';
import { SettingChoices, SwitchRow } from './choice-rows';
import {
  BinaryStrip,
  binaryText,
  drawerWidth,
  Legend,
  legendMarks,
  Picture,
  strokes,
} from './drawer-pictures';
import { RulerRow } from './drawn-ruler';
import { DrumPicture, MeterPicture } from './drum-pictures';
import { DrawerSection, SettingsDrawer, Told, type DrawerProps } from './flow-drawer';
import { useSetting, useSettings } from './setting-kinds';
import { songSettings } from './song-settings';

import './rhythm-drawer.css';

/** Tempo, meter, swing and the rhythm section. */
export function RhythmDrawer({ band, onClose }: DrawerProps) {
  const isExpressive = useSettings(band, ({ lab }) => lab.expr);
  // There the switch does nothing, and its words say why.
  const isBassComposed = useSettings(band, ({ song }) => hasComposedBass(song));
  const { bpm, meter, swing, drums, bass, drumStyle, swingGrid } = songSettings;
  return (
    <SettingsDrawer
      id="time"
      band={band}
      title="리듬"
      help="빠르기, 박자, 스윙, 드럼과 베이스"
      onClose={onClose}
    >
      <DrawerSection
        title={bpm.label}
        value={<Told band={band} read={({ song }) => `♩${song.bpm}`} />}
      >
        <RulerRow band={band} setting={bpm} />
        <BinaryTempo band={band} />
      </DrawerSection>
      <DrawerSection title={meter.label} value={<Told band={band} read={meter.read} />}>
        <SettingChoices
          band={band}
          setting={meter}
          shape="is-single"
          pictureOf={(value) => <MeterPicture meter={value} />}
        />
        <Legend
          marks={[
            { text: '센 박', path: legendMarks.long },
            { text: '중간', path: legendMarks.half },
            { text: '여린 박', path: legendMarks.short },
          ]}
        />
      </DrawerSection>
      <DrawerSection
        title={swing.label}
        value={<Told band={band} read={({ song }) => pairText(song)} />}
      >
        <SwingPicture band={band} />
        <RulerRow band={band} setting={swing} />
        <Legend
          marks={[{ text: '앞 음과 뒤 음의 길이' }, { text: '1:1 반듯' }, { text: '2:1 셋잇단' }]}
        />
        <SettingChoices band={band} setting={swingGrid} />
      </DrawerSection>
      <DrawerSection
        title="리듬 섹션"
        value={
          <Told
            band={band}
            read={({ song }) => (song.drums ? drumStyleNames[song.drumStyle] : '드럼 없음')}
          />
        }
      >
        <SwitchRow band={band} setting={drums} isPlain />
        <SwitchRow band={band} setting={bass} isPlain={!isBassComposed} />
        <SettingChoices
          band={band}
          setting={drumStyle}
          shape="is-drawn"
          pictureOf={(style) => <DrumPicture style={style} />}
        />
        <Legend
          marks={[
            { text: '큰북', path: legendMarks.long },
            { text: '작은북', path: legendMarks.half },
            { text: '하이햇', path: legendMarks.short },
            { text: '16칸 = 한 마디' },
          ]}
        />
      </DrawerSection>
      {isExpressive && <PhraseEnd band={band} />}
    </SettingsDrawer>
  );
}

function BinaryTempo({ band }: { readonly band: Band }) {
  const bpm = useSetting(band, songSettings.bpm);
  const digits = binaryText(bpm);
  return (
    <>
      <p className="vk-binary-row">
        <BinaryStrip digits={digits} width={64} />
        <small>
          {digits} = {bpm}
        </small>
      </p>
      <Legend
        marks={[
          { text: '1', path: legendMarks.long },
          { text: '0', path: legendMarks.dash },
          { text: '눌러서 끌면 바뀐다' },
        ]}
      />
    </>
  );
}

/** The first note's share of a pair. */
const firstShare = ({ swing, swingGrid }: SongState): number =>
  0.5 * (1 + (swing * (swingGrid === 8 ? 0.9 : 0.7)) / 3);

const pairText = (song: SongState): string => {
  const share = firstShare(song);
  return `${(share / (1 - share)).toFixed(2)}:1`;
};

/** How long both notes of a pair are, above the places where they are alike and where they swing in triplets. */
function SwingPicture({ band }: { readonly band: Band }) {
  const middle = useSettings(band, ({ song }) => drawerWidth * firstShare(song));
  const end = drawerWidth - 0.5;
  const [alike, triplet] = [drawerWidth / 2, (drawerWidth * 2) / 3];
  return (
    <svg
      className="vk-swing"
      viewBox={`0 0 ${drawerWidth} 46`}
      width={drawerWidth}
      height={46}
      aria-hidden
    >
      <path d={`${strokes([0.5, alike, triplet, end], 23, 31)}M.5 27H${end}`} />
      <path className="is-bar" d={`M2 10H${middle - 4}M${middle + 4} 10H${end - 1.5}`} />
      <text x={alike} y={45}>
        1:1
      </text>
      <text x={triplet} y={45}>
        2:1
      </text>
    </svg>
  );
}

/** When the beats of a phrase's last bar fall. */
const beats = {
  '': [0, 6, 12, 18, 24, 30],
  rit: [0, 5, 11, 18, 26, 36],
  accel: [0, 8, 15, 21, 26, 30],
} as const;

function PhraseEnd({ band }: { readonly band: Band }) {
  const { tempoMark, breathMark } = songSettings;
  const nameOf = (mark: SongState['tempoMark']) =>
    tempoMark.choices.find(({ value }) => value === mark)?.label ?? '';
  return (
    <DrawerSection
      title={tempoMark.label}
      value={<Told band={band} read={({ song }) => nameOf(song.tempoMark)} />}
    >
      <SettingChoices
        band={band}
        setting={tempoMark}
        shape="is-single"
        pictureOf={(mark) => (
          <Picture
            width={40}
            height={12}
            path={strokes(
              beats[mark].map((x) => x + 1.5),
              10,
              3,
            )}
          />
        )}
      />
      <SwitchRow band={band} setting={breathMark} />
      <Legend marks={[{ text: '눈금 사이 = 한 박, 넓어지면 느려진다' }]} />
    </DrawerSection>
  );
}
