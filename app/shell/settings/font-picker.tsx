import { useEffect, useId, useRef, useState, type KeyboardEvent } from 'react';

import { useBackHandler } from '~/ui/back-button';
import { isComposing } from '~/ui/composition';
import { Icon } from '~/ui/icon';
import { LongList } from '~/ui/long-list';
import { SettingRow } from '~/ui/settings-rows';
import { fontCompanions, fontStack, type FontSlot } from '~/workspace/look/fonts';
import { listLocalFonts } from '~/workspace/look/local-fonts';
import { appSettings } from '~/workspace/settings';

import { familyForEnter, fontOptions, type FontOption } from './font-options';

import './font-picker.css';

interface FontPickerProps {
  readonly label: string;
  readonly hint: string;
  readonly slot: FontSlot;
  /** The font that is used when none was chosen. */
  readonly usual: string;
}

/** Chooses the font for one kind of text, among those of this device or by its name. */
export function FontPicker({ label, hint, slot, usual }: FontPickerProps) {
  const family = appSettings.use((settings) => settings[slot]);
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const installed = useInstalledFonts(open);
  const shown = family || `기본 (${usual})`;
  const companion = fontCompanions.find((font) => font.family === family);

  const close = () => {
    setOpen(false);
    button.current?.focus();
  };
  const take = (chosen: string) => {
    appSettings.set((settings) => ({ ...settings, [slot]: chosen }));
    close();
  };
  return (
    <>
      <SettingRow label={label} note={companion ? `${hint} — ${companion.note}` : hint}>
        <button
          ref={button}
          type="button"
          className="vk-pick"
          aria-label={`${label} 글꼴 — ${shown}`}
          aria-expanded={open}
          style={family ? { fontFamily: fontStack(family, slot) } : undefined}
          onClick={() => setOpen(!open)}
        >
          <span>{shown}</span>
          <Icon id="chevronDown" />
        </button>
      </SettingRow>
      {open && (
        <FontList
          label={`${label} 글꼴`}
          slot={slot}
          usual={usual}
          chosen={family}
          installed={installed}
          onTake={take}
          onClose={close}
        />
      )}
    </>
  );
}

/** Asked for when the list opens first; the browser may have to ask the user. */
function useInstalledFonts(wanted: boolean): readonly string[] | undefined {
  const [families, setFamilies] = useState<readonly string[]>();
  useEffect(() => {
    if (wanted && !families) void listLocalFonts().then(setFamilies);
  }, [wanted, families]);
  return families;
}

interface FontListProps {
  readonly label: string;
  readonly slot: FontSlot;
  readonly usual: string;
  readonly chosen: string;
  /** Nothing until they are known. */
  readonly installed: readonly string[] | undefined;
  readonly onTake: (family: string) => void;
  readonly onClose: () => void;
}

const keyOf = ({ label }: FontOption): string => label;

function FontList(props: FontListProps) {
  const { label, slot, usual, chosen, installed, onTake, onClose } = props;
  const [query, setQuery] = useState('');
  /** The option that the arrow keys reached. */
  const [reached, setReached] = useState(-1);
  const listId = useId();
  const options = fontOptions(query, installed ?? [], usual);
  const selected = options[reached];
  useBackHandler(onClose);

  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'ArrowDown') setReached(Math.min(reached + 1, options.length - 1));
    else if (event.key === 'ArrowUp') setReached(Math.max(reached - 1, 0));
    else if (event.key === 'Enter') {
      const family = selected?.family ?? familyForEnter(query, installed ?? []);
      if (family !== undefined) onTake(family);
    } else return;
    event.preventDefault();
  };
  return (
    <div className="vk-font-list">
      <label className="vk-search">
        <Icon id="search" />
        <input
          role="combobox"
          aria-label="글꼴 찾기"
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={selected && `${listId}-${reached}`}
          autoFocus
          autoComplete="off"
          spellCheck={false}
          placeholder="글꼴 찾기 · 이름 입력"
          // No `value`: `useShownText` says why.
          onChange={(event) => {
            setQuery(event.currentTarget.value);
            setReached(-1);
          }}
          onKeyDown={onKeyDown}
        />
      </label>
      <div role="listbox" id={listId} aria-label={label}>
        <LongList
          items={options}
          keyOf={keyOf}
          current={selected && keyOf(selected)}
          row={(option, { index }) => (
            <div
              role="option"
              id={`${listId}-${index}`}
              aria-selected={option.family === chosen}
              className={index === reached ? 'is-reached' : undefined}
              style={option.family ? { fontFamily: fontStack(option.family, slot) } : undefined}
              onClick={() => onTake(option.family)}
            >
              <span>{option.label}</span>
              {option.note && (
                <>
                  <span>베스크 가나다</span>
                  <small>내장 · {option.note}</small>
                </>
              )}
            </div>
          )}
        />
        {!installed && <p className="vk-wait">시스템 글꼴을 읽는 중…</p>}
      </div>
    </div>
  );
}
