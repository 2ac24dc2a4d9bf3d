import { useState } from 'react';

import { vaultState } from '~/vault/session';

/** What is being written, by vault and field. */
const drafts = new Map<string, string>();

/** For a field that comes and goes: its words, which are there again as long as the page lasts. */
export function useLeftDraft(
  field: string,
): readonly [string, (next: string | ((text: string) => string)) => void] {
  const key = `${vaultState.use((vault) => vault.key)} ${field}`;
  const [draft, setDraft] = useState(() => drafts.get(key) ?? '');
  const write = (next: string | ((text: string) => string)) => {
    const text = next instanceof Function ? next(drafts.get(key) ?? '') : next;
    setDraft(text);
    if (text === '') drafts.delete(key);
    else drafts.set(key, text);
  };
  return [draft, write];
}
