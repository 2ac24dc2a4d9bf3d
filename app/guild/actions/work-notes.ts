/*
 * What an answer is told of the work that came before it. The servant reports on it in its own words.
 */

export const workDoneNote = (did: string): string =>
  [
    '[방금 한 일]',
    `방금 사용자가 시킨 일을 했다: ${did}`,
    '다 했다고 한두 마디로 알린다. 여기 적힌 것 말고는 지어내지 않는다.',
  ].join('\n');

export const workFoundNote = (found: string): string =>
  [
    '[찾아본 것 — 사용자가 물은 일정 · 할 일]',
    found,
    '찾은 것을 사용자에게 알려 준다. 많으면 묶어서 말한다. 여기 없는 것은 지어내지 않는다.',
  ].join('\n');

export const workFailedNote = (task: string, why: string): string =>
  [
    '[하지 못한 일]',
    `방금 사용자가 시킨 일 — "${task}" — 을 지금은 할 수 없다. 까닭: ${why}`,
    '할 수 없다고 짧게 말하고 까닭을 쉬운 말로 알려 준다. 한 척하지 않는다.',
  ].join('\n');
