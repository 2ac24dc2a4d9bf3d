import { useEffect, useState, type SubmitEvent } from 'react';

import { senseSwitchStore, setSense } from '~/guild/senses/sense-switches';
import { Icon, RailIcon, type UiIconId } from '~/ui/icon';
import { isLeft } from '~/ui/left-field';
import { ShownInput } from '~/ui/shown-text';
import {
  goToPage,
  hasWebBridge,
  watchWebPage,
  webBack,
  webErrorText,
  webForward,
  webReload,
  webStop,
  webTabStore,
} from '~/workspace/web-tab';

import { PageSlot } from './page-slot';

import './web-view.css';

/** The web stage: a browser that the user and the servants look at together. */
export function WebView() {
  useEffect(watchWebPage, []);
  if (!hasWebBridge()) {
    return (
      <div className="vk-stage-gone">
        <RailIcon id="web" size={40} />
        <h1>웹</h1>
        <p className="vk-empty">웹 탭은 데스크톱 앱에서만 열려요.</p>
      </div>
    );
  }
  return (
    <div className="vk-web">
      <AddressBar />
      <PageSlot />
    </div>
  );
}

function AddressBar() {
  const { url, title, back, forward, loading } = webTabStore.use();
  /** What the user writes, or null. */
  const [edit, setEdit] = useState<string | null>(null);
  /** What was sent and isn't answered yet. */
  const [sent, setSent] = useState('');
  const [error, setError] = useState('');

  const submit = async (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault();
    const text = edit ?? url;
    setError('');
    setSent(text);
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    try {
      await goToPage(text);
    } catch (failure) {
      setError(webErrorText(failure));
    } finally {
      setSent('');
    }
  };
  return (
    <header className="vk-web-bar">
      <WebButton icon="chevronLeft" label="뒤로" run={webBack} disabled={!back} />
      <WebButton icon="chevronRight" label="앞으로" run={webForward} disabled={!forward} />
      {loading ? (
        <WebButton icon="x" label="멈추기" run={webStop} />
      ) : (
        <WebButton icon="refresh" label="새로 고침" run={webReload} />
      )}
      <form onSubmit={(event) => void submit(event)}>
        <ShownInput
          className="vk-input"
          aria-label="주소나 검색어"
          placeholder="주소나 검색어"
          title={error || title}
          aria-invalid={error !== ''}
          autoComplete="off"
          spellCheck={false}
          text={edit ?? (sent || url)}
          onMouseDown={(event) => {
            if (document.activeElement === event.currentTarget) return;
            // The browser would put the cursor where the press is, and what is typed into the old address.
            event.preventDefault();
            event.currentTarget.focus();
          }}
          onFocus={({ currentTarget }) => {
            if (edit !== null) return;
            setEdit(url);
            currentTarget.select();
          }}
          onChange={({ currentTarget }) => {
            setEdit(currentTarget.value);
            setError('');
          }}
          onKeyDown={({ key, nativeEvent, currentTarget }) => {
            if (key === 'Escape' && !nativeEvent.isComposing) currentTarget.blur();
          }}
          onBlur={(event) => isLeft(event) && setEdit(null)}
        />
      </form>
      <SeeingSwitch />
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
    </header>
  );
}

interface WebButtonProps {
  readonly icon: UiIconId;
  readonly label: string;
  readonly run: () => Promise<void>;
  readonly disabled?: boolean;
}

const WebButton = ({ icon, label, run, disabled = false }: WebButtonProps) => (
  <button
    type="button"
    className="vk-button is-icon"
    title={label}
    aria-label={label}
    disabled={disabled}
    onClick={() => void run().catch(() => undefined)}
  >
    <Icon id={icon} />
  </button>
);

/** Whether the servants see the page, too. */
function SeeingSwitch() {
  const isSeen = senseSwitchStore.use(({ web }) => web);
  return (
    <button
      type="button"
      className="vk-button vk-web-seeing"
      aria-pressed={isSeen}
      title={
        isSeen
          ? '서번트가 이 탭의 페이지를 같이 봐요 — 누르면 안 보게'
          : '서번트는 이 탭을 보지 않아요 — 누르면 같이 보게'
      }
      onClick={() => setSense('web', !isSeen)}
    >
      <Icon id="eye" size={16} />
      {isSeen ? '같이 보는 중' : '혼자 보는 중'}
    </button>
  );
}
