import type { Fields } from '~/base/fields';

import { readModelJson, shortText } from '../words/model-json';

const webActions = [
  'open',
  'search',
  'click',
  'type',
  'scroll',
  'back',
  'forward',
  'reload',
] as const;
export type WebActionName = (typeof webActions)[number];

/** One step in the web tab. */
export interface WebAction {
  readonly action: WebActionName;
  /** An address, what is searched for, the name of what is clicked or typed into, or where to scroll. */
  readonly target: string;
  /** What is typed. */
  readonly text: string;
  /** Whether Enter follows it. */
  readonly enter: boolean;
}

const scrollWays = new Map([
  ['down', '아래로 내렸다'],
  ['up', '위로 올렸다'],
  ['top', '맨 위로 올렸다'],
  ['bottom', '맨 아래로 내렸다'],
]);

/** Reads the first step of a web command; null for mere talk and for steps that lack something. */
export function parseWebAction(reply: string): WebAction | null {
  const fields = readModelJson(reply);
  return fields?.web === true ? readStep(fields) : null;
}

/** Reads the next step toward a goal, which may be reached; null for what is no allowed step. */
export function parseWebStep(
  reply: string,
  allowed: readonly WebActionName[],
): WebAction | 'done' | null {
  const fields = readModelJson(reply);
  if (fields?.done === true) return 'done';
  const step = fields && readStep(fields);
  return step && allowed.includes(step.action) ? step : null;
}

export const isDoneReply = (reply: string): boolean => readModelJson(reply)?.done === true;

function readStep(fields: Fields): WebAction | null {
  const action = webActions.find((known) => known === fields.action);
  if (!action) return null;
  const target = shortText(fields.target, 300);
  const text = shortText(fields.text, 500);
  const enter = fields.enter === true;
  if (action === 'scroll') {
    return { action, target: scrollWays.has(target) ? target : 'down', text, enter };
  }
  const needsTarget = ['open', 'search', 'click'].includes(action);
  const isWhole = action === 'type' ? text !== '' : target !== '' || !needsTarget;
  return isWhole ? { action, target, text, enter } : null;
}

/** The step in a few words. */
export function webTaskLabel({ action, target, text }: WebAction): string {
  const labels: Readonly<Record<WebActionName, string>> = {
    open: `${target} 열기`,
    search: `"${target}" 검색`,
    click: `"${target}" 누르기`,
    type: `"${text}" 치기`,
    scroll: '스크롤',
    back: '뒤로 가기',
    forward: '앞으로 가기',
    reload: '새로 고침',
  };
  return labels[action];
}

interface StepOutcome {
  /** What was clicked or typed into, as the page calls it. */
  readonly label?: string;
  /** Whether Enter was pressed. */
  readonly pressed?: boolean;
  /** The page that shows now. */
  readonly where?: string;
}

/** Tells in a sentence what a step did. */
export function narrateWebStep(
  { action, target, text, enter }: WebAction,
  { label = '', pressed = false, where = '' }: StepOutcome,
): string {
  const unsent = enter ? ' — 보내기는 하지 않았다(검색칸이 아니라 사용자가 직접 보낸다)' : '';
  const sentences: Readonly<Record<WebActionName, string>> = {
    open: `웹 탭에서 ${target} 를 열었다.`,
    search: `웹 탭에서 "${target}" 를 검색했다.`,
    click: `웹 탭에서 "${label}" 를 눌렀다.`,
    type: `웹 탭의 "${label || '입력칸'}" 에 "${text}" 를 쳤다${pressed ? ' — 그리고 Enter 를 눌렀다' : unsent}.`,
    scroll: `웹 탭의 페이지를 ${scrollWays.get(target) ?? '내렸다'}.`,
    back: '웹 탭에서 뒤로 갔다.',
    forward: '웹 탭에서 앞으로 갔다.',
    reload: '웹 탭을 새로 고쳤다.',
  };
  return sentences[action] + (where && ` 지금 웹 탭: ${where}.`);
}
