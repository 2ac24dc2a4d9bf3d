import { minute } from '~/base/durations';
import { modeRegistry } from '~/workspace/mode-registry';
import { moduleInfo } from '~/workspace/modules';
import { parseTabId, type TabSubject } from '~/workspace/tabs/tab-ids';
import { focusedGroup } from '~/workspace/tabs/tab-layout';
import { currentLayout } from '~/workspace/tabs/tabs';

/** What the pane with the focus shows; null for nothing. */
export function shownTab(): TabSubject | null {
  const { active } = focusedGroup(currentLayout());
  return active === null ? null : parseTabId(active);
}

const stages: ReadonlyMap<string, string> = new Map([
  ['book', '퀘스트(할 일 · 일정) 화면을 펴 놓고 있다'],
  ['calendar', '캘린더(퀘스트 · 일정을 달력으로) 화면을 펴 놓고 있다'],
  ['scroll', '스크롤(노트) 목록을 펴 놓고 있다'],
  ['servants', '서번트 화면(서번트 설정)을 펴 놓고 있다'],
  ['market', '시세(미국 주식) 화면을 펴 놓고 있다'],
  ['flow', 'Flow(스스로 자라는 소리 악보) 판을 펴 놓고 있다'],
  ['web', '웹 탭(브라우저)에 페이지를 띄워 놓고 있다'],
]);

function moduleDoing(id: string): string | undefined {
  // There the user talks with the servant.
  if (id === 'chat') return undefined;
  if (id === 'today') return '오늘 할 일 · 일정을 펴 놓고 있다';
  if (id === 'page') return '이 글의 개요를 펴 놓고 있다';
  const name = moduleInfo(id, modeRegistry.get().views)?.name;
  return name && `${name} 화면을 펴 놓고 있다`;
}

/** Whoever touched Flow so lately is still at it. */
export const flowStays = 3 * minute;

/** What the user does in Vesk, or "". `untouched`: how long ago they touched Flow, in ms. */
export function veskScreenLine(tab: TabSubject | null, untouched: number): string {
  let doing: string | undefined;
  if (untouched < flowStays) doing = 'Flow(스스로 자라는 소리 악보)로 곡을 다듬고 있다';
  else if (tab?.kind === 'file') doing = '스크롤(노트) 글 하나를 펴 놓고 있다';
  else if (tab?.kind === 'stage') doing = stages.get(tab.id);
  else if (tab) doing = moduleDoing(tab.id);
  return doing ? `Vesk 에서 ${doing}.` : '';
}
