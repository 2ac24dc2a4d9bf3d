import { minute } from '~/base/durations';
import { errorText } from '~/base/error-text';
import { fieldsOf, textOf } from '~/base/fields';
import { createStore } from '~/base/store';
import {
  workBridge,
  type WorkAnswer,
  type WorkAsk,
  type WorkLinkStatus,
  type WorkSession,
} from '~/base/work-door';

import { cwdFolder } from './work-places';

/** Whether the user wants the coding agent's sessions to reach this device's Vesk. */
export const workLinkOn = createStore(false, {
  key: 'vesk-work-link-v1',
  restore: (saved) => saved === true,
});

const noStatus: WorkLinkStatus = {
  on: false,
  url: '',
  file: '',
  installed: false,
  modDir: '',
  settings: '',
  sessions: 0,
  error: '',
};
export const workStatus = createStore(noStatus);
export const workList = createStore<readonly WorkSession[]>([]);
/** What sessions wait for the user to decide. */
export const workAsks = createStore<readonly WorkAsk[]>([]);

export const canLinkWork = (): boolean => workBridge() !== undefined;

let isStarted = false;

/** Follows the agent's sessions until the window ends. `announce` hears of asks that weren't there before. */
export function startWorkLink(announce: (asks: readonly WorkAsk[]) => unknown): void {
  const bridge = workBridge();
  if (isStarted || !bridge) return;
  isStarted = true;
  const take = (news: unknown) => {
    const { list, asks } = fieldsOf(news);
    workList.set(Array.isArray(list) ? list : []);
    const known = new Set(workAsks.get().map(({ id }) => id));
    workAsks.set(Array.isArray(asks) ? asks : []);
    const fresh = workAsks.get().filter(({ id }) => !known.has(id));
    if (fresh.length > 0) announce(fresh);
  };
  bridge.onEvent((news) => {
    if (news.event === 'status') takeStatus(news.status);
    else take(news);
  });
  bridge.request('list').then(take, () => undefined);
  if (workLinkOn.get()) void setWorkLink(true);
  else bridge.request('status').then(takeStatus, () => undefined);
}

const takeStatus = (status: unknown): void =>
  workStatus.set(Object.assign({}, noStatus, fieldsOf(status)));

/** Puts Vesk's add-on into the agent's settings, or takes it out. A failure stands in the status. */
export async function setWorkLink(on: boolean): Promise<void> {
  const bridge = workBridge();
  if (!bridge) return;
  try {
    takeStatus(await bridge.request(on ? 'enable' : 'disable'));
    workLinkOn.set(on && workStatus.get().on);
  } catch (error) {
    workStatus.set((status) => ({ ...status, error: errorText(error) }));
  }
}

/** False when the ask was settled elsewhere before. */
export async function answerWork(id: string, answer: WorkAnswer): Promise<boolean> {
  return (await workBridge()?.request('answer', { ...answer, id })) === true;
}

/** Tells a session what to do next. */
export async function sendToWork(
  session: string,
  text: string,
): Promise<{ readonly ok: boolean; readonly error: string }> {
  const bridge = workBridge();
  if (!bridge) return { ok: false, error: '데스크톱 앱에서만 보낼 수 있어요.' };
  try {
    const { ok, error } = fieldsOf(await bridge.request('send', { session, text }));
    return { ok: ok === true, error: textOf(error) };
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}

export const markWorkSeen = (session: string): void =>
  void workBridge()
    ?.request('seen', { session })
    .catch(() => undefined);

const rankOf = ({ state, unseen }: WorkSession): number => {
  if (state === 'ended') return 3;
  if (unseen) return 0;
  return state === 'running' ? 1 : 2;
};

/** New answers first, sessions that have ended last. */
export const inboxOrder = (sessions: readonly WorkSession[]): readonly WorkSession[] =>
  sessions.toSorted((one, other) => rankOf(one) - rankOf(other) || other.updatedAt - one.updatedAt);

export const workName = ({ title, prompt, cwd }: WorkSession): string =>
  title || prompt || cwdFolder(cwd) || '새 세션';

function workAge(time: number): string {
  const minutes = Math.max(0, Math.round(time / minute));
  if (minutes < 1) return '방금';
  return minutes < 60 ? `${minutes}분` : `${Math.floor(minutes / 60)}시간`;
}

/** What a session is at, and since when. */
export function workNote(
  { state, last, unseen, updatedAt }: WorkSession,
  now = Date.now(),
): string {
  if (state === 'running') return `도는 중 · ${workAge(now - updatedAt)}째`;
  if (state === 'ended') return '끝남';
  if (!last) return '열림';
  const age = workAge(now - last.at);
  const when = age === '방금' ? age : `${age} 전`;
  if (['error', 'aborted', 'refusal'].includes(last.state)) return `멈춤 · ${when}`;
  return `${unseen ? '새 답' : '답함'} · ${when}`;
}
