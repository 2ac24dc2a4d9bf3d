import { textsOf, type Fields } from '~/base/fields';
import type { VaultSession } from '~/vault/session';

import { foldSpaces } from '../words/blanks';
import { readModelJson } from '../words/model-json';
import { joinSections, labelled } from '../words/prompt-parts';
import { isSensitive } from '../words/secrets';
import { memoriesOf, setMemoryCues } from './memories';
import { isEpisode, isFeelingMemory, isLive } from './memory-record';

/** Up to three cues out of what a model answered. */
function cleanCueList(value: unknown): readonly string[] {
  const cues = textsOf(value)
    .map(foldSpaces)
    .filter((cue) => cue.length >= 2 && cue.length <= 60 && !isSensitive(cue));
  return [...new Set(cues)].slice(0, 3);
}

/** The cues of each key that has some. */
export function readCues(
  json: Fields | null,
  keys: readonly string[],
): ReadonlyMap<string, readonly string[]> {
  const lists = keys.map((key) => [key, cleanCueList(json?.[key])] as const);
  return new Map(lists.filter(([, cues]) => cues.length > 0));
}

/** What makes a good cue, for a model that is to think of some. */
export const cueRules = [
  '- 다른 상황(먹을 것 · 할 것 · 갈 곳 · 만날 사람 · 쓰는 물건)에서 사용자가 편하게 할 법한 짧은 한마디로, 그 상황이 이 기억과 이어져야 한다.',
  '- 기억에 적힌 낱말을 되풀이하지 말고 그 상황의 말로 쓴다.',
];

/** An example of the answer: three cues for each key. */
export const cuesExample = (keys: readonly string[]): string => {
  const lists = keys.slice(0, 2).map((key) => `"${key}":["…","…","…"]`);
  return `{${lists.join(',')}${keys.length > 2 ? ', …' : ''}}`;
};

/** Facts get their cues when they are first heard, those from before this day afterwards. */
const cuesSince = new Date(2026, 10, 23).getTime();
const mostAtOnce = 12;

/** Has a model think of cues for a servant's older memories that have none. */
export async function fillMemoryCues(
  ask: (prompt: string) => Promise<string>,
  servantId: string,
  session: VaultSession,
): Promise<void> {
  const missing = memoriesOf(servantId)
    .filter((memory) => isLive(memory) && !memory.cues && memory.at < cuesSince)
    .filter((memory) => !isEpisode(memory) && !isFeelingMemory(memory))
    .toReversed()
    .slice(0, mostAtOnce);
  if (missing.length === 0) return;
  const keys = missing.map((_, index) => `k${index + 1}`);
  const prompt = joinSections([
    '사용자에 대해 기억해 둔 것들이다. 저마다, 나중에 사용자가 이것을 직접 말하지 않아도 이것이 떠올라야 할 사용자 말을 세 개씩 지어라.',
    cueRules.join('\n'),
    labelled(
      '기억',
      missing.map(({ text }, index) => `${keys[index]}: ${text}`),
    ),
    `JSON 하나만: ${cuesExample(keys)}`,
  ]);
  const cues = readCues(readModelJson(await ask(prompt)), keys);
  const found = missing.flatMap(({ id }, index) => {
    const list = cues.get(keys[index] ?? '');
    return list ? [[id, list] as const] : [];
  });
  await setMemoryCues(new Map(found), session);
}
