import { useState, type FormEvent } from 'react';

import { askHost } from '~/base/servant-door';
import type { VoiceSettings } from '~/guild/people/servant-record';
import { voiceErrorText, voiceTuning } from '~/guild/voice/read-aloud';
import { Icon } from '~/ui/icon';
import { useKeptFocus } from '~/ui/kept-focus';
import { Slider } from '~/ui/slider';

import { SheetError } from './sheet-group';
import { playPreview, stopPreview, usePreviewKey } from './voice-preview';

interface VoiceSlider {
  readonly key: keyof ReturnType<typeof voiceTuning>;
  readonly label: string;
  readonly min: number;
  readonly max: number;
  readonly step: number;
  /** As the voice itself has it. */
  readonly base: number;
  readonly hint?: string;
}

const scale = { min: 0, max: 2, step: 0.05, base: 1 };

const sliders: readonly VoiceSlider[] = [
  { key: 'speed', label: '말 빠르기', ...scale, min: 0.5 },
  {
    key: 'intonation',
    label: '감정 세기',
    ...scale,
    hint: '고른 스타일의 감정을 얼마나 담을지예요. 노멀(ノーマル) 스타일에서는 알아서 정해져요.',
  },
  {
    key: 'tempo',
    label: '완급',
    ...scale,
    hint: '높을수록 빠르고 느린 데가 뚜렷한, 사람 같은 말투가 돼요.',
  },
  {
    key: 'pitch',
    label: '음 높이',
    min: -0.15,
    max: 0.15,
    step: 0.01,
    base: 0,
    hint: '0 에서 멀어질수록 음질이 조금 떨어져요.',
  },
  { key: 'volume', label: '음량', ...scale },
];

/** A slider that is still being moved saves this long after its last move, in ms. */
const slideDelay = 300;

interface VoiceTuningProps {
  readonly voice: VoiceSettings;
  readonly onChange: (patch: Partial<VoiceSettings>, delay?: number) => void;
}

/** How the servant's Japanese voice speaks, and a sentence to try it with. */
export function VoiceTuning({ voice, onChange }: VoiceTuningProps) {
  const tuning = voiceTuning(voice);
  return (
    <details ref={useKeptFocus<HTMLDetailsElement>('summary')} className="vk-voice-tuning" open>
      <summary>말투</summary>
      {sliders.map(({ key, label, min, max, step, hint }) => (
        <label key={key} className="vk-setting is-slide" title={hint}>
          <span>{label}</span>
          <Slider
            label={label}
            min={min}
            max={max}
            step={step}
            value={tuning[key]}
            onChange={(value) => onChange({ [key]: value }, slideDelay)}
          />
          <output>{tuning[key].toFixed(2)}</output>
        </label>
      ))}
      <VoiceTest voice={voice} />
      {sliders.some(({ key, base }) => tuning[key] !== base) && (
        <button
          type="button"
          className="vk-button is-quiet"
          onClick={() => onChange(Object.fromEntries(sliders.map(({ key, base }) => [key, base])))}
        >
          기본값으로
        </button>
      )}
    </details>
  );
}

const testKey = 'test';

function VoiceTest({ voice }: { readonly voice: VoiceSettings }) {
  const [text, setText] = useState('こんにちは。今日も一緒に頑張りましょうね。');
  const [isMaking, setIsMaking] = useState(false);
  const [error, setError] = useState('');
  const isPlaying = usePreviewKey() === testKey;
  const { styleId } = voice;
  const canTry = !isMaking && styleId !== null;
  const run = async (event: FormEvent) => {
    event.preventDefault();
    if (!canTry) return;
    setError('');
    if (isPlaying) {
      stopPreview();
      askHost('voice.test.stop').catch(() => undefined);
      return;
    }
    setIsMaking(true);
    try {
      const sound = await askHost('voice.test', { text, styleId, ...voiceTuning(voice) });
      await playPreview(testKey, sound);
    } catch (failure) {
      setError(voiceErrorText(failure));
    }
    setIsMaking(false);
  };
  return (
    <>
      <form className="vk-voice-test" onSubmit={(event) => void run(event)}>
        <input
          className="vk-input"
          aria-label="들어 볼 일본어 문장"
          lang="ja"
          value={text}
          onChange={({ currentTarget }) => setText(currentTarget.value)}
        />
        <button type="submit" className="vk-button" aria-disabled={!canTry}>
          <Icon id={isPlaying ? 'stop' : 'play'} />
          {isPlaying ? '멈추기' : isMaking ? '만드는 중…' : '들어 보기'}
        </button>
      </form>
      <SheetError text={error} />
    </>
  );
}
