import { useEffect, useState } from 'react';

import { errorText } from '~/base/error-text';
import { brainById, brainChoice, brainTraits, desktopTalk, warmBrain } from '~/guild/brains/brains';
import type { BrainEntry } from '~/guild/brains/brain-list';
import { connectAvailable } from '~/guild/brains/connections';
import { useChattyMode } from '~/guild/chatter/chatty-switch';
import type { ServantRecord } from '~/guild/people/servant-record';
import { brains, loadBrains } from '~/guild/brains/brain-list';
import { saveBrain, saveGist, saveRhythm, saveWild } from '~/guild/people/servant-edits';
import { Icon } from '~/ui/icon';
import { useKeptFocus } from '~/ui/kept-focus';
import { LineField } from '~/ui/line-field';
import { Picker } from '~/ui/picker';
import { SettingSwitch } from '~/ui/settings-rows';

import { useBrains } from '../use-brains';
import { ConnectionList } from './connection-list';
import { SheetError, SheetGroup, SheetRow } from './sheet-group';

/** Which language model answers for the servant. */
export const BrainTab = ({ servant }: { readonly servant: ServantRecord }) => (
  <>
    <SheetGroup
      title="대화 두뇌"
      note="잡담 · 혼잣말 · 생각 — 자주 말하니 빠르고 사용량이 들지 않는 것이 좋아요"
    >
      <BrainPicker servant={servant} />
      <MeteredChatterNote servant={servant} />
    </SheetGroup>
    {connectAvailable() && (
      <SheetGroup title="연결" note="OpenAI 호환 주소 — 모든 서번트가 함께 쓰고, 키는 이 PC 에만">
        <ConnectionList servant={servant} />
      </SheetGroup>
    )}
  </>
);

const reasoningNames: ReadonlyMap<string, string> = new Map([
  ['none', '없음'],
  ['minimal', '최소'],
  ['low', '낮음'],
  ['medium', '보통'],
  ['high', '높음'],
  ['xhigh', '아주 높음'],
  ['max', '최대'],
  ['ultra', '울트라'],
]);
const reasoningName = (level: string) => reasoningNames.get(level) ?? level;

/** How often it says something odd, from 0 on. */
const wildNames = ['안 함', '가끔', '보통', '자주', '아주 자주'] as const;

/** Stands for a model that is typed by hand. No model can have this name. */
const ownModel = '\0custom';

/** The brain's own choice, with what it is at the moment. */
const usual = (label: string, choice: string) => ({
  id: '',
  name: choice ? `${label} (${choice})` : label,
});

const optionOf = (entry: BrainEntry | undefined, model: string) =>
  entry?.modelOptions.find(({ id }) => id === (model || entry.defaultModel));

function BrainPicker({ servant }: { readonly servant: ServantRecord }) {
  const { id } = servant;
  const { list } = brains.use();
  const isReady = useBrains(desktopTalk);
  const [isNaming, setIsNaming] = useState(false);
  const modelRows = useKeptFocus<HTMLDivElement>('.vk-pick');
  const [isRefreshing, setIsRefreshing] = useState(false);
  const [error, setError] = useState('');
  useEffect(() => void loadBrains(), []);
  if (!isReady) return <p className="vk-empty">두뇌는 데스크톱 앱에서 고를 수 있어요.</p>;
  if (!list) return <p className="vk-wait">고를 수 있는 두뇌를 읽는 중…</p>;

  const { agentId: brainId, model, reasoning } = brainChoice(servant);
  const brain = brainById(brainId);
  const entry = list.find((listed) => listed.id === brainId);
  const options = entry?.modelOptions ?? [];
  const option = optionOf(entry, model);
  const isLocal = brainTraits(servant).local;

  const run = async (change: () => Promise<void>) => {
    setError('');
    try {
      await change();
    } catch (failure) {
      setError(errorText(failure));
    }
  };
  const save = (patch: Partial<Pick<ServantRecord, 'agentId' | 'model' | 'reasoning'>>) =>
    run(async () => {
      const choice = { agentId: brainId, model, reasoning, ...patch };
      await saveBrain(id, choice);
      warmBrain(choice);
    });
  const chooseModel = (next: string) => {
    setIsNaming(next === ownModel);
    if (next === ownModel) return;
    const levels = optionOf(entry, next)?.reasoningLevels;
    const keepsLevel = !levels || levels.includes(reasoning);
    void save({ model: next, reasoning: keepsLevel ? reasoning : '' });
  };
  const refresh = async () => {
    if (isRefreshing) return;
    setIsRefreshing(true);
    await loadBrains(true);
    setIsRefreshing(false);
  };

  const isListed = model === '' || options.some((listed) => listed.id === model);
  return (
    <>
      <SheetRow label="두뇌" hint={entry?.note || brain?.note}>
        <Picker
          label="두뇌"
          options={[
            ...list.map(({ available, ...listed }) => ({
              id: listed.id,
              name: available ? listed.name : `${listed.name} (준비 안 됨)`,
            })),
            ...(brain && !entry
              ? [
                  {
                    id: brainId,
                    name: `${brain.name} (${brain.ready() ? '읽는 중…' : '준비 안 됨'})`,
                  },
                ]
              : []),
          ]}
          chosen={brainId}
          onChoose={(next) => void save({ agentId: next, model: '', reasoning: '' })}
        />
      </SheetRow>
      <SheetError text={entry?.available === false ? entry.error : ''} />
      <div ref={modelRows}>
        <SheetRow label="모델">
          <span className="vk-actions">
            <Picker
              label="모델"
              options={[
                usual('기본', optionOf(entry, '')?.name ?? entry?.defaultModel ?? ''),
                ...(isListed ? [] : [{ id: model, name: model }]),
                ...options.map(({ description, ...listed }) => ({
                  id: listed.id,
                  name: isLocal && description ? `${listed.name} · ${description}` : listed.name,
                  title: description || undefined,
                })),
                { id: ownModel, name: '직접 적기…' },
              ]}
              chosen={isNaming ? ownModel : model}
              onChoose={chooseModel}
            />
            <button
              type="button"
              className="vk-button is-icon"
              aria-label="모델 목록 새로 고침"
              title="모델 목록 새로 고침"
              // Not disabled: the focus stays where it is.
              aria-disabled={isRefreshing}
              onClick={() => void refresh()}
            >
              <Icon id="refresh" />
            </button>
          </span>
        </SheetRow>
        {isNaming && (
          <SheetRow label="모델 이름" hint="서비스가 쓰는 이름 그대로 — 예: openai/gpt-4o-mini">
            <LineField
              label="모델 이름"
              placeholder="모델 이름"
              value={model}
              focused
              submitOnLeave
              onSubmit={(text) => {
                setIsNaming(false);
                if (text.trim() !== model) void save({ model: text.trim(), reasoning: '' });
              }}
              onCancel={() => setIsNaming(false)}
            />
          </SheetRow>
        )}
      </div>
      {options.some(({ reasoningLevels }) => reasoningLevels.length > 0) && (
        <SheetRow label="추론 수준">
          <Picker
            label="추론 수준"
            options={[
              usual('모델 기본', option ? reasoningName(option.defaultReasoning) : ''),
              ...(option?.reasoningLevels ?? []).map((level) => ({
                id: level,
                name: reasoningName(level),
              })),
            ]}
            chosen={reasoning}
            disabled={!option?.reasoningLevels.length}
            onChoose={(next) => void save({ reasoning: next })}
          />
        </SheetRow>
      )}
      {isLocal && (
        <SettingSwitch
          label="속뜻 먼저 정리"
          note="대답 전에 사용자 말의 뜻을 한 줄로 먼저 정리해요 — 반어 · 맥락을 더 알아듣고, 답은 1~2초 늦어요"
          on={servant.gist !== false}
          onToggle={() => void run(() => saveGist(id, servant.gist === false))}
        />
      )}
      <SettingSwitch
        label="대화의 리듬"
        note="평소엔 짧게 받고, 속으로 생각이 쌓이면 털어놓아요 — 끄면 늘 두세 문장"
        on={servant.rhythm !== false}
        onToggle={() => void run(() => saveRhythm(id, servant.rhythm === false))}
      />
      <SheetRow
        label="엉뚱함"
        hint="잡담에서 엉뚱한 말을 얼마나 자주 던질지 — 작은 모델은 자주 던질수록 흐름을 놓치기도 해요"
      >
        <Picker
          label="엉뚱함"
          options={wildNames.map((name, level) => ({ id: String(level), name }))}
          chosen={String(servant.wild ?? 2)}
          disabled={servant.rhythm === false}
          onChoose={(level) => void run(() => saveWild(id, Number(level)))}
        />
      </SheetRow>
      <SheetError text={error} />
    </>
  );
}

/** Why a servant whose brain costs something rarely speaks up. */
function MeteredChatterNote({ servant }: { readonly servant: ServantRecord }) {
  const isMetered = useBrains(() => brainTraits(servant).metered);
  const isChatty = useChattyMode() === 'on';
  return (
    isMetered &&
    isChatty && (
      <p className="vk-hint">
        이 서번트의 두뇌는 사용량이 들어서 수다를 아주 드물게만 해요 — 더 자주 떠들게 하려면 로컬
        모델로.
      </p>
    )
  );
}
