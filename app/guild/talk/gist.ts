import { fieldsOf } from '~/base/fields';

import { askBackground } from '../brains/background-asks';
import { gistOn } from '../people/servant-edits';
import { shownName } from '../people/servant-record';
import { readModelJson } from '../words/model-json';
import { joinSections, labelled } from '../words/prompt-parts';
import { isSaid, type TalkLine } from './talk-lines';
import { groupRelays, relayNote, speakerOf } from './transcript';
import type { Gatherer } from './turn-context';

/** Has a servant sum up what the user means before it answers. */
export function gistPrompt(name: string, history: readonly TalkLine[], message: string): string {
  const lines = history.filter((line) => isSaid(line) && !line.aside);
  const talk = groupRelays(lines)
    .slice(-6)
    .flatMap(({ line, relay }) => {
      const speaker = speakerOf(line, name);
      return [...(relay ? [relayNote(speaker, relay)] : []), `${speaker}: ${line.text.trim()}`];
    });
  return joinSections([
    `아래는 사용자와 "${name}"의 대화다. "${name}"는 마지막 말에 답하기 전에 그 말을 속으로 짧게 정리한다.`,
    labelled('대화', talk),
    labelled('마지막 말', [`사용자: ${message.trim()}`]),
    'JSON 하나만: {"뜻":"사용자가 한 말이 무슨 뜻인지 — 누가 무엇을 했고 사용자는 어떤 마음인지 한 줄","핵심":"답에서 꼭 할 말 한 줄"}',
  ]);
}

/** "" for an answer that isn't one. Without `point`, what the answer should say is left open. */
export function parseGist(answer: string, { point = true } = {}): string {
  const gist = fieldsOf(readModelJson(answer));
  return [gist['뜻'], point ? gist['핵심'] : null]
    .flatMap((text) => (typeof text === 'string' && text.trim() !== '' ? [text.trim()] : []))
    .map((text) => `- ${text.slice(0, 200)}`)
    .join('\n');
}

/** An answer waits no longer than this, in ms. What is left running would hold up its model. */
const longestAsk = 10_000;

/** Comes last: once the rhythm has decided how to go on, the gist leaves that open. */
export const gistContext: Gatherer = ({ servant, history, message }) => {
  const ask = () =>
    askBackground(
      servant,
      gistPrompt(shownName(servant), history, message),
      AbortSignal.timeout(longestAsk),
    ).catch(() => '');
  const asked = gistOn(servant) ? ask() : '';
  return async ({ move }) => ({ gist: parseGist(await asked, { point: move === undefined }) });
};
