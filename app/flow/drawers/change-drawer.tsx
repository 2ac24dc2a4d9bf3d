import { Radio, RadioGroup } from '~/ui/radio-group';

import type { Band } from '../playing/band';
import { sectionNames } from '../playing/section-change';
import { dialChoiceNames, type Dials } from '../song/device-choices';
import { SettingCells, SettingChoices, SwitchRow } from './choice-rows';
import { Legend, legendMarks, Picture, strokes } from './drawer-pictures';
import { RulerRow } from './drawn-ruler';
import { DrawerSection, SettingsDrawer, Told, type DrawerProps } from './flow-drawer';
import { automaticCount } from './setting-lines';
import { useSetting, useSettings } from './setting-kinds';
import { dialSettings, songSettings } from './song-settings';

import './change-drawer.css';

const { vary, ...sides } = dialSettings;

/** What changes by itself, and when. */
export function ChangeDrawer({ band, onClose }: DrawerProps) {
  const { progEvery, evo, sway } = songSettings;
  return (
    <SettingsDrawer
      id="change"
      band={band}
      title="변화"
      help="저절로 바뀌는 것. 새 곡을 만들 때와 연주하는 동안 무엇이 바뀌나"
      onClose={onClose}
    >
      <DrawerSection
        title="자동으로 바뀌는 것"
        value={
          <Told band={band} read={({ song }) => countText(automaticCount(song)) || '모두 고정'} />
        }
      >
        <DialTable band={band} />
        <Legend
          marks={[
            {
              text: '고정은 바꾸지 않음, 새 곡마다는 새 곡을 만들 때, 연주 중에도는 듣는 동안에도 바뀐다',
            },
          ]}
        />
      </DrawerSection>
      <DrawerSection
        title={vary.label}
        value={<Told band={band} read={({ dials }) => dialChoiceNames[dials.vary]} />}
      >
        <SettingCells
          band={band}
          setting={vary}
          pictureOf={(value) => <Picture width={20} height={12} path={repeatPaths[value] ?? ''} />}
        />
        <Legend
          marks={[
            { text: '한 바퀴', path: legendMarks.long },
            { text: '즉흥', path: legendMarks.wave },
            { text: '같은 코드 진행을 다시 연주할 때' },
          ]}
        />
      </DrawerSection>
      <DrawerSection
        title={progEvery.label}
        value={
          <Told
            band={band}
            read={({ song }) => (song.progEvery > 0 ? `${song.progEvery}바퀴` : '자동')}
          />
        }
      >
        <SettingCells
          band={band}
          setting={progEvery}
          pictureOf={(count) => <PassesPicture count={count} />}
        />
        <Legend marks={[{ text: '몇 바퀴마다 새 코드 진행으로' }]} />
      </DrawerSection>
      <DrawerSection
        title={evo.label}
        value={<Told band={band} read={(now) => `${evo.read(now)}`} />}
      >
        <RulerRow band={band} setting={evo} />
        <Legend marks={[{ text: '0이면 그대로, 100이면 많이 바뀐다' }]} />
      </DrawerSection>
      <DrawerSection
        title={sway.label}
        value={<Told band={band} read={(now) => `${sway.read(now)}`} />}
      >
        <RulerRow band={band} setting={sway} />
        <Legend marks={[{ text: '0이면 고르게, 100이면 몇 마디마다 크게 차오르고 빠진다' }]} />
      </DrawerSection>
      <Arrangements band={band} />
      <NodeChanges band={band} />
    </SettingsDrawer>
  );
}

const countText = (count: number): string => (count > 0 ? `${count}개` : '');

const columns = ['fix', 'song', 'flow'] as const;

/** A row for each side of a song, a column for who decides about it. */
const DialTable = ({ band }: { readonly band: Band }) => (
  <div className="vk-dials">
    <span />
    {columns.map((column) => (
      <small key={column}>{dialChoiceNames[column]}</small>
    ))}
    {Object.values(sides).map((setting) => (
      <DialRow key={setting.label} band={band} setting={setting} />
    ))}
  </div>
);

interface DialRowProps {
  readonly band: Band;
  readonly setting: (typeof sides)[keyof typeof sides];
}

function DialRow({ band, setting }: DialRowProps) {
  const chosen = useSetting(band, setting);
  return (
    <RadioGroup label={setting.label}>
      <b title={setting.help}>{setting.label}</b>
      {setting.choices.map(({ value, label }) => (
        <Radio
          key={value}
          aria-label={label}
          title={label}
          chosen={value === chosen}
          onChoose={() => setting.write(band, value)}
        />
      ))}
    </RadioGroup>
  );
}

/** Each stroke is a pass of the progression. */
const repeatPaths: Readonly<Partial<Record<Dials[keyof Dials], string>>> = {
  same: 'M2 2v8M7 2v8M12 2v8M17 2v8',
  deco: 'M2 2v8M7 4v6M7 1.5h.01M12 2v8M17 5v5M17 2h.01',
  solo: 'M2 2v8M5 6c1.5-4 3-4 4.5 0s3 4 4.5 0M17 2v8',
  style: 'M5.5 6a4 4 0 1 0 8 0a4 4 0 1 0-8 0',
};

const PassesPicture = ({ count }: { readonly count: number }) => {
  const width = Math.max(11, 3 * count);
  const first = (width - 3 * (count - 1)) / 2;
  const places = Array.from({ length: count }, (_, pass) => first + 3 * pass);
  const path = count > 0 ? strokes(places, 2.5, 9.5) : 'M1.5 6a4 4 0 1 0 8 0a4 4 0 1 0-8 0';
  return <Picture width={width} height={12} path={path} />;
};

/** How many layers of instruments play in each section. */
const layersOf = [
  ['thin', 1],
  ['build', 2],
  ['full', 3],
  ['brk', 1],
] as const;

function Arrangements({ band }: { readonly band: Band }) {
  const { arrangement } = songSettings;
  const chosen = useSetting(band, arrangement);
  return (
    <DrawerSection
      title={arrangement.label}
      value={arrangement.choices.find(({ value }) => value === chosen)?.label}
    >
      <div className={chosen === 'off' ? 'vk-layers is-off' : 'vk-layers'} aria-hidden>
        {layersOf.map(([section, count]) => (
          <small key={section}>
            <span>
              {Array.from({ length: count }, (_, layer) => (
                <i key={layer} />
              ))}
            </span>
            {sectionNames[section]}
          </small>
        ))}
      </div>
      <Legend marks={[{ text: '줄 수 = 함께 연주하는 악기 층, 4마디마다 바뀐다' }]} />
      <SettingChoices band={band} setting={arrangement} shape="is-single" />
    </DrawerSection>
  );
}

function NodeChanges({ band }: { readonly band: Band }) {
  const { pink, turing, cond, tmLock } = songSettings;
  const isTurning = useSettings(band, turing.read);
  return (
    <DrawerSection
      title="노드 변화 방식"
      value={
        <Told
          band={band}
          read={({ lab }) => countText([lab.pink, lab.turing, lab.cond].filter(Boolean).length)}
        />
      }
    >
      <SwitchRow band={band} setting={pink} />
      <SwitchRow band={band} setting={turing} />
      {isTurning && (
        <>
          <h4>패턴 잠금 (높을수록 그대로)</h4>
          <RulerRow band={band} setting={tmLock} />
        </>
      )}
      <SwitchRow band={band} setting={cond} />
      <Legend marks={[{ text: '노드 변화량과 함께 쓴다, 여럿 켜도 된다' }]} />
    </DrawerSection>
  );
}
