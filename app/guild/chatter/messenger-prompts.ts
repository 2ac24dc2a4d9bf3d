import { hour } from '~/base/durations';

import { absenceText } from '../words/clock-words';
import { joinSections } from '../words/prompt-parts';

/** Has a servant go on with the talk by what it kept back. */
export const followUpPrompt = (thought: string): string =>
  [
    '너는 사용자와 메신저로 이야기하고 있고, 사용자는 잠시 말이 없다.',
    `대화하면서 너는 속으로 이런 생각을 했다: "${thought}"`,
    '그 대화를 이어서 한두 문장을 네 말투로 보낸다. 생각 글을 그대로 읽지 않고, 대답을 재촉하지 않는다.',
  ].join('\n');

/** What a servant looks in on the user with. */
export interface CheckInTopic {
  readonly kind: 'memory' | 'want' | 'hello';
  readonly text: string;
}

const rules = [
  '친구에게 보내는 메시지처럼 한두 문장으로 쓴다. 질문은 많아야 하나다.',
  '없던 일이나 사연은 지어내지 않는다.',
].join(' ');

/** Has a servant begin to talk. `absence`: how long the two didn't, in ms. */
export function checkInPrompt(
  { kind, text }: CheckInTopic,
  absence: number,
  clock: string,
): string {
  const topics = {
    memory: `기억해 둔 것이 떠올랐다: "${text}" — 마음에 두고 있었던 것처럼 어떻게 됐는지 묻는다.`,
    want: `네가 바라는 것이 있다: "${text}" — 네 말로 이야깃거리로 꺼내고, 사용자는 어떻게 생각하는지 묻는다.`,
    hello: '오늘 하루가 어떤지 지금 시간에 어울리게 묻는다.',
  };
  return [
    ...(absence >= 36 * hour ? [`사용자와 ${absenceText(absence)} 동안 이야기하지 않았다.`] : []),
    `지금은 ${clock}.`,
    '네가 먼저 메신저로 말을 건다.',
    topics[kind],
    rules,
  ].join('\n');
}

/** Has a servant think over again what it put off. `heard`: what the user said since then. */
export const laterThoughtPrompt = (
  reason: string,
  heard: readonly string[],
  clock: string,
): string =>
  joinSections([
    [
      `지금은 ${clock}. 너는 사용자에게 먼저 메시지를 보낼지 정하고 있다.`,
      `나중에 다시 생각하기로 한 것: "${reason}"`,
    ].join('\n'),
    heard.length > 0
      ? ['[그 뒤 사용자가 한 말 — 오래된 것부터]', ...heard.map((line) => `- ${line}`)].join('\n')
      : '그 뒤로 사용자는 아무 말도 하지 않았다.',
    [
      '이미 풀렸거나(사용자가 먼저 꺼냈거나) 이제 어울리지 않으면 [패스] 만 쓴다.',
      `그렇지 않으면 보낸다. ${rules} 생각 글을 그대로 읽지 않는다.`,
    ].join('\n'),
  ]);
