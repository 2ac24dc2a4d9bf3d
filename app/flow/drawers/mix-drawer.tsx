import { namesIn } from '../composing/table-names';
import type { Band } from '../playing/band';
import { textureNames } from '../tables/effect-names';
import { SettingChoices } from './choice-rows';
import { Legend, legendMarks, Picture } from './drawer-pictures';
import { Faders } from './drawn-faders';
import { RulerRow } from './drawn-ruler';
import { DrawerSection, SettingsDrawer, Told, type DrawerProps } from './flow-drawer';
import { useSetting } from './setting-kinds';
import { songSettings } from './song-settings';

import './mix-drawer.css';

const { vol, dens, spread, gate, send, space } = songSettings;

/** How loud the song's sides are, and the machines that all of it goes through. */
export const MixDrawer = ({ band, onClose }: DrawerProps) => (
  <SettingsDrawer
    id="sound"
    band={band}
    title="믹스"
    help="파트별 크기와 전체에 거는 빈티지 효과"
    onClose={onClose}
  >
    <DrawerSection
      title="볼륨"
      value={<Told band={band} read={(now) => `${vol.label} ${vol.read(now)}`} />}
    >
      <Faders band={band} settings={[vol, dens, spread, gate, send]} />
      <Legend
        marks={[
          { text: '한 칸 = 10', path: legendMarks.dash },
          { text: '지금 값, 위아래로 끈다', path: 'M3.5 5h7', look: 'is-bold' },
        ]}
      />
    </DrawerSection>
    <DrawerSection
      title={space.label}
      value={<Told band={band} read={({ song }) => (song.mono ? '모노' : '스테레오')} />}
    >
      <SettingChoices band={band} setting={space} shape="is-single" />
    </DrawerSection>
    <DrawerSection title="빈티지 효과">
      {namesIn(textureNames).map((id) => (
        <Texture key={id} band={band} id={id} />
      ))}
      <Legend
        marks={[{ text: '파형 = 지금 양만큼 바뀐 소리, 0이면 꺼진다', path: legendMarks.wave }]}
      />
    </DrawerSection>
  </SettingsDrawer>
);

type TextureId = keyof typeof textureNames;

interface TextureProps {
  readonly band: Band;
  readonly id: TextureId;
}

function Texture({ band, id }: TextureProps) {
  const setting = songSettings[id];
  const value = useSetting(band, setting);
  return (
    <div className="vk-texture">
      <b>{setting.label}</b>
      <Picture width={100} height={20} path={wavePath(id, value / 100)} />
      <output>{value}</output>
      <RulerRow band={band} setting={setting} />
    </div>
  );
}

/** What becomes of two waves when that much of the texture lies on them. */
function wavePath(id: TextureId, amount: number): string {
  const heights: Readonly<Record<TextureId, (phase: number, i: number) => number>> = {
    tape: (phase, i) => Math.sin(phase + Math.sin(i / 6) * amount * 1.6) * (1 - 0.3 * amount),
    hiss: (phase, i) =>
      Math.sin(phase) - (((Math.sin(12.9898 * i) * 43758.5453) % 1) * amount * 6) / 7,
    bit: (phase) => {
      const steps = 8 - 6 * amount;
      return amount > 0.02 ? Math.round(Math.sin(phase) * steps) / steps : Math.sin(phase);
    },
  };
  const points = Array.from({ length: 50 }, (_, place) => {
    const i = place + 1;
    return `L${2 * i} ${(10 - 7 * heights[id]((4 * Math.PI * i) / 50, i)).toFixed(1)}`;
  });
  return `M0 10${points.join('')}`;
}
