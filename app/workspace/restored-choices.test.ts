import { expect, test } from 'vitest';

import { editorPrefDefaults, editorPrefs, restoreEditorPrefs, setEditorPref } from './editor-prefs';
import { fontStack } from './look/fonts';
import { visibleRail } from './rail-order';
import { restoreSettings } from './settings';
import { restoreShell } from './shell-state';
import { stageList } from './stages';

const rail = Array.from({ length: 70 }, (_, index) => ({ id: `sep:${index}`, on: true }));

test.each([
  [{ goal: 2_500_000.4 }, { goal: 1_000_000 }],
  [
    { goal: -5, accent: 'red', panes: 3, modes: 'yes' },
    { goal: 0, accent: 'ember', panes: 'vesk', modes: false },
  ],
  [{ font: ` ${'가'.repeat(130)}` }, { font: '가'.repeat(120) }],
  [{ rail: [{ id: 'scroll' }, ...rail] }, { rail: rail.slice(0, 64) }],
  ['nonsense', restoreSettings(null)],
])('settings %# are brought in order', (saved, expected) => {
  expect(restoreSettings(saved)).toMatchObject(expected);
});

test.each([
  [
    { stage: 'inbox', panelHeight: 60, theme: 'blue' },
    { stage: 'scroll', panelHeight: 220 },
  ],
  [
    { panelHeight: 300.6, panelOpen: 1, mainActive: 'chat' },
    { panelHeight: 301, panelOpen: false, mainActive: null },
  ],
  [null, restoreShell({})],
])('the frame %# is brought in order', (saved, expected) => {
  expect(restoreShell(saved)).toMatchObject(expected);
});

test('editor preferences stay in their ranges', () => {
  expect(restoreEditorPrefs({ size: 40, typewriterAt: 5, leading: 'wide', focus: 1 })).toEqual({
    ...editorPrefDefaults,
    size: 28,
    typewriterAt: 10,
  });
  setEditorPref('size', 2);
  expect(editorPrefs.get().size).toBe(12);
  editorPrefs.set(editorPrefDefaults);
});

test('the rail holds each stage once, and separators only between stages', () => {
  const stage = { id: 'scroll', on: true };
  const others = stageList.flatMap(({ id }) => (id === stage.id ? [] : { id, on: false }));
  expect(visibleRail([...others, stage])).toEqual([stage]);
  expect(
    visibleRail([...rail.slice(0, 2), ...others, stage, stage, { id: 'inbox', on: true }, ...rail]),
  ).toEqual([stage]);
  expect(visibleRail([...others, { id: 'scroll', on: false }])).toEqual([]);
});

test('a stage that is new to the rail stands beside its neighbour', () => {
  const saved = ['scroll', 'book'].map((id) => ({ id, on: true }));
  const ids = visibleRail(saved).map(({ id }) => id);
  expect(ids.indexOf('calendar')).toBe(ids.indexOf('book') + 1);
  expect(ids[0]).toBe('scroll');
});

test('a font without Korean letters brings its companion', () => {
  expect(fontStack('Departure Mono', 'mono')).toBe(
    '"Departure Mono", "Galmuri11", var(--vk-mono-base)',
  );
  expect(fontStack('a"; b\\', 'font')).toBe('"a; b", var(--vk-font-base)');
});
