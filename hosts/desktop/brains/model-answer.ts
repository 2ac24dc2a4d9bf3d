import { fieldsOf, type Fields } from '~/base/fields';

import { linesOf } from '../text-lines';

/** Why a model server gave no answer, as a sentence for the user. */
export class ModelFailure extends Error {
  /** Nothing is at the address, the server refuses what was asked, or it can't be helped. */
  readonly kind: 'silent' | 'refused' | 'final';
  constructor(reason: string, kind: ModelFailure['kind']) {
    super(reason);
    this.kind = kind;
  }
}

/**
 * Reads a model's answer while it is written: the whole text so far, each time that something has come, with what
 * the model thinks. Fails when the server says so, or falls silent amid the answer.
 */
export async function* readAnswer(response: Response): AsyncGenerator<string> {
  let written = '';
  let isWhole = false;
  for await (const events of eventsOf(response)) {
    for (const event of events) {
      if (event.error) throw new ModelFailure(reasonIn(event), written ? 'final' : 'refused');
      const choice = fieldsOf(Array.isArray(event.choices) ? event.choices[0] : null);
      const { content } = fieldsOf(choice.delta ?? choice.message);
      if (typeof content === 'string') written += content;
      if (choice.finish_reason || event === lastEvent) isWhole = true;
    }
    yield written;
    // Some servers keep the connection open behind it.
    if (events.includes(lastEvent)) return;
  }
  if (!isWhole) throw new Error('The answer has no end.');
}

const lastEvent: Fields = {};

/** What the server tells, as many events at a time as come together. */
async function* eventsOf(response: Response): AsyncGenerator<readonly Fields[]> {
  if (!response.body) return;
  // Some don't write bit by bit, whatever they are asked.
  if (response.headers.get('content-type')?.includes('application/json')) {
    yield [fieldsOf(await response.json())];
    return;
  }
  // Letters may be split between packets.
  for await (const lines of linesOf(response.body.pipeThrough(new TextDecoderStream()))) {
    yield lines.flatMap((line) => {
      const [, kind, data = ''] = /^(data|error): ?(.*)$/.exec(line) ?? [];
      // Others are comments, by which a server shows that it is still at work.
      if (kind === undefined || data === '') return [];
      if (data === '[DONE]') return [lastEvent];
      const event: unknown = JSON.parse(data);
      return [kind === 'error' ? { error: event } : fieldsOf(event)];
    });
  }
}

/** What a server says of its failure, in one of the ways that are usual. */
export function reasonIn(answer: unknown): string {
  const told = fieldsOf(Array.isArray(answer) ? answer[0] : answer);
  const reasons = [fieldsOf(told.error).message, told.error, told.message, told.detail];
  const reason = reasons.find((text) => typeof text === 'string' && text.trim() !== '');
  return typeof reason === 'string' ? reason.trim() : '모델 서버가 답하지 못했어요.';
}

const [opening, closing] = ['<think>', '</think>'];

/** Some models think in front of their answer, and some servers leave out where that begins. */
export function withoutThoughts(text: string): string {
  const start = text.trimStart();
  if (opening.startsWith(start)) return '';
  const end = text.indexOf(closing);
  if (end < 0) return start.startsWith(opening) ? '' : text;
  const isThought = start.startsWith(opening) || endsUnopenedThought(text);
  return isThought ? text.slice(end + closing.length).trimStart() : text;
}

/** Whether the text ends a thought of which nothing told that it began. */
export function endsUnopenedThought(text: string): boolean {
  const end = text.indexOf(closing);
  return end >= 0 && !text.slice(0, end).includes(opening);
}
