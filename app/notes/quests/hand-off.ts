import { shownTitle } from '~/grammar/line-marks';
import { projectTitle, type PlacedQuest } from '~/grammar/projects';
import { notice } from '~/ui/notices';
import { rememberFocus } from '~/ui/returned-focus';
import { vaultState } from '~/vault/session';

import { setQuestStatus } from './quest-writers';

/** Copies a quest for a coding agent to take over, and marks it as begun. */
export async function handOffQuest(
  quest: PlacedQuest,
  childLines: readonly string[],
): Promise<void> {
  const folder = vaultState.get().path;
  await copyText(handOffText(quest, childLines, folder));
  if (quest.status === 'todo') await setQuestStatus(quest, 'doing');
  notice(
    folder === null
      ? '맡길 글을 복사했어요 — Claude · Codex 앱에 붙여 넣어 주세요.'
      : '맡길 글을 복사했어요 — Claude · Codex 앱에 붙여 넣으면, 끝낸 쪽이 이 줄을 완료로 바꿔요.',
  );
}

/** What a coding agent is told. With the vault's folder it can mark the quest as done by itself. */
export function handOffText(
  { title, project, type, path, line, raw }: PlacedQuest,
  childLines: readonly string[],
  folder: string | null,
): string {
  const place =
    folder === null
      ? `Vesk 볼트의 ${path}:`
      : `${absoluteVaultPath(folder, path)} 의 ${line + 1}번째 줄:`;
  return [
    'Vesk 퀘스트에서 맡긴 할 일이에요.',
    '',
    `할 일: ${shownTitle(title)}`,
    ...(project === null ? [] : [`프로젝트: ${projectTitle(project, type)}`]),
    '',
    `퀘스트 줄 — ${place}`,
    '```',
    ...[raw, ...childLines].map((text) => text.trimEnd()),
    '```',
    ...(childLines.length > 0 ? ['아래 줄들은 이 할 일의 하위 할 일이에요. 함께 해 주세요.'] : []),
    '',
    ...(folder === null ? reportInWords : reportInFile),
  ].join('\n');
}

const reportInFile = [
  '끝나면 위 파일에서:',
  '1. 이 퀘스트 줄의 `[ ]` 나 `[/]` 를 `[x]` 로 바꿔 주세요. 줄의 나머지(#태그 · %날짜 · !중요도 · @이름)는 그대로 둡니다.',
  '2. 그 줄 바로 아래에 한 단계 더 들여 쓴 `- 결과: …` 한 줄로 무엇을 했는지 남겨 주세요(체크박스는 달지 않아요).',
  '다 못 끝냈거나 막히면 `[/]`(진행 중)로 두고, 결과 줄에 막힌 까닭과 남은 일을 적어 주세요.',
];

const reportInWords = [
  '끝나면 무엇을 했는지 두세 줄로 정리해 주세요 — Vesk 의 그 퀘스트 아래에 옮겨 적을게요.',
];

/** Where a file of the vault lies on the disk, written as its system does. */
export function absoluteVaultPath(folder: string, path: string): string {
  const separator = folder.includes('\\') && !folder.includes('/') ? '\\' : '/';
  return [folder.replace(/[\\/]+$/, ''), ...path.split('/')].join(separator);
}

/** Copies text to the clipboard, which the browser may refuse. */
async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    if (!copyBySelection(text)) {
      throw new Error('복사하지 못했어요 — 브라우저가 클립보드를 막았어요.');
    }
  }
}

/** The way that works without the permission to write to the clipboard. */
function copyBySelection(text: string): boolean {
  const giveBackFocus = rememberFocus();
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  area.style.cssText = 'position: fixed; opacity: 0';
  document.body.append(area);
  area.select();
  try {
    return document.execCommand('copy');
  } finally {
    area.remove();
    giveBackFocus();
  }
}
