import { describe, expect, test } from 'vitest';

import { moduleTabId } from './tab-ids';
import {
  allGroups,
  closeTab,
  closeTabEverywhere,
  activateTab,
  dropMissingTabs,
  focusGroup,
  makeColumn,
  makeGroup,
  moveTab,
  moveTabToNewGroup,
  openTab,
  renameTabPaths,
  resizeColumns,
  resizeGroups,
  setupDock,
  singleTabLayout,
  splitTab,
  type TabGroup,
  type TabLayout,
} from './tab-layout';

/**
 * Layouts are written as they look: `|` between columns, `/` between groups, `||` before the dock, `*`
 * behind a group's active tab, `>` before the focused group, `-` for an empty one, `@` before a module.
 * The groups are called 1, 2, 3 … in this order.
 */
function draw(text: string): TabLayout {
  let count = 0;
  let focus = '';
  const group = (part: string): TabGroup => {
    const id = String(++count);
    if (part.trim().startsWith('>')) focus = id;
    const words = part.replace('>', '').trim().split(' ');
    const open = words.filter((word) => word !== '-').map((word) => tabId(word.replace('*', '')));
    const active = words.find((word) => word.endsWith('*'));
    return { ...makeGroup(open), id, active: active ? tabId(active.slice(0, -1)) : null };
  };
  const column = (part: string) => makeColumn(part.split(' / ').map(group));
  const [main = '', dock = '-'] = text.split(' || ');
  return {
    cols: main.split(' | ').map(column),
    dock: column(dock),
    focus,
    recent: [],
    docked: true,
  };
}

function look({ cols, dock, focus }: TabLayout): string {
  const group = ({ id, open, active }: TabGroup) => {
    const tabs = open.map(
      (tab) => tab.replace(/^vesk:module\//, '@') + (tab === active ? '*' : ''),
    );
    return (id === focus ? '>' : '') + (tabs.join(' ') || '-');
  };
  const column = ({ groups }: TabLayout['dock']) => groups.map(group).join(' / ');
  return `${cols.map(column).join(' | ')} || ${column(dock)}`;
}

const tabId = (word: string) => (word.startsWith('@') ? moduleTabId(word.slice(1)) : word);
const chat = tabId('@chat');

type Case = [name: string, before: string, change: (layout: TabLayout) => TabLayout, after: string];

const cases: Case[] = [
  [
    'a scroll takes the place of the active tab',
    '>a b* c || -',
    (l) => openTab(l, 'x'),
    '>a x* c || -',
  ],
  ['an open scroll is only shown', '>a b* || -', (l) => openTab(l, 'a'), '>a* b || -'],
  [
    'a new tab comes last',
    '>a* b || -',
    (l) => openTab(l, 'x', undefined, { newTab: true }),
    '>a b x* || -',
  ],
  ['opening in a group focuses it', '>a* | b* || -', (l) => openTab(l, 'x', '2'), 'a* | >x* || -'],
  [
    'an unknown group means the focused one',
    '>a* | b* || -',
    (l) => openTab(l, 'x', '9'),
    '>x* | b* || -',
  ],
  [
    'a module is shown where it is, and the dock never takes the focus',
    'a* | >b* || @today* @chat',
    (l) => openTab(l, chat),
    'a* | >b* || @today @chat*',
  ],
  ['a tab that is not open cannot be shown', '>a* || -', (l) => activateTab(l, 'x'), '>a* || -'],

  ['the next tab slides into the place', '>a b* c || -', (l) => closeTab(l, 'b'), '>a c* || -'],
  ['behind the last one comes the new last', '>a b c* || -', (l) => closeTab(l, 'c'), '>a b* || -'],
  ['another active tab stays', '>a b* || -', (l) => closeTab(l, 'a'), '>b* || -'],
  ['the only group stays, empty', '>a* || -', (l) => closeTab(l, 'a'), '>- || -'],
  [
    'an empty column goes, the focus to the left',
    'a* | >b* || -',
    (l) => closeTab(l, 'b'),
    '>a* || -',
  ],
  ['or to the new first group', '>a* | b* / c* || -', (l) => closeTab(l, 'a'), '>b* / c* || -'],
  ['closing what is not open', '>a* || -', (l) => closeTab(l, 'x'), '>a* || -'],
  [
    'closing everywhere',
    '>a* | b a* / a* || a* / @chat*',
    (l) => closeTabEverywhere(l, 'a'),
    '>b* || @chat*',
  ],

  ['the dock takes no focus', '>a* || @chat*', (l) => focusGroup(l, '2'), '>a* || @chat*'],

  [
    'a split scroll stands in both',
    '>a* | c* || -',
    (l) => splitTab(l, 'a', '1'),
    'a* | >a* | c* || -',
  ],
  ['downwards too', '>a* / b* || -', (l) => splitTab(l, 'a', '1', 'down'), 'a* / >a* / b* || -'],
  ['a split module moves', '>a* @chat || -', (l) => splitTab(l, chat, '1'), 'a* | >@chat* || -'],
  ['a lone module stays', '>@chat* || -', (l) => splitTab(l, chat, '1'), '>@chat* || -'],
  [
    'the dock only splits downwards',
    '>a* || @today* @chat',
    (l) => splitTab(l, chat, '2', 'right'),
    '>a* || @today* / @chat*',
  ],
  [
    'a tab moves beside another group',
    '>a b* | c* || -',
    (l) => moveTabToNewGroup(l, 'b', '1', '2', 'down'),
    'a* | c* / >b* || -',
  ],
  [
    'and not beside one that is gone',
    '>a b* || -',
    (l) => moveTabToNewGroup(l, 'b', '1', '9', 'down'),
    '>a b* || -',
  ],
  ['a tab moves to another group', '>a* | b* || -', (l) => moveTab(l, 'a', '1', '2'), '>b a* || -'],
  ['or to the dock', '>a* b || -', (l) => moveTab(l, 'a', '1', '2'), '>b* || a*'],
  ['on its own strip it stays', '>a* b || -', (l) => moveTab(l, 'a', '1', '1'), '>a* b || -'],

  [
    'missing scrolls close everywhere',
    '>a b* @chat | b* || b*',
    (l) => dropMissingTabs(l, ['a']),
    '>a @chat* || -',
  ],
  ['unless they are kept', '>a b* || -', (l) => dropMissingTabs(l, [], () => true), '>a b* || -'],
  [
    'tabs follow their files',
    '>a b* | a* || -',
    (l) => renameTabPaths(l, new Map([['a', 'x']])),
    '>x b* | x* || -',
  ],
  [
    'two tabs never become the same',
    '>a* b || -',
    (l) => renameTabPaths(l, new Map([['a', 'b']])),
    '>b* || -',
  ],
  ['nothing to rename', '>a* || -', (l) => renameTabPaths(l, new Map([['b', 'c']])), '>a* || -'],
  ['a filled dock is the user’s', '>a* || -', (l) => setupDock(l, [chat], chat), '>a* || -'],
  ['a wrong number of sizes', '>a* | b* || -', (l) => resizeColumns(l, [1, 2, 3]), '>a* | b* || -'],
  ['a window for one tab', '>a* | b* || @chat*', (l) => singleTabLayout(l, 'x'), '>x* || -'],
];

describe('tab layout', () => {
  test.each(cases)('%s', (_, before, change, after) => {
    const layout = draw(before);
    const changed = change(layout);
    expect(look(changed)).toBe(after);
    if (before === after) expect(changed).toBe(layout);
  });

  test('remembers the last twelve scrolls, newest first', () => {
    let layout = draw('>- || -');
    for (let count = 0; count < 14; count++) layout = openTab(layout, `${count}.md`);
    layout = openTab(openTab(layout, '5.md'), chat);
    expect(layout.recent).toEqual(
      [5, 13, 12, 11, 10, 9, 8, 7, 6, 4, 3, 2].map((count) => `${count}.md`),
    );
    expect(dropMissingTabs(layout, ['5.md'], () => true).recent).toEqual(['5.md']);
  });

  test('keeps every part at a size that can be grabbed', () => {
    const layout = resizeColumns(draw('>a* | b* / c* || -'), [0.01, 1.99]);
    expect(layout.cols.map((column) => column.size)).toEqual([0.15, 1.99]);
    const column = layout.cols[1]?.id ?? '';
    expect(allGroups(resizeGroups(layout, column, [0.5, 1.5])).map((group) => group.size)).toEqual([
      1, 0.5, 1.5, 1,
    ]);
  });

  test('fills the dock once, with what is not open in the main area', () => {
    const tabs = ['@chat', '@today', '@page'].map(tabId);
    const fresh = { ...draw('>@chat* || -'), docked: false };
    const filled = setupDock(fresh, tabs, tabId('@page'));
    expect(look(filled)).toBe('>@chat* || @today @page*');
    expect(look(setupDock(fresh, tabs, chat))).toBe('>@chat* || @today* @page');
    expect(filled.docked).toBe(true);
  });
});
