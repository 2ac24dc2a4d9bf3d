import { useState } from 'react';

import { errorText } from '~/base/error-text';
import { fieldsOf, textsOf } from '~/base/fields';
import { askHost } from '~/base/servant-door';
import type { VoiceSettings } from '~/guild/people/servant-record';
import { confirm } from '~/ui/dialogs';
import { Icon } from '~/ui/icon';
import { useKeptFocus } from '~/ui/kept-focus';

import { readVoiceModels, type VoiceModel, type VoiceSpeaker } from './voice-engine-record';
import { playPreview, stopPreview, usePreviewKey } from './voice-preview';

interface VoiceModelListProps {
  /** Null until they were read. */
  readonly models: readonly VoiceModel[] | null;
  readonly voice: VoiceSettings;
  readonly onChange: (patch: Partial<VoiceSettings>) => void;
  readonly onModels: (models: readonly VoiceModel[]) => void;
  readonly onError: (message: string) => void;
}

/** The Japanese voices of this computer, one of which the servant has. */
export function VoiceModelList(props: VoiceModelListProps) {
  const { models, voice, onChange, onModels, onError } = props;
  const playing = usePreviewKey();
  const [busy, setBusy] = useState('');
  if (!models) return <p className="vk-wait">목소리를 불러오는 중…</p>;
  if (models.length === 0) {
    return (
      <p className="vk-empty">
        넣어 둔 목소리가 없어요. 아래에서 .aivmx 목소리 파일을 추가해 주세요.
      </p>
    );
  }
  const remove = async ({ uuid, name }: VoiceModel) => {
    const question = `${name} 목소리를 지울까요? 이 목소리를 쓰는 서번트는 다른 목소리를 골라야 해요.`;
    if (!(await confirm(question, { ok: '지우기', danger: true }))) return;
    setBusy(uuid);
    try {
      onModels(readVoiceModels(await askHost('voice.model.uninstall', { uuid })));
    } catch (error) {
      onError(errorText(error));
    }
    setBusy('');
  };
  return (
    <div className="vk-voices">
      {models.flatMap((model) =>
        model.speakers.map((speaker) => (
          <VoiceSpeakerRow
            key={`${model.uuid} ${speaker.uuid}`}
            model={model}
            speaker={speaker}
            styleId={voice.styleId}
            playing={playing}
            busy={busy === model.uuid}
            onUse={(styleId) => onChange({ styleId })}
            onRemove={() => void remove(model)}
            onError={onError}
          />
        )),
      )}
    </div>
  );
}

/** What the user may do with a voice: in short, and in a sentence. */
const licences = new Map([
  [
    'ACML 1.0',
    [
      '상업 이용 가능',
      'ACML 1.0 — 상업적으로도 쓸 수 있어요. 공식 · 본인 목소리처럼 속이는 데는 쓰면 안 돼요.',
    ],
  ],
  ['ACML-NC 1.0', ['비상업만', 'ACML-NC 1.0 — 돈을 받지 않는 개인 · 연구 용도로만 쓸 수 있어요.']],
  ['CC0', ['자유 이용', 'CC0 — 제한 없이 쓸 수 있어요.']],
  ['Custom', ['별도 약관', '모델마다 따로 정한 약관이에요. 모델 설명을 확인해 주세요.']],
]);

const creatorName = ([creator = '']: readonly string[]): string =>
  creator.replace(/<[^>]*>|\([^)]*\)/g, '').trim() || '만든 이 정보 없음';

interface VoiceSpeakerRowProps {
  readonly model: VoiceModel;
  readonly speaker: VoiceSpeaker;
  /** The style that the servant has, of whatever speaker. */
  readonly styleId: number | null;
  readonly playing: string;
  readonly busy: boolean;
  readonly onUse: (styleId: number) => void;
  readonly onRemove: () => void;
  readonly onError: (message: string) => void;
}

function VoiceSpeakerRow(props: VoiceSpeakerRowProps) {
  const { model, speaker, styleId, playing, busy, onUse, onRemove, onError } = props;
  const current = speaker.styles.find(({ id }) => id === styleId);
  const [picked, setPicked] = useState({ styleId, id: current?.id ?? speaker.styles[0]?.id });
  // What the servant gets is also what is looked at.
  if (picked.styleId !== styleId) setPicked({ styleId, id: current?.id ?? picked.id });
  const chosen = speaker.styles.find(({ id }) => id === picked.id);
  const title = model.speakers.length > 1 ? `${model.name} · ${speaker.name}` : speaker.name;
  // The button that chooses a style goes with the press. The focus stays with the styles.
  const place = useKeptFocus<HTMLDivElement>('[role="group"] > [aria-pressed="true"]');
  const [badge = '', about] = licences.get(model.license) ?? [model.license, model.license];
  const sampleKey = `mine:${model.uuid}:${speaker.uuid}:${chosen?.name}`;
  const isPlaying = playing === sampleKey;
  const hear = async () => {
    if (isPlaying) return stopPreview();
    try {
      const asked = { uuid: model.uuid, speaker: speaker.uuid, style: chosen?.name };
      await playPreview(sampleKey, fieldsOf(await askHost('voice.sample', asked)).audio);
    } catch (error) {
      onError(errorText(error));
    }
  };
  return (
    <article className={current ? 'vk-voice is-active' : 'vk-voice'}>
      {speaker.icon ? (
        <img src={speaker.icon} alt="" />
      ) : (
        <span className="vk-voice-face">
          <Icon id="speaker" />
        </span>
      )}
      <div ref={place}>
        <header>
          <b>{title}</b>
          {chosen && chosen.samples > 0 && (
            <button
              type="button"
              className="vk-button is-icon"
              aria-label="샘플 듣기"
              aria-pressed={isPlaying}
              title={isPlaying ? '멈추기' : `${chosen.name} 샘플 듣기`}
              onClick={() => void hear()}
            >
              <Icon id={isPlaying ? 'stop' : 'play'} />
            </button>
          )}
          <button
            type="button"
            className="vk-button is-icon"
            aria-label="지우기"
            title="이 목소리 지우기"
            disabled={busy}
            onClick={onRemove}
          >
            <Icon id="trash" />
          </button>
        </header>
        <p>
          {badge && (
            <small
              className={model.license === 'ACML-NC 1.0' ? 'vk-badge is-nc' : 'vk-badge'}
              title={about}
            >
              {badge}
            </small>
          )}
          <small>
            {creatorName(model.creators)} · v{model.version}
          </small>
        </p>
        <div className="vk-choice" role="group" aria-label={`${speaker.name} 스타일`}>
          {speaker.styles.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === picked.id}
              onClick={() => setPicked({ styleId, id })}
            >
              {name}
            </button>
          ))}
        </div>
        {chosen && chosen === current && (
          <p className="vk-voice-use">
            <Icon id="check" />
            사용 중 · {chosen.name}
          </p>
        )}
        {chosen && chosen !== current && (
          <button type="button" className="vk-button" onClick={() => onUse(chosen.id)}>
            {current ? `${chosen.name} 스타일로 바꾸기` : '이 목소리로'}
          </button>
        )}
      </div>
    </article>
  );
}

type AddVoiceButtonProps = Pick<VoiceModelListProps, 'onModels' | 'onError'>;

/** Adds voices from files that the user chooses. */
export function AddVoiceButton({ onModels, onError }: AddVoiceButtonProps) {
  const [isBusy, setIsBusy] = useState(false);
  const [note, setNote] = useState('');
  const add = async () => {
    if (isBusy) return;
    setNote('');
    setIsBusy(true);
    try {
      const answer = await askHost('voice.model.add');
      if (answer !== null) {
        const { models, added, skipped } = fieldsOf(answer);
        onModels(readVoiceModels(models));
        onError(textsOf(skipped).join(' · '));
        const names = textsOf(added).join(', ');
        if (names !== '') setNote(`넣었어요 · ${names}`);
      }
    } catch (error) {
      onError(errorText(error));
    }
    setIsBusy(false);
  };
  return (
    <div className="vk-actions">
      {/* Not disabled: the focus stays where it is. */}
      <button type="button" className="vk-button" aria-disabled={isBusy} onClick={() => void add()}>
        <Icon id="plus" />
        {isBusy ? '넣는 중…' : '파일에서 목소리 추가'}
      </button>
      <small role="status">{note}</small>
    </div>
  );
}
