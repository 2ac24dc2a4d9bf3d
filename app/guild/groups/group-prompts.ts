import { recordsOf } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { weekdayLetters } from '~/grammar/days';

import { modelNumber, readModelJson, shortText } from '../words/model-json';
import { joinSections, labelled } from '../words/prompt-parts';
import type { MemberCard } from './called-servants';
import type { ChannelLine, GroupAct } from './channels';

/** What a servant thinks in a group room, and may say. */
export interface GroupThought {
  readonly text: string;
  readonly act: GroupAct;
  /** How much it wants to say it, from 1 to 5. */
  readonly rating: number;
  readonly why: string;
}

/** Why somebody may speak now: a line was said, or it has been quiet for a while. */
export type GroupTrigger = 'message' | 'pause';

/** What each act is, and how the servant is told to speak then. */
const acts: Readonly<Record<GroupAct, { readonly gloss: string; readonly saying: string }>> = {
  answer: { gloss: '물음에 답한다', saying: '방금 나온 물음에 답한다.' },
  add: {
    gloss: '방금 나온 말을 받아 하나 보탠다',
    saying: '방금 나온 말을 받고, 네 생각을 하나 보탠다.',
  },
  ask: { gloss: '궁금한 것을 묻는다', saying: '궁금해진 것을 묻는다.' },
  share: {
    gloss: '제 경험이나 생각을 들려준다',
    saying: '네 이야기나 생각을 들려준다. 취향과 일상은 네 설정에 있는 대로 말한다.',
  },
  joke: { gloss: '모두에게 가볍게 농담한다', saying: '모두가 웃을 만한 말을 가볍게 한다.' },
  differ: {
    gloss: '조금 다른 생각을 말한다',
    saying: '방금 나온 말에서 맞는 것을 먼저 인정하고, 네 생각은 조금 다르다고 부드럽게 말한다.',
  },
  new: {
    gloss: '새 화제를 꺼낸다',
    saying:
      '방금 떠오른 새 이야기를 네가 처음 꺼낸다. 네가 떠올린 것임이 드러나게 "나" 를 주어로 하고, 이야기의 알맹이를 담는다. 누군가를 불러 물어봐도 된다.',
  },
};

const isAct = (value: unknown): value is GroupAct =>
  typeof value === 'string' && Object.hasOwn(acts, value);

const premise =
  '사용자는 모두가 아끼고 따르는 사람이다. 이곳의 서번트들은 그 한 사람 곁에서 오래 함께 지낸 동료라 서로 익숙하고, 사이가 좋고, 이름을 편하게 부른다.';

/** Such as "아리(동반자) · 유나". */
const labelsOf = (members: readonly MemberCard[]): string =>
  members
    .map(({ name, epithet }) => (epithet.trim() === '' ? name : `${name}(${epithet.trim()})`))
    .join(' · ');

/** Where a servant is, for all that it says in a group room. `known` is what everybody there knows. */
export const groupRoomPlace = (
  name: string,
  others: readonly MemberCard[],
  known: string,
): string =>
  [
    '[지금 있는 곳]',
    `"${name}" 단톡방 — 사용자와 ${labelsOf(others) || '너'} 가 함께 있다. ${premise}`,
    ...(known.trim() === '' ? [] : ['[지금 함께 아는 것]', known]),
    ...(others.length === 0
      ? []
      : [
          '다른 이가 이미 한 말은 되풀이하지 않는다. 그 말을 받거나, 보태거나, 물으며 네 말 한마디만 한다.',
        ]),
  ].join('\n');

const partOfDay = (hour: number): string => {
  if (hour < 5) return '새벽';
  if (hour < 11) return '아침';
  if (hour < 14) return '점심 무렵';
  if (hour < 18) return '오후';
  return hour < 22 ? '저녁' : '밤';
};

export function groupTimeLine(date: Date): string {
  const hour = date.getHours();
  return `지금은 ${weekdayLetters[date.getDay()]}요일 ${partOfDay(hour)}, ${hour}시 무렵이다.`;
}

const speechMark = /말투 견본|말투 예시|예시 대사|대사 예시|\[말투|^#+\s*말투/m;

/** As much of a character as a thought needs: how it begins, and how the servant speaks. */
function shortPersonality(personality: string): string {
  const text = personality.trim();
  if (text.length <= 1_300) return text;
  const speech = text.search(speechMark);
  return speech > 700
    ? `${text.slice(0, 700)}\n…\n${text.slice(speech, speech + 600)}`
    : text.slice(0, 1_300);
}

interface GroupThoughtContext {
  readonly servant: MemberCard & { readonly personality: string };
  readonly others: readonly MemberCard[];
  readonly lines: readonly ChannelLine[];
  readonly trigger: GroupTrigger;
  /** The last line calls the servant. */
  readonly called: boolean;
  /** A topic that comes to mind; "" for none. */
  readonly topic: string;
  readonly situation: string;
}

/** Has a servant think before anybody speaks. */
export function groupThoughtPrompt(context: GroupThoughtContext): string {
  const { servant, others, lines, called, situation } = context;
  const { name, personality } = servant;
  const everybody = [servant, ...others];
  const speakerOf = ({ by }: ChannelLine) =>
    by === 'user' ? '사용자' : (everybody.find(({ id }) => id === by)?.name ?? '누군가');
  const last = lines.at(-1);
  const company = [labelsOf(others), '사용자와'].filter((label) => label !== '').join(' · ');
  const moment = momentOf(context, last && speakerOf(last));
  return joinSections([
    `너는 "${name}" 의 속마음이다. 단톡방에서 ${company} 이야기하고 있다. 입 밖에 낼 말이 아니라 지금 속에 드는 생각과, 그것을 얼마나 말하고 싶은지를 적는다.`,
    labelled(`${name} 의 성격 · 말투`, [shortPersonality(personality)]),
    labelled('이 단톡방', [premise]),
    labelled('지금 함께 있는 곳 · 형편', [situation.slice(0, 600)]),
    labelled(
      '대화(오래된 것부터)',
      lines.map((line) => `${speakerOf(line)}: ${line.text}`),
    ),
    labelled('지금', [`${moment}${called ? ' 방금 말이 너를 불렀다.' : ''}`]),
    task,
  ]);
}

function momentOf({ trigger, topic }: GroupThoughtContext, speaker: string | undefined): string {
  if (trigger === 'pause') {
    const quiet = '이야기가 조금 잦아들었다.';
    return topic === ''
      ? quiet
      : `${quiet} 아직 아무도 꺼내지 않은 화제가 하나 떠오른다: ${topic}. 이것을 말하면 네가 처음 꺼내는 것이다.`;
  }
  return speaker === undefined ? '아직 아무도 말하지 않았다.' : `방금 ${speaker} 가 말했다.`;
}

const task = labelled('할 일', [
  '- 속생각을 두 개 적는다. 서로 다른 몸짓(act)으로, 하나에 15단어쯤.',
  `- 몸짓: ${Object.entries(acts)
    .map(([act, { gloss }]) => `${act} = ${gloss}`)
    .join(' · ')}`,
  '- 단톡방에서는 방금 나온 말을 받고, 보태고, 묻고, 제 이야기를 한다. 이야기는 가까운 화제로 한 걸음씩 넓어진다.',
  '- 지금 그 생각을 얼마나 말하고 싶은지 1~5로 매긴다. 지금 이야기와 닿는지, 정말 궁금한지, 보탬이 되는지, 지금이 아니면 늦는지, 흐름에 맞는지, 새로운지를 본다.',
  '- 말할 까닭(for) 하나와 참을 까닭(against) 하나를 먼저 적고 점수를 매긴다. 후하게 주지 않는다 — 대부분 2~3점이다.',
  '- 1 = 속으로만 · 2 = 한참 조용하면 몰라도 · 3 = 틈이 나면 · 4 = 꺼내고 싶다 · 5 = 지금 꼭 말하고 싶다',
  '- 없었던 일이나 지어낸 이야기는 생각하지 않는다. 취향과 일상은 제 설정에 있는 대로 써도 된다.',
  'JSON 하나만: {"thoughts":[{"text":"…","act":"add","for":"…","against":"…","score":3},{"text":"…","act":"ask","for":"…","against":"…","score":2}]}',
]);

const longestThought = 120;

/** The thoughts in a model's reply, at most two. */
export function parseGroupThoughts(reply: string): readonly GroupThought[] {
  const { thoughts } = readModelJson(reply) ?? {};
  return recordsOf(thoughts)
    .flatMap(({ text: written, act, score, for: pro, against }): readonly GroupThought[] => {
      const text = shortText(written);
      const rating = modelNumber(score);
      if (text === '' || text.length > longestThought || rating === null) return [];
      const reasons = [
        { sign: '+', reason: shortText(pro) },
        { sign: '−', reason: shortText(against) },
      ];
      const why = reasons
        .flatMap(({ sign, reason }) => (reason === '' ? [] : [`${sign} ${reason}`]))
        .join(' / ');
      return [{ text, act: isAct(act) ? act : 'share', rating: clamp(rating, 1, 5), why }];
    })
    .slice(0, 2);
}

/** What the one who speaks now is told. `previous` is the servant who spoke before, or "". */
export const groupSpeakHint = (
  thought: Pick<GroupThought, 'text' | 'act'> | null,
  called: boolean,
  previous: string,
): string =>
  [
    ...(previous === '' ? [] : [`방금 말한 것은 사용자가 아니라 이 방의 서번트 "${previous}" 다.`]),
    ...(thought ? [`방금 속으로 이런 생각이 들었다: "${thought.text}"`] : []),
    ...(called ? ['방금 말이 너를 불렀다.'] : []),
    thought ? acts[thought.act].saying : '방금 나온 말에 답한다.',
    '네 말투로 한두 문장만 한다. 생각 글을 그대로 읽지 않는다. 네 설정에 없는 사건이나 함께 겪은 추억은 지어내지 않는다.',
  ].join('\n');
