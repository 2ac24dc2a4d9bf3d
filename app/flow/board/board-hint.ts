import { twoDigits } from '~/grammar/days';

import { toolName, type HeldTool } from '../playing/held-tool';
import type { LabFlags } from '../song/device-choices';
import { isModulator } from '../tables/device-names';
import type { BoardHand } from './board';

/** Words, with those in the middle in bold. */
type HintText = readonly [before: string, bold: string, after: string];

/** Says what the next press or movement would do; null when there is nothing to say. */
export function hint(
  { over, linkFrom, drag }: BoardHand,
  lab: Pick<LabFlags, 'links'>,
  held: HeldTool | null,
): HintText | null {
  if (drag === 'link') return ['다른 노드 위에 놓으면 ', '연결', ''];
  if (drag === 'move') return ['가로 = 좌우 자리, 세로 = 음높이(음계에 붙는다)', '', ''];
  if (linkFrom !== null) {
    const from = twoDigits(linkFrom);
    return ['', '잇기', ` — ${from} 에서 이을 노드를 누르세요, 빈 곳 = 그만두기`];
  }
  if (held) return ['', held.id === 'none' ? '효과 끄기' : toolName(held), heldText(held)];
  switch (over?.kind) {
    case 'handle':
      return ['끌어서 다른 노드에 놓으면 ', '연결', ''];
    case 'node':
      return ['누르면 메모, 끌면 옮기기, 오른쪽 사각 = 잇기', '', ''];
    case 'link':
      if (over.link.type === 'feed') return ['누르면 ', '선 뽑기', ', 휠 = 보내는 양'];
      return ['누르면 연결 종류 바꾸기', '', lab.links ? ', 휠 = 작동 확률' : ''];
    case 'field':
      return ['빈 곳 ', '두 번', ' = 노드 놓기'];
    case undefined:
      return null;
  }
}

function heldText({ kind, id }: HeldTool): string {
  if (kind === 'part') {
    const what = isModulator(id) ? '조종 상자를' : '부품을';
    return ` ${what} 들고 있음 — 빈 곳을 누르면 놓인다, 노드의 오른쪽 사각을 끌어 꽂는다, Esc 내려놓기`;
  }
  const press = new Map<string, string>([
    ['none', '효과가 빠진다'],
    ['rev', '소리가 뒤집힌다, 다시 누르면 바로'],
  ]);
  return ` 들고 있음 — 노드를 누르면 ${press.get(id) ?? '붙는다'}, Esc 내려놓기`;
}
