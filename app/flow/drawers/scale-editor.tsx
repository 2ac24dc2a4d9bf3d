import { notice } from '~/ui/notices';
import { Radio, RadioGroup } from '~/ui/radio-group';

import { modulo, pitchName, withSigns } from '../harmony/pitch-sets';
import type { Band } from '../playing/band';
import { pitchNames } from '../tables/named-scales';
import { ChoiceRows } from './choice-rows';
import { Legend, legendMarks } from './drawer-pictures';
import { FoldButton, useFold } from './fold-button';
import { stepsOf, toggleStep } from './harmony-edits';
import { useSetting } from './setting-kinds';
import { songSettings } from './song-settings';

import './scale-editor.css';

/** As long as strings would be: C is the longest. */
const stringLength = (pitch: number): number => 52 * 2 ** (-pitch / 12);

/** The tonic, one of twelve strings. */
export function RootStrings({ band }: { readonly band: Band }) {
  const { root: setting } = songSettings;
  const root = useSetting(band, setting);
  const scale = useSetting(band, songSettings.scale);
  const steps = stepsOf({ scale });
  return (
    <RadioGroup label={setting.label} className="vk-strings">
      {setting.choices.map(({ value, label }) => (
        <Radio
          key={value}
          className={steps.includes(modulo(value - root, 12)) ? undefined : 'is-out'}
          chosen={value === root}
          onChoose={() => setting.write(band, value)}
        >
          <i style={{ height: stringLength(value) }} />
          {label}
        </Radio>
      ))}
    </RadioGroup>
  );
}

/** Those that are asked for most. */
const usualScales: readonly string[] = [
  'major',
  'minor',
  'dorian',
  'mixolydian',
  'lydian',
  'phrygian',
  'penta',
  'minpenta',
  'harmonicMinor',
];

/** The scale, note by note or by name. */
export function ScaleEditor({ band }: { readonly band: Band }) {
  const [isWhole, setWhole] = useFold('scales');
  const setting = songSettings.scale;
  const scale = useSetting(band, setting);
  const isOffered = (id: string) => isWhole || id === scale || usualScales.includes(id);
  return (
    <>
      <ScaleNotes band={band} />
      <Legend
        marks={[
          { text: '쓰는 음', path: legendMarks.long },
          { text: '안 쓰는 음', path: legendMarks.dash },
          { text: '누르면 그 음을 넣고 뺀다' },
        ]}
      />
      <ChoiceRows
        label={setting.label}
        rows={setting.choices.filter(({ value }) => isOffered(value))}
        chosen={scale}
        onChoose={(id) => setting.write(band, id)}
      />
      <FoldButton isOpen={isWhole} onToggle={setWhole}>
        이름 있는 음계 모두
      </FoldButton>
    </>
  );
}

function ScaleNotes({ band }: { readonly band: Band }) {
  const root = useSetting(band, songSettings.root);
  const steps = stepsOf({ scale: useSetting(band, songSettings.scale) });
  const toggle = (step: number) => {
    if (!toggleStep(band, step)) notice('음은 셋 이상 — 코드를 지으려면', { tone: 'warn' });
  };
  return (
    <div className="vk-notes" role="group" aria-label="쓰는 음 — 눌러 켜고 끈다(으뜸음은 늘)">
      {pitchNames.map((_, step) => (
        <button
          key={step}
          type="button"
          aria-pressed={steps.includes(step)}
          disabled={step === 0}
          title={step === 0 ? '으뜸음은 늘 쓴다' : undefined}
          onClick={() => toggle(step)}
        >
          <i />
          {withSigns(pitchName(root + step))}
        </button>
      ))}
    </div>
  );
}
