import type { TalkLine } from '~/guild/talk/talk-lines';

/** What a servant's line says of the work that it was asked for. */
export const workStateSuffix: Readonly<Record<NonNullable<TalkLine['work']>['state'], string>> = {
  doing: ' · 하는 중',
  done: ' · 끝',
  failed: ' · 못 함',
  asking: ' · 물어봄',
};

const originSourceLabels: ReadonlyMap<string, string> = new Map([
  ['conversation', '대화를 곱씹은 생각'],
  ['screen', '화면에서 본 것'],
  ['doing', '오늘 할 일'],
  ['memory', '기억'],
  ['musing', '문득 든 생각'],
  ['time', '지금 시각'],
  ['event', '일어난 일'],
  ['want', '제 바람'],
  ['sense', '느껴지는 것'],
  ['ruminate', '대화 곱씹기(이어서)'],
  ['follow', '대화하며 품은 생각'],
  ['check-in', '안부'],
  ['act', '혼자 한 일'],
  ['world', '바깥 소식(해커뉴스)'],
]);

/** Where an unasked line comes from. A source may tell more of itself behind a colon. */
export function originText({ source, thought }: NonNullable<TalkLine['from']>): string {
  const [head = '', ...rest] = source.split(':');
  const detail = rest.join(':');
  const origins = new Map([
    ['cue', `신호(${detail})`],
    ['beat', `화제(${detail})`],
  ]);
  const origin = origins.get(head) ?? originSourceLabels.get(head) ?? head;
  return `${origin}에서 나온 말${thought && ` — 속으로: "${thought}"`}`;
}
