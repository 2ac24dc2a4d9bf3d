import { afterEach, beforeEach, expect, test } from 'vitest';

import { noModels, registerBrain, type Brain } from '~/guild/brains/brains';
import { setAnswering } from '~/guild/talk/answering';

import { labStore } from '../song/device-choices';
import { makeBand, type Band } from './band';
import { conduct, conductChoices, conductorNote, resetConductor } from './conductor';
import { chooseSection } from './sections';

const usualLab = labStore.get();
const clock = { now: 0 };
const asked: string[] = [];
let answer: () => string | Promise<string>;
let band: Band;
let stop = () => {};

const option = { id: 'small', name: 'small', description: '', reasoningLevels: [] };
const model: Brain = {
  id: 'local',
  name: 'local',
  note: '',
  traits: { metered: false, followsMarks: false, local: true },
  ready: () => true,
  models: async () => ({
    ...noModels(''),
    available: true,
    modelOptions: [{ ...option, defaultReasoning: '' }],
  }),
  async ask({ prompt }) {
    asked.push(prompt);
    return answer();
  },
};

beforeEach(() => {
  clock.now = 0;
  asked.length = 0;
  labStore.set({ ...usualLab, conduct: true });
  stop = registerBrain(model);
  band = makeBand({
    openSound: () => {
      throw new Error('Nothing here sounds.');
    },
    isRunning: () => false,
    lookahead: () => 0.12,
    random: () => 0.4321,
    now: () => clock.now,
  });
  band.song.set((song) => ({ ...song, drums: true, prog: [0, 3], cols: [null, null] }));
});
afterEach(() => {
  stop();
  labStore.set(usualLab);
});

const note = () => conductorNote(band.conductor.get());

/** A phrase begins, and lasts until whoever was asked has answered. */
async function phrase(): Promise<void> {
  conduct(band);
  chooseSection(band);
  await expect.poll(() => band.conductor.get().isPending).toBe(false);
}

test('a servant decides the next eight bars, and drums return when they conduct no more', async () => {
  band.section.name = 'thin';
  const reply = { section: 'build', tension: 70, drums: 'rest', say: '간다' };
  answer = () => `물론이죠!\n${JSON.stringify(reply)}\n어때요?`;
  await phrase();
  expect(note()).toBe('');
  expect(asked[0]).toContain(
    '지금: 적게 1번째 8마디, 긴장 30, 북 다\n지난 지휘: 이제 막 시작했다.',
  );

  // What isn't offered, or makes no sense, has something in its place.
  answer = () => '{"section":"brk","tension":"140","key":"up5","say":["?"]}';
  await phrase();
  expect(note()).toBe('지금: 늘리기, 긴장 70, 조 그대로 — "간다"');
  expect([band.section.name, band.song.get().drumFeel]).toEqual(['build', 'rest']);
  await phrase();
  expect(band.section.name).toBe('build');
  expect(asked).toHaveLength(2);
  await phrase();
  expect(note()).toBe('지금: 가득, 긴장 100, 조 5도 위로');
  expect(band.harmony.forceKey).toBe('up5');
  expect(asked[2]).toContain('지난 지휘: 늘리기 70 → 가득 100 up5');

  labStore.set(usualLab);
  resetConductor(band);
  expect([note(), band.song.get().drumFeel]).toEqual(['', 'full']);
});

test('who gets no answer waits before they ask again, unless the user spoke', async () => {
  answer = () => new Promise(() => {});
  setTimeout(() => setAnswering('ari', 'wait'));
  await phrase();
  setAnswering('ari', null);
  expect(note()).toBe('');

  answer = () => '잘 모르겠어요.';
  await phrase();
  expect(note()).toBe('지휘를 받지 못했어요 — 대답을 알아볼 수 없어요.');
  await phrase();
  expect(asked).toHaveLength(2);

  stop();
  clock.now = 20_000;
  await phrase();
  expect(note()).toBe('로컬 모델이 없어 지휘를 쉬어요 — 서번트 지휘는 데스크톱 앱에서만 해요.');
  expect(band.conductor.get().until).toBe(80_000);
});

test.each([
  ['thin', 'build thin', 'build'],
  ['build', 'full build', 'full'],
  ['full', 'full brk thin', 'brk thin'],
  ['brk', 'build thin full', 'build thin full'],
] as const)('after "%s" come %s, and after a long one %s', (last, first, later) => {
  expect(conductChoices(last, 1).join(' ')).toBe(first);
  expect(conductChoices(last, 2).join(' ')).toBe(later);
});
