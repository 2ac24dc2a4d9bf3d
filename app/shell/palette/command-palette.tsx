import { useCallback, useMemo } from 'react';
import { flushSync } from 'react-dom';

import { isIndexable, scrollTitle } from '~/grammar/scroll-names';
import { folderOf } from '~/grammar/vault-paths';
import { Backdrop } from '~/ui/backdrop';
import { matchesQuery, PaletteList, textMatcher } from '~/ui/choice-list';
import { RailIcon } from '~/ui/icon';
import { runAction } from '~/ui/run-action';
import { vaultState } from '~/vault/session';
import { openFromSide } from '~/workspace/phone-panes';
import { openScroll } from '~/workspace/tabs/tabs';

import { inScrollStage, paletteItems, type PaletteItem } from './commands';

const mostScrolls = 30;

/** One list of everything that can be done, and of the scrolls whose path answers what is typed. */
export function CommandPalette({ close }: { readonly close: () => void }) {
  const files = vaultState.use((vault) => vault.files);
  // Other systems write names letter by letter, where a keyboard writes whole syllables.
  const scrolls = useMemo(
    () => files.filter(isIndexable).map((path) => ({ path, text: path.normalize('NFC') })),
    [files],
  );
  const find = useCallback(
    (typed: string): readonly PaletteItem[] => {
      const query = typed.trim();
      const commands = paletteItems().filter((item) => matchesQuery(item, query));
      if (query === '') return commands;
      return [...commands, ...firstMatches(scrolls, query).map(({ path }) => scrollItem(path))];
    },
    [scrolls],
  );
  return (
    <Backdrop onClose={close}>
      <PaletteList
        items={find}
        label="찾기 · 이동 · 명령"
        placeholder="찾거나 실행하기 — 단계, 모듈, 명령"
        onClose={close}
        onPick={({ label, run }) => {
          flushSync(close);
          void runAction(label, run);
        }}
      />
    </Backdrop>
  );
}

interface NamedScroll {
  readonly path: string;
  readonly text: string;
}

function firstMatches(scrolls: readonly NamedScroll[], query: string): readonly NamedScroll[] {
  const matches = textMatcher(query);
  const found: NamedScroll[] = [];
  for (const scroll of scrolls) {
    if (matches(scroll.text)) found.push(scroll);
    if (found.length === mostScrolls) break;
  }
  return found;
}

const scrollItem = (path: string): PaletteItem => ({
  group: '파일',
  label: scrollTitle(path),
  hint: folderOf(path),
  icon: <RailIcon id="scrolls" size={16} />,
  run: inScrollStage(() => openFromSide(() => openScroll(path))),
});
