import { useState, type ReactNode } from 'react';

import { useServants } from '~/guild/people/servants-file';
import type { Drawing } from '~/ui/icon-drawings';
import { Picker } from '~/ui/picker';
import { Radio, RadioGroup } from '~/ui/radio-group';
import { SettingRow, SettingSwitch } from '~/ui/settings-rows';
import { Slider } from '~/ui/slider';

import { DrawerSection, FlowDrawer } from '../drawers/flow-drawer';
import { useSetting, type ChoiceSetting, type NumberSetting } from '../drawers/setting-kinds';
import type { PathLog } from '../log/path-log';
import type { Band } from '../playing/band';
import { conductorNote, conductorOf } from '../playing/conductor';
import { labStore } from '../song/device-choices';
import {
  countOn,
  duetMode,
  labFeatures,
  microDivision,
  microNumbers,
  skipNumbers,
  type LabFeature,
} from './lab-features';
import { PhraseList } from './phrase-list';

import './lab-panel.css';

const version = '0.66.0';

export const labDrawing: Drawing = {
  line: 'M9 3.75h6M10.25 3.75V9.5l-5 8.35a1.6 1.6 0 0 0 1.4 2.4h10.7a1.6 1.6 0 0 0 1.4-2.4l-5-8.35V3.75M7.75 14.75h8.5',
};

interface LabPanelProps {
  readonly log: PathLog;
  readonly onClose: () => void;
}

/** What is still being tried out, to be switched on and heard. */
export function LabPanel({ log, onClose }: LabPanelProps) {
  const count = labStore.use(countOn);
  const [isLong, setIsLong] = useState(false);
  return (
    <FlowDrawer
      drawing={labDrawing}
      title="시험"
      beside={
        <>
          {count > 0 && <small>{count}개 켜짐</small>}
          <button
            type="button"
            className="vk-button is-quiet vk-lab-more"
            aria-pressed={isLong}
            onClick={() => setIsLong(!isLong)}
          >
            자세히
          </button>
        </>
      }
      onClose={onClose}
    >
      <p className="vk-lab-help">
        켜 두고 들어 보고, 끄면 지금 소리 그대로. 꼬리표 = 언제부터 들리나.
      </p>
      {labFeatures.map(({ title, features }) => (
        <DrawerSection key={title} title={title}>
          {features.map((feature) => (
            <FeatureRow key={feature.id} log={log} feature={feature} isLong={isLong} />
          ))}
        </DrawerSection>
      ))}
      <p className="vk-lab-version">Flow {version}</p>
    </FlowDrawer>
  );
}

interface FeatureRowProps {
  readonly log: PathLog;
  readonly feature: LabFeature;
  readonly isLong: boolean;
}

function FeatureRow({ log, feature: { id, setting, tags, more }, isLong }: FeatureRowProps) {
  const { band } = log;
  const on = useSetting(band, setting);
  return (
    <div className="vk-lab-row">
      <SettingSwitch
        on={on}
        label={setting.label}
        note={isLong ? withBold(more) : setting.help}
        onToggle={() => setting.write(band, !on)}
      />
      <p className="vk-lab-tags">
        {tags.map((tag) => (
          <small key={tag}>{tag}</small>
        ))}
      </p>
      {featureParts[id]?.(log)}
    </div>
  );
}

/** Every second piece stood between marks. */
const withBold = (text: string): ReactNode =>
  text.split(/<\/?b>/).map((piece, at) => (at % 2 === 1 ? <b key={at}>{piece}</b> : piece));

/** What some features have below their switch. */
const featureParts: Readonly<Partial<Record<LabFeature['id'], (log: PathLog) => ReactNode>>> = {
  path: (log) => <PhraseList log={log} />,
  duet: ({ band }) => <FewChoices band={band} setting={duetMode} />,
  micro: ({ band }) => (
    <>
      <FewChoices band={band} setting={microDivision} />
      <Numbers band={band} of="마이크로 샘플러" settings={microNumbers} />
    </>
  ),
  skip: ({ band }) => <Numbers band={band} of="튀는 CD" settings={skipNumbers} />,
  context: ({ band }) => <ContextNote band={band} />,
  conduct: ({ band }) => <Conductor band={band} />,
};

interface FewChoicesProps<Value extends string | number> {
  readonly band: Band;
  readonly setting: ChoiceSetting<Value>;
}

function FewChoices<Value extends string | number>({ band, setting }: FewChoicesProps<Value>) {
  const chosen = useSetting(band, setting);
  return (
    <RadioGroup label={setting.label} className="vk-choice">
      {setting.choices.map(({ value, label, help }) => (
        <Radio
          key={value}
          title={help}
          chosen={value === chosen}
          onChoose={() => setting.write(band, value)}
        >
          {label}
        </Radio>
      ))}
    </RadioGroup>
  );
}

interface NumbersProps {
  readonly band: Band;
  /** What they belong to. */
  readonly of: string;
  readonly settings: readonly NumberSetting[];
}

const Numbers = ({ band, of, settings }: NumbersProps) => (
  <div className="vk-lab-numbers" role="group" aria-label={of}>
    {settings.map((setting) => (
      <NumberRow key={setting.label} band={band} of={of} setting={setting} />
    ))}
  </div>
);

interface NumberRowProps {
  readonly band: Band;
  readonly of: string;
  readonly setting: NumberSetting;
}

function NumberRow({ band, of, setting }: NumberRowProps) {
  const value = useSetting(band, setting);
  return (
    <>
      <span>{setting.label}</span>
      <Slider
        label={`${of} — ${setting.label}`}
        value={value}
        min={setting.min}
        max={setting.max}
        onChange={(next) => setting.write(band, next)}
      />
      <small>{value}</small>
    </>
  );
}

function ContextNote({ band }: { readonly band: Band }) {
  const isOn = labStore.use(({ context }) => context);
  const note = band.listening.use((state) => state.note);
  return isOn && note && <p className="vk-lab-note">{note}</p>;
}

/** Who conducts, and what they decided. */
function Conductor({ band }: { readonly band: Band }) {
  const servants = useServants();
  const { conduct } = labStore.use();
  const note = band.conductor.use(conductorNote);
  return (
    <>
      <SettingRow label="지휘자">
        <Picker
          label="지휘자"
          options={servants.length > 0 ? servants : [{ id: '', name: '서번트 없음' }]}
          chosen={conductorOf(servants)?.id ?? ''}
          onChoose={(conductWho) => labStore.set((lab) => ({ ...lab, conductWho }))}
        />
      </SettingRow>
      <p className="vk-lab-note is-mana" role="status">
        {conduct && note}
      </p>
    </>
  );
}
