import { ChordEditor } from './chord-editor';
import { SwitchRow } from './choice-rows';
import { Legend, legendMarks } from './drawer-pictures';
import { DrawerSection, SettingsDrawer, Told, type DrawerProps } from './flow-drawer';
import { RootStrings, ScaleEditor } from './scale-editor';
import { keyName } from './setting-lines';
import { useSettings } from './setting-kinds';
import { songSettings } from './song-settings';

/** Key, scale and chords. */
export function HarmonyDrawer({ band, onClose }: DrawerProps) {
  // A song with a band closes its phrases by itself.
  const isComposed = useSettings(band, ({ song }) => song.char?.song !== undefined);
  const { root, chord, color, cadence } = songSettings;
  return (
    <SettingsDrawer
      id="pitch"
      band={band}
      title="화성"
      help="으뜸음, 음계, 코드, 코드 진행"
      onClose={onClose}
    >
      <DrawerSection
        title={root.label}
        value={<Told band={band} read={({ song }) => root.choices[song.root]?.label ?? ''} />}
      >
        <RootStrings band={band} />
        <Legend
          marks={[
            { text: '높은 음', path: legendMarks.half },
            { text: '낮은 음', path: legendMarks.long },
            { text: '으뜸음', path: legendMarks.long, look: 'is-bold' },
            { text: '음계 밖', path: legendMarks.long, look: 'is-faint' },
          ]}
        />
      </DrawerSection>
      <DrawerSection title="음계" value={<Told band={band} read={({ song }) => keyName(song)} />}>
        <ScaleEditor band={band} />
      </DrawerSection>
      <ChordEditor band={band} />
      <DrawerSection title="코드 설정">
        <SwitchRow band={band} setting={chord} />
        <SwitchRow band={band} setting={color} />
        {isComposed ? (
          <Legend marks={[{ text: '노래 곡은 늘 4마디마다 마친다(A, A′, B, A′)' }]} />
        ) : (
          <SwitchRow band={band} setting={cadence} />
        )}
      </DrawerSection>
    </SettingsDrawer>
  );
}
