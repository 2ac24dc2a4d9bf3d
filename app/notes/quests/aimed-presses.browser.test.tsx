import { afterEach, expect, test, vi } from 'vitest';

import { placeQuests } from '~/grammar/projects';
import { parseQuests } from '~/grammar/quest-lines';
import { clearPage, drawPage } from '~/styles/test-page';

import { useAimedPresses } from './aimed-presses';
import { freshQuests } from './quest-actions';

afterEach(() => {
  vi.restoreAllMocks();
  clearPage();
});

const pressed = vi.fn<(key: string) => void>();

function Quests({ names, ready }: { readonly names: readonly string[]; readonly ready: boolean }) {
  const rows = names.map((key) => ({ key }));
  return (
    <div onClickCapture={useAimedPresses(rows, ready)}>
      {names.map((name) => (
        <button key={name} data-row={name} onClick={() => pressed(name)} />
      ))}
    </div>
  );
}

interface Press {
  /** So long ago, in ms, the list changed. */
  readonly ago?: number;
  /** 0 for a key. */
  readonly detail?: 0 | 1;
  readonly ready?: boolean;
  /** Ticked quests left with the change. */
  readonly ticked?: boolean;
  readonly length?: number;
}

const tickedQuests = placeQuests(parseQuests('- [ ] 일'), 'Inbox.md', [], new Date());
const names = Array.from({ length: 30 }, (_, index) => `q${index}`);
const withNew = ['q0', 'new', ...names.slice(1)];

test.each<[string, string, Press, boolean]>([
  ['a quest that came under the finger just now', 'new', {}, false],
  ['one that moved away from it', 'q1', {}, false],
  ['one that stayed', 'q0', {}, true],
  ['one that moved a while ago', 'q1', { ago: 5_000 }, true],
  ['one that moved, by key', 'q1', { detail: 0 }, true],
  ['one that moved when all were read', 'q1', { ready: true }, true],
  ['one that moved when ticked ones left', 'q1', { ready: true, ticked: true }, false],
  ['one of a short list', 'q1', { length: 5 }, true],
])('while quests come and go, a press on %s', (_case, key, press, answers) => {
  const { ago = 0, detail = 1, ready = false, ticked = false, length = 30 } = press;
  pressed.mockClear();
  // Ahead of the clock, so that no machine is too slow for it.
  const shownAt = performance.now() + 1_000 - ago;
  vi.spyOn(performance, 'now').mockReturnValue(shownAt);
  freshQuests.set(new Map(ticked ? tickedQuests.map((quest) => [quest.lastingKey, quest]) : []));
  drawPage(<Quests names={names.slice(0, length)} ready={ready} />);
  freshQuests.set(new Map());
  drawPage(<Quests names={withNew.slice(0, length + 1)} ready={ready} />);
  const row = document.querySelector(`[data-row="${key}"]`);
  row?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }));
  expect(pressed.mock.calls).toEqual(answers ? [[key]] : []);
});
