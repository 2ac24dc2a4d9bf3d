import { Fragment, useId, useRef } from 'react';

import type { ServantRecord } from '~/guild/people/servant-record';
import { Icon } from '~/ui/icon';

import { FacePicker } from '../face/face-picker';
import { newcomer } from '../rooms';
import { DesktopSwitch } from './desktop-switch';
import { leaveByEnter, useProfileField } from './profile-field';
import { useSheetFailure } from './sheet-failure';
import { SheetError } from './sheet-group';
import { sheetTabs } from './sheet-tabs';
import { showTab, shownTab } from './shown-tab';

import '../name-field.css';
import './servant-sheet.css';

interface ServantSheetProps {
  readonly servant: ServantRecord;
  /** Goes back to the talk. */
  readonly onTalk: () => void;
}

/** Everything that can be set about one servant. */
export function ServantSheet({ servant, onTalk }: ServantSheetProps) {
  const tab = shownTab.use();
  const labelId = useId();
  const panelId = useId();
  const sheet = useRef<HTMLDivElement>(null);
  const tabs = useRef<HTMLDivElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const shown = sheetTabs.find(({ id }) => id === tab) ?? sheetTabs[0];
  const choose = (id: string) => {
    showTab(id);
    // The tabs stay in sight while one reads on. What is chosen there shows from its beginning.
    const [from, to] = [panel, tabs].map((part) => part.current?.getBoundingClientRect());
    if (from && to) sheet.current?.scrollBy(0, Math.min(0, from.top - to.bottom));
  };
  const firstApart = sheetTabs.find(({ apart }) => apart);
  return (
    <div ref={sheet} className="vk-person">
      <div className="vk-person-column">
        <SheetHead servant={servant} onTalk={onTalk} />
        <div ref={tabs} className="vk-words vk-person-tabs" role="tablist" aria-label="서번트 설정">
          {sheetTabs.map((row) => (
            <Fragment key={row.id}>
              {row === firstApart && <span />}
              <button
                type="button"
                role="tab"
                id={row === shown ? labelId : undefined}
                aria-selected={row === shown}
                aria-controls={panelId}
                onClick={() => choose(row.id)}
              >
                {row.label}
              </button>
            </Fragment>
          ))}
        </div>
        <div ref={panel} id={panelId} role="tabpanel" aria-labelledby={labelId}>
          {shown && <shown.Panel servant={servant} />}
        </div>
      </div>
    </div>
  );
}

function SheetHead({ servant, onTalk }: ServantSheetProps) {
  const [error, setError] = useSheetFailure();
  const name = useProfileField(servant, 'name', setError);
  const epithet = useProfileField(servant, 'epithet', setError);
  const beginNaming = (field: HTMLInputElement | null) => {
    if (!field || newcomer.get() !== servant.id) return;
    newcomer.set(null);
    field.focus();
    field.select();
  };
  return (
    <>
      <header className="vk-person-head">
        <FacePicker servant={servant} onError={setError} />
        <div>
          <input
            ref={beginNaming}
            className="vk-name is-title"
            aria-label="이름"
            placeholder="이름"
            title="눌러서 이름 바꾸기 — 제 폴더(Archive/Servant/이름)도 같이 옮겨요"
            maxLength={24}
            spellCheck={false}
            autoComplete="off"
            onKeyDown={leaveByEnter}
            {...name.field}
          />
          <input
            className="vk-name"
            aria-label="별칭"
            placeholder="별칭 — 예: 동반자 · 기술자"
            maxLength={40}
            autoComplete="off"
            onKeyDown={leaveByEnter}
            {...epithet.field}
          />
        </div>
        <DesktopSwitch servant={servant} />
        <button type="button" className="vk-button" onClick={onTalk}>
          <Icon id="send" />
          대화하기
        </button>
      </header>
      <SheetError text={error} />
    </>
  );
}
