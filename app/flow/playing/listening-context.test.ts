import { afterEach, beforeEach, expect, test } from 'vitest';

import { indexNote } from '~/grammar/scroll-record';
import { clearNoteIndex, noteIndexState, setIndexEntry } from '~/vault/note-index/note-index';

import { labStore } from '../song/device-choices';
import { makeBand } from './band';
import { followContext, readContext } from './listening-context';

const usualLab = labStore.get();
beforeEach(() => labStore.set({ ...usualLab, context: true }));
afterEach(() => {
  labStore.set(usualLab);
  clearNoteIndex();
  noteIndexState.set((state) => ({ ...state, ready: false }));
});

function bandAt(hour: number, minute: number) {
  const clock = { now: new Date(2027, 0, 5, hour, minute).getTime() };
  const band = makeBand({
    openSound: () => {
      throw new Error('Nothing here sounds.');
    },
    isRunning: () => false,
    lookahead: () => 0.12,
    random: () => 0.4321,
    now: () => clock.now,
  });
  return { band, clock };
}

const journal = `
- 회의 %1-5 10:00-11:30
- 산책 %1-6 14:00
- [ ] 보고서 !높음
- [/] 장보기 %1-5 13:00
- [x] 편지
`;

test.each([
  [4, 59, '새벽 → 기운 20, 밝기 30', ''],
  [5, 0, '아침 → 기운 55, 밝기 85', ''],
  [9, 52, '아침, 8분 뒤 일정, 남은 퀘스트 2 (높음 1) → 기운 50, 밝기 85, 집중', journal],
  [11, 29, '낮, 일정 중, 남은 퀘스트 2 (높음 1) → 기운 36, 밝기 75, 집중', journal],
  [13, 30, '낮, 남은 퀘스트 1 → 기운 60, 밝기 75', '- [ ] 장보기 %1-5 13:00'],
  [14, 30, '낮 → 기운 60, 밝기 75', '- 산책 %1-6 14:00'],
])('at %i:%i the music is told: %s', (hour, minute, words, text) => {
  noteIndexState.set((state) => ({ ...state, ready: true }));
  setIndexEntry('Archive/Journal/2027/01/2027-01-05.md', indexNote(text), '');
  const { band } = bandAt(hour, minute);
  readContext(band);
  expect(band.listening.get().note).toBe(`지금: ${words}`);
});

test('who listens for long hears calmer music, until a long pause', () => {
  const { band, clock } = bandAt(12, 0);
  const listen = (minutes: number) => {
    const bar = (60 / band.song.get().bpm) * 4;
    for (let time = 0; time < minutes * 60; time += bar) {
      followContext(band);
      clock.now += bar * 1000;
    }
  };
  listen(61);
  expect(band.listening.get().note).toBe('지금: 낮, 들은 지 61분, 일지 못 읽음 → 기운 47, 밝기 75');
  clock.now += 700_000;
  listen(1);
  expect(band.listening.get().played).toBeLessThan(70);
});
