import { useEffect, useState } from 'react';

import { errorText } from '~/base/error-text';
import {
  providerPresets,
  saveConnection,
  type Connection,
  type ProviderPreset,
} from '~/guild/brains/connections';
import { Picker } from '~/ui/picker';
import { ShownInput } from '~/ui/shown-text';
import { takeOffStyleLayers } from '~/workspace/look/style-layers';

import { SheetError, SheetRow } from './sheet-group';

interface ConnectionFormProps {
  /** The connection that is edited. */
  readonly start?: Connection;
  readonly onCancel: () => void;
  readonly onSaved: (id: string) => void;
}

/** Stands for an address that is typed by hand. */
const ownAddress = 'own';

/** The known service with exactly this address. */
const serviceAt = (address: string) =>
  providerPresets.find(({ baseUrl }) => baseUrl === address)?.baseUrl ?? ownAddress;

const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : address);

/** Name, address and key of a service. */
export function ConnectionForm({ start, onCancel, onSaved }: ConnectionFormProps) {
  const [name, setName] = useState(start?.name ?? providerPresets[0]?.name ?? '');
  const [baseUrl, setBaseUrl] = useState(start?.baseUrl ?? providerPresets[0]?.baseUrl ?? '');
  const [apiKey, setApiKey] = useState('');
  const [isAtKey, setIsAtKey] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState('');
  const [service, setService] = useState(() => serviceAt(baseUrl));
  const preset = providerPresets.find((known) => known.baseUrl === service);
  // A key never goes to another service than the one that it was written for.
  const keepsKey = start?.hasKey === true && originOf(baseUrl) === originOf(start.baseUrl);

  // A style sheet of the vault could tell a server what the field holds.
  const hasSecret = isAtKey || apiKey !== '';
  useEffect(() => (hasSecret ? takeOffStyleLayers() : undefined), [hasSecret]);

  const submit = async () => {
    if (isSaving) return;
    setError('');
    setIsSaving(true);
    try {
      const id = await saveConnection({
        ...(start && { id: start.id }),
        name,
        baseUrl,
        ...(apiKey.trim() !== '' && { apiKey }),
      });
      onSaved(id);
    } catch (failure) {
      setError(errorText(failure));
      setIsSaving(false);
    }
  };
  const isWhole = name.trim() !== '' && baseUrl.trim() !== '';
  return (
    <form
      className="vk-link-form"
      onSubmit={(event) => {
        event.preventDefault();
        if (isWhole) void submit();
      }}
    >
      <SheetRow label="어디에">
        <Picker
          label="어디에"
          options={[
            ...providerPresets.map((known) => ({ id: known.baseUrl, name: known.name })),
            { id: ownAddress, name: '직접 적기' },
          ]}
          chosen={service}
          onChoose={(id) => {
            setService(id);
            const chosen = providerPresets.find((known) => known.baseUrl === id);
            if (!chosen) return;
            setName(chosen.name);
            setBaseUrl(chosen.baseUrl);
          }}
        />
      </SheetRow>
      <SheetRow label="이름" hint="두뇌 고르개에 보일 이름">
        <ShownInput
          className="vk-input"
          aria-label="이름"
          autoFocus
          maxLength={40}
          autoComplete="off"
          text={name}
          onChange={({ currentTarget }) => setName(currentTarget.value)}
        />
      </SheetRow>
      <SheetRow label="주소" hint="…/v1 까지 — 다른 컴퓨터는 https 만">
        <ShownInput
          className="vk-input"
          aria-label="주소"
          spellCheck={false}
          autoComplete="off"
          inputMode="url"
          text={baseUrl}
          onChange={({ currentTarget: { value } }) => {
            setBaseUrl(value);
            setService(serviceAt(value));
          }}
        />
      </SheetRow>
      <SheetRow label="키" hint={keyNote(preset, keepsKey)}>
        <ShownInput
          className="vk-input"
          aria-label="키"
          type="password"
          placeholder={keepsKey ? '••••••••' : preset?.local ? '(없어도 돼요)' : 'sk-…'}
          spellCheck={false}
          autoComplete="off"
          text={apiKey}
          onFocus={() => setIsAtKey(true)}
          onBlur={() => setIsAtKey(false)}
          onChange={({ currentTarget }) => setApiKey(currentTarget.value)}
        />
      </SheetRow>
      <SheetError text={error} />
      <div className="vk-actions">
        <button type="button" className="vk-button" onClick={onCancel}>
          그만두기
        </button>
        <button type="submit" className="vk-button is-primary" disabled={isSaving || !isWhole}>
          {isSaving ? '저장하는 중…' : start ? '저장' : '더하고 이 서번트에 쓰기'}
        </button>
      </div>
    </form>
  );
}

function keyNote(preset: ProviderPreset | undefined, keepsKey: boolean): string {
  if (keepsKey) return '비워 두면 지금 키를 그대로 써요';
  if (preset?.keyHint) return `${preset.keyHint} 에서 받아요`;
  return preset?.local ? '이 PC 의 서버는 대개 필요 없어요' : '그 서비스에서 받은 API 키';
}
