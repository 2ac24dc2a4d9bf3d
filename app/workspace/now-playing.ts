import { fieldsOf, numberOr } from '~/base/fields';
import { createStore } from '~/base/store';

import { switchStage } from './stage-switch';
import { stageById } from './stages';

/** What Flow or a plug-in says of the music that it plays. */
interface PlayingReport {
  /** "Flow", or the plug-in's name. */
  readonly source: string;
  /** Tells one song from the next. */
  readonly song: string;
  readonly title: string;
  readonly about: string;
}

export interface NowPlaying extends PlayingReport {
  /** When this song was reported first and last, in ms. */
  readonly since: number;
  readonly last: number;
}

type FlowPiece = Pick<PlayingReport, 'title' | 'about'>;

/** The music of any window; null while there is none. */
export const nowPlayingStore = createStore<NowPlaying | null>(null);

/** What Flow played last. It stays when Flow stops, for as long as it can be switched on again. */
export const flowNowPlayingStore = createStore<FlowPiece | null>(null);

/** A song that was not heard of for so long has ended; the next report begins it anew. */
const longestSilence = 15_000;

/** When the user last touched Flow in any window, in ms; 0 for not yet. */
export const flowTouchStore = createStore(0);

const touchPause = 10_000;

let toWindows: BroadcastChannel | undefined;
let touches: BroadcastChannel | undefined;

/** Flow's screen calls it for each press of a pointer or key and each turn of the wheel. */
export function touchFlow(now = Date.now()): void {
  if (now - flowTouchStore.get() < touchPause) return;
  flowTouchStore.set(now);
  touches?.postMessage(now);
}

/** Tells all windows what plays; null when it ended. Whoever plays reports every few seconds. */
export function setNowPlaying(report: PlayingReport | null): void {
  const at = Date.now();
  keep(report, at);
  toWindows?.postMessage({ info: report, at });
}

/** Tells all windows that nobody can switch on again what Flow played: its vault was left, or its window closes. */
export function forgetFlow(): void {
  forget();
  toWindows?.postMessage({ info: null, isForgotten: true, at: Date.now() });
}

function forget(): void {
  keep(null, Date.now());
  flowNowPlayingStore.set(null);
}

let silence: ReturnType<typeof setTimeout> | undefined;

function keep(report: PlayingReport | null, at: number): void {
  clearTimeout(silence);
  // The window that played may have ended without a word.
  if (report) silence = setTimeout(() => endSilent(report), longestSilence);
  nowPlayingStore.set((before) => {
    if (!report) return null;
    const goesOn = before?.song === report.song && at - before.last < longestSilence;
    return { ...report, since: goesOn ? before.since : at, last: at };
  });
  if (report?.source !== 'Flow') return;
  const { title, about } = report;
  flowNowPlayingStore.set((piece) =>
    piece?.title === title && piece.about === about ? piece : { title, about },
  );
}

const endSilent = ({ source }: PlayingReport): void =>
  source === 'Flow' ? forget() : keep(null, Date.now());

/** Hears what other windows play, and when Flow is touched there. */
export function startNowPlaying(): () => void {
  const channel = new BroadcastChannel('vesk-now-playing');
  toWindows = channel;
  channel.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    const { info, at } = readMessage(data);
    if (fieldsOf(data).isForgotten === true) forget();
    else keep(info, at);
  });
  const touchChannel = new BroadcastChannel('vesk-flow-touch');
  touches = touchChannel;
  touchChannel.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    flowTouchStore.set((last) => Math.max(last, numberOr(data, 0)));
  });
  return () => {
    clearTimeout(silence);
    channel.close();
    touchChannel.close();
    toWindows = undefined;
    touches = undefined;
  };
}

function readMessage(data: unknown): { readonly info: PlayingReport | null; readonly at: number } {
  const { info, at } = fieldsOf(data);
  return { info: isReport(info) ? info : null, at: typeof at === 'number' ? at : Date.now() };
}

function isReport(info: unknown): info is PlayingReport {
  const { source, song, title, about } = fieldsOf(info);
  return [source, song, title, about].every((field) => typeof field === 'string');
}

export const isFlowPlaying = (): boolean => nowPlayingStore.get()?.source === 'Flow';

/** Flow listens in the window that has its screen. */
function askFlow(cmd: 'pause' | 'resume'): void {
  const channel = new BroadcastChannel('vesk-flow-control');
  channel.postMessage({ cmd });
  channel.close();
}

const longestStart = 1_200;

export const pauseFlow = (): void => askFlow('pause');

/** Switches Flow on again. When it can't start by itself, the user is brought to its stage unless `goThere` is false. */
export function resumeFlow(goThere = true): void {
  askFlow('resume');
  if (!goThere) return;
  setTimeout(() => {
    if (!isFlowPlaying()) openFlow();
  }, longestStart);
}

export function openFlow(): void {
  const flow = stageById('flow');
  if (flow) switchStage(flow.id);
}
