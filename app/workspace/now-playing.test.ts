import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import {
  flowNowPlayingStore,
  flowTouchStore,
  forgetFlow,
  isFlowPlaying,
  nowPlayingStore,
  setNowPlaying,
  startNowPlaying,
  touchFlow,
} from './now-playing';

const piece = { source: 'Flow', song: '1', title: '늦은 등대', about: '비 오는 부두, 피아노' };
let stop: () => void;
let otherWindow: BroadcastChannel;

beforeEach(() => {
  stop = startNowPlaying();
  otherWindow = new BroadcastChannel('vesk-now-playing');
});

afterEach(() => {
  vi.useRealTimers();
  stop();
  otherWindow.close();
  nowPlayingStore.set(null);
  flowNowPlayingStore.set(null);
});

test('reports of one song go on, until it was silent for long', () => {
  vi.useFakeTimers({ now: 0, toFake: ['Date'] });
  const reportAt = (at: number) => {
    vi.setSystemTime(at);
    setNowPlaying(piece);
    return nowPlayingStore.get();
  };
  reportAt(0);
  expect(reportAt(5_000)).toEqual({ ...piece, since: 0, last: 5_000 });
  expect(reportAt(20_000)).toEqual({ ...piece, since: 20_000, last: 20_000 });
});

test("Flow's last piece stays when Flow stops or something else plays", () => {
  setNowPlaying(piece);
  expect(isFlowPlaying()).toBe(true);
  setNowPlaying({ ...piece, source: '빗소리', title: '비' });
  expect(isFlowPlaying()).toBe(false);
  setNowPlaying(null);
  expect(nowPlayingStore.get()).toBe(null);
  expect(flowNowPlayingStore.get()).toEqual({ title: piece.title, about: piece.about });
});

test('all windows hear of the music, and none answers', async () => {
  const heard = vi.fn<(data: unknown) => void>();
  otherWindow.addEventListener('message', ({ data }) => heard(data));
  setNowPlaying(piece);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());
  otherWindow.postMessage({ info: { ...piece, song: '2' }, at: 7 });
  await vi.waitFor(() => expect(nowPlayingStore.get()).toMatchObject({ song: '2', last: 7 }));
  otherWindow.postMessage({ info: null, at: 8 });
  await vi.waitFor(() => expect(nowPlayingStore.get()).toBe(null));
  expect(heard).toHaveBeenCalledOnce();
});

test('nobody offers music whose window ended, with or without a word', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const shown = () => [nowPlayingStore.get()?.title, flowNowPlayingStore.get()?.title];
  setNowPlaying(piece);
  vi.advanceTimersByTime(14_000);
  setNowPlaying(piece);
  vi.advanceTimersByTime(14_000);
  expect(shown()).toEqual([piece.title, piece.title]);
  vi.advanceTimersByTime(1_000);
  expect(shown()).toEqual([undefined, undefined]);
  vi.useRealTimers();

  setNowPlaying(piece);
  setNowPlaying(null);
  const heard = new Promise((resolve) => {
    otherWindow.addEventListener('message', ({ data }) => data.isForgotten && resolve(data));
  });
  forgetFlow();
  expect(shown()).toEqual([undefined, undefined]);
  setNowPlaying(piece);
  otherWindow.postMessage(await heard);
  await vi.waitFor(() => expect(shown()).toEqual([undefined, undefined]));
});

test('all windows know when Flow was touched, told of at most every ten seconds', async () => {
  const touches = new BroadcastChannel('vesk-flow-touch');
  const heard = vi.fn<(data: unknown) => void>();
  touches.addEventListener('message', ({ data }) => heard(data));
  for (const at of [20_000, 29_999, 30_000]) touchFlow(at);
  await vi.waitFor(() => expect(heard.mock.calls).toEqual([[20_000], [30_000]]));
  for (const at of ['40000', 50_000, 45_000]) touches.postMessage(at);
  await vi.waitFor(() => expect(flowTouchStore.get()).toBe(50_000));
  touches.close();
  flowTouchStore.set(0);
});
