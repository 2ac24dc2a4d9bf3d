import { useId, useMemo, useState, type KeyboardEvent, type ReactNode } from 'react';

import { clamp } from '~/base/numbers';

import { useBackHandler } from './back-button';
import './choice-list.css';
import { isComposing } from './composition';
import { LongList } from './long-list';

/** One row of a picker or of the command palette. */
export interface Choice {
  readonly label: string;
  /** A small text at the right. */
  readonly hint?: string | undefined;
  /** Heads the first of the items that share it. */
  readonly group?: string | undefined;
  readonly icon?: ReactNode;
}

/** Whether every word of the query occurs in the item's texts, in any letter case. */
export const matchesQuery = ({ label, hint = '', group = '' }: Choice, query: string): boolean =>
  textMatcher(query)(`${label} ${hint} ${group}`);

/** The same rule for a great many texts. */
export function textMatcher(query: string): (text: string) => boolean {
  const words = query.toLowerCase().split(/\s+/);
  return (text) => {
    const lowered = text.toLowerCase();
    return words.every((word) => lowered.includes(word));
  };
}

const keyOf = ({ label }: Choice, index: number): string => `${index}:${label}`;

interface PaletteListProps<Item extends Choice> {
  /** The items for what was typed. Keep the function the same while its answers are. */
  readonly items: (query: string) => readonly Item[];
  readonly label: string;
  readonly placeholder?: string | undefined;
  readonly empty?: string | undefined;
  readonly onPick: (item: Item) => void;
  readonly onClose: () => void;
}

/** A field to search in, and below it what was found, to choose from with keys or pointer. */
export function PaletteList<Item extends Choice>(props: PaletteListProps<Item>) {
  const { items, label, placeholder, empty = '찾는 것이 없어요', onPick, onClose } = props;
  const [query, setQuery] = useState('');
  const [selected, setSelected] = useState(0);
  const found = useMemo(() => items(query), [items, query]);
  const listId = useId();
  const optionId = (index: number) => `${listId}-${index}`;
  const at = clamp(selected, 0, found.length - 1);
  const selectedItem = found[at];
  useBackHandler(onClose);

  const search = (text: string) => {
    if (text === query) return;
    setQuery(text);
    setSelected(0);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Some systems tell of a key twice: first for the syllable that it ends.
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'ArrowDown') setSelected(at + 1);
    else if (event.key === 'ArrowUp') setSelected(at - 1);
    else if (event.key !== 'Enter' || !selectedItem) return;
    else onPick(selectedItem);
    event.preventDefault();
  };
  return (
    <div className="vk-palette" role="dialog" aria-modal aria-label={label}>
      <input
        role="combobox"
        aria-label="찾기"
        aria-expanded
        aria-controls={listId}
        aria-activedescendant={selectedItem && optionId(at)}
        data-first-focus
        autoFocus
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        // No `value`: `useShownText` says why.
        onChange={({ currentTarget: { value }, nativeEvent }) => {
          // Half a syllable occurs in no word. What was found stays until there is more to find.
          const isHalf = nativeEvent instanceof InputEvent && nativeEvent.isComposing;
          if (!isHalf || items(value).length > 0) search(value);
        }}
        onCompositionEnd={({ currentTarget }) => search(currentTarget.value)}
        onKeyDown={onKeyDown}
      />
      <div role="listbox" id={listId} aria-label="찾은 것">
        <LongList
          items={found}
          keyOf={keyOf}
          current={selectedItem && keyOf(selectedItem, at)}
          row={(item, { index }) => (
            <>
              {item.group && item.group !== found[index - 1]?.group && (
                <h3 role="presentation">{item.group}</h3>
              )}
              <div
                role="option"
                id={optionId(index)}
                aria-selected={index === at}
                aria-setsize={found.length}
                aria-posinset={index + 1}
                onPointerMove={() => setSelected(index)}
                onClick={() => onPick(item)}
              >
                {item.icon}
                <span>{item.label}</span>
                {item.hint && <small>{item.hint}</small>}
              </div>
            </>
          )}
        />
      </div>
      {found.length === 0 && (
        <p className="vk-empty" role="status">
          {empty}
        </p>
      )}
    </div>
  );
}
