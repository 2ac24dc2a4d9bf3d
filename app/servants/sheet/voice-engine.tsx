import { useEffect, useState } from 'react';

import { errorText } from '~/base/error-text';
import { askHost, servantHost } from '~/base/servant-door';
import type { VoiceSettings } from '~/guild/people/servant-record';
import { Icon } from '~/ui/icon';
import { SettingSwitch } from '~/ui/settings-rows';

import { SheetError } from './sheet-group';
import {
  readEngineState,
  readVoiceModels,
  type VoiceEngineState,
  type VoiceModel,
} from './voice-engine-record';
import { AddVoiceButton, VoiceModelList } from './voice-models';
import { VoiceTuning } from './voice-tuning';

/** What the engine does, as the desktop shell tells it. Null until it is known. */
function useVoiceEngine() {
  const [engine, setEngine] = useState<VoiceEngineState | null>(null);
  useEffect(() => {
    let isGone = false;
    const stop = servantHost()?.onEvent(({ event, payload }) => {
      if (event === 'voice.engine') setEngine(readEngineState(payload));
    });
    askHost('voice.engine').then(
      (state) => !isGone && setEngine(readEngineState(state)),
      () => undefined,
    );
    return () => {
      isGone = true;
      stop?.();
    };
  }, []);
  return [engine, setEngine] as const;
}

interface VoiceEnginePanelProps {
  readonly voice: VoiceSettings;
  readonly onChange: (patch: Partial<VoiceSettings>, delay?: number) => void;
}

/** The engine with the Japanese voices, and what it offers. It starts by being looked at. */
export function VoiceEnginePanel({ voice, onChange }: VoiceEnginePanelProps) {
  const [engine, setEngine] = useVoiceEngine();
  const [models, setModels] = useState<readonly VoiceModel[] | null>(null);
  const [error, setError] = useState('');
  const act: EngineAct = async (operation) => {
    try {
      setEngine(readEngineState(await askHost(operation)));
    } catch (failure) {
      setError(errorText(failure));
    }
  };
  const isOff = engine?.installed === true && engine.state === 'off';
  useEffect(() => {
    if (!isOff) return;
    askHost('voice.engine.start').then(
      (state) => setEngine(readEngineState(state)),
      (failure: unknown) => setError(errorText(failure)),
    );
  }, [isOff, setEngine]);

  const version = engine?.state === 'running' ? engine.version : null;
  useEffect(() => {
    if (version === null) return;
    askHost('voice.models').then(
      (list) => {
        setModels(readVoiceModels(list));
        setError('');
      },
      (failure: unknown) => setError(errorText(failure)),
    );
  }, [version]);

  return (
    <>
      <VoiceEngineStatus engine={engine} act={act} />
      {version !== null && (
        <>
          <VoiceModelList
            models={models}
            voice={voice}
            onChange={onChange}
            onModels={setModels}
            onError={setError}
          />
          <AddVoiceButton onModels={setModels} onError={setError} />
          <VoiceTuning voice={voice} onChange={onChange} />
        </>
      )}
      <SheetError text={error} />
    </>
  );
}

/** Has the engine do something, and shows how it is then. Never fails. */
type EngineAct = (
  operation: 'voice.engine' | 'voice.engine.start' | 'voice.engine.restart',
) => Promise<void>;

interface VoiceEngineStatusProps {
  readonly engine: VoiceEngineState | null;
  readonly act: EngineAct;
}

function VoiceEngineStatus({ engine, act }: VoiceEngineStatusProps) {
  if (!engine) return <p className="vk-wait">목소리 엔진을 확인하는 중…</p>;
  const { state, installed, missing, gpu, gpuSetting } = engine;
  if (state === 'missing' || !installed) {
    return (
      <p className="vk-hint">
        <span>
          목소리 엔진 준비물이 없어요({missing.join(', ')}). 레포에서{' '}
          <code>VESK_AIVIS=엔진경로 npm run desktop</code> 를 돌리면 채워져요.
        </span>
      </p>
    );
  }
  const choose = async () => {
    await askHost('settings', { engineGpu: !gpuSetting }).catch(() => undefined);
    await act('voice.engine');
  };
  return (
    <div className="vk-engine" data-state={state}>
      <i />
      <span role="status">엔진 {stateWords(engine)}</span>
      {state !== 'running' && state !== 'starting' && (
        <button type="button" className="vk-button" onClick={() => void act('voice.engine.start')}>
          켜기
        </button>
      )}
      {state === 'running' && gpu !== gpuSetting && (
        <button
          type="button"
          className="vk-button"
          title="엔진을 다시 켜서 이 설정을 적용해요"
          onClick={() => void act('voice.engine.restart')}
        >
          <Icon id="refresh" />
          다시 켜서 적용
        </button>
      )}
      <SettingSwitch label="GPU 로 합성 · 빨라요" on={gpuSetting} onToggle={() => void choose()} />
    </div>
  );
}

function stateWords({ state, version, gpu, error }: VoiceEngineState): string {
  if (state === 'running') return `켜짐 · v${version} · ${gpu ? 'GPU' : 'CPU'}`;
  if (state === 'starting') return '켜는 중… (10초 남짓)';
  return state === 'error' ? `켜지 못했어요 · ${error}` : '꺼짐';
}
