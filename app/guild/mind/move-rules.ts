import { labelled } from '../words/prompt-parts';
import type { ChatMove, ComfortMove, RhythmInputs } from './reply-moves';
import type { HeldThought } from './thoughts';

/** How long an answer is, and in which spirit. */
export type Beat = 'explain' | 'warm' | 'short' | 'full';

/** The one rule of an answer's tone, as `replyRules` takes it. */
const rule = (hasPersonality: boolean, instruction: string): string =>
  [
    ...(hasPersonality ? ['위 [성격 · 말투] 그대로,'] : []),
    '친구와 주고받듯 말한다.',
    ...(instruction === '' ? [] : [`이번에는 ${instruction}`]),
  ].join(' ');

const beatInstructions: Readonly<Record<Beat, string>> = {
  explain: '',
  warm: '사용자의 마음을 먼저 받아 준다. 두세 문장.',
  short: '사용자의 말에서 하나만 집어 한 문장으로만 답한다.',
  full: '[속에 쌓아 둔 생각] 을 쏟아 낸다. 방금 한 말을 먼저 받고, 이어서 두세 문장.',
};

export const beatRule = (beat: Beat, hasPersonality: boolean): string =>
  rule(hasPersonality, beatInstructions[beat]);

const comfortInstructions: Readonly<Record<ComfortMove, string>> = {
  ask: '무슨 일이 있었는지 하나만 묻는다. 판단하기 전에 듣는다. 한두 문장.',
  remember:
    '[떠오른 것] 에서 이 말과 이어지는 것을 기억하고 있던 사람답게 꺼내 이어 준다. 두세 문장.',
  notice:
    '[오늘 사용자가 한 일] 에서 눈에 띈 것을 짚는다. 오늘이 왜 힘들었는지 먼저 알아챈 것처럼. 두세 문장.',
  tease: '이런 말을 자주 하는 것을 아는 친한 친구로서 가볍게 놀린다. 다정함이 먼저다. 두 문장.',
  self: '네 이야기를 조금 보탠다 — 네 하루, 네 기분, 요즘 바라는 것. 사용자 곁에 있는 사람으로서. 두세 문장.',
};

export const comfortMoveRule = (move: ComfortMove, hasPersonality: boolean): string =>
  rule(hasPersonality, comfortInstructions[move]);

/** What a comforting answer is told beside its rule, or "". */
export function comfortMoveNote(
  move: ComfortMove,
  { today, repeats, wants }: Pick<RhythmInputs, 'today' | 'repeats' | 'wants'>,
): string {
  if (move === 'notice' && today) {
    return labelled('오늘 사용자가 한 일 — Vesk 에 적힌 것', [
      today.done > 0 ? `- 오늘 할 일 ${today.done}개를 끝냈다` : '',
      today.left > 0 ? `- 아직 ${today.left}개가 남아 있다` : '',
      ...today.doing.slice(0, 2).map((title) => `- 지금 붙들고 있는 일: ${title}`),
    ]);
  }
  if (move === 'tease') {
    return labelled('요즘', [
      `사용자는 최근 며칠 사이 힘들다는 말을 이번 말 말고도 ${repeats}번 했다.`,
    ]);
  }
  if (move === 'self') {
    return labelled(
      '네 요즘 — 네가 속으로 바라는 것',
      wants.slice(0, 2).map((want) => `- ${want}`),
    );
  }
  return '';
}

/** In how many ways something absurd can be said. */
export const absurdShapes = [
  '뻔히 거짓인 자랑이나 겪은 이야기를 사실처럼',
  '방금 한 말에서 그럴듯한 논리로 끌어낸 엉뚱한 결론으로',
  '방금 한 말에 떠오른 작은 비밀 계획을 슬쩍 내비치며',
  '방금 한 말을 글자 그대로 알아듣고 진지하게',
  '아무 상관 없는 것을 갑자기 심각하게 물으며',
  '방금 한 말을 엄청난 사건으로 부풀려',
] as const;

interface MoveDetails {
  /** There is something of its own that the servant brings up. */
  readonly own: boolean;
  /** The user asked the servant to talk. */
  readonly floor: boolean;
  /** One of the absurd shapes. */
  readonly shape: string;
}

const selfInstruction = ({ own, floor }: MoveDetails): string => {
  if (!floor) return '방금 한 말은 한마디로 받고, [네 요즘] 을 네 일로 꺼낸다. 두세 문장.';
  const story = own
    ? '[네 요즘] 에서 하나를 네 일로 골라'
    : '네 취향, 요즘 든 생각, 지금 꽂혀 있는 것 가운데 하나로';
  return `사용자가 이야기를 너에게 맡겼다. ${story} 곧바로 네 이야기를 시작한다. 두세 문장.`;
};

export function chatMoveRule(
  move: ChatMove,
  hasPersonality: boolean,
  details: MoveDetails,
): string {
  const instructions: Readonly<Record<ChatMove, string>> = {
    opine: '방금 한 말에 대한 네 생각이나 주장으로 연다. 한두 문장.',
    self: selfInstruction(details),
    ask: '방금 한 말에 대해 하나만 묻는다. 한 문장.',
    tease: '방금 한 말을 가볍고 다정하게 놀린다. 한두 문장.',
    remember:
      '[떠오른 것] 에서 이 말과 이어지는 것을 기억하고 있던 사람답게 꺼내 이어 준다. 한두 문장.',
    wild: `${details.shape} 엉뚱한 말을 한다. 농담인 티를 내지 않고 태연하고 진지하게. 한두 문장.`,
    double:
      '사용자가 네 지난 말을 못 믿겠다고 한다. 물러서지 않고 그 말을 더 진지하게 우기며 한 걸음 더 밀고 나간다. 한두 문장.',
    oppose: '방금 한 말의 한 군데에 네 생각으로 딴지를 건다. 한두 문장.',
    cheer: '반기고 북돋운다. 좋은 점 하나를 콕 집어 말한다. 한두 문장.',
    fret: '타고난 걱정꾼답게 한 가지를 걱정한다. 한두 문장.',
    tidy: '챙길 것 하나를 짚어 준다 — 잊은 것이나 먼저 할 것. 한두 문장.',
    fond: '답하면서 아끼는 마음을 살짝 비친다 — 챙기는 작은 말이나, 끝에 같이 있어 좋다는 기색으로. 한두 문장.',
    reassure:
      '답하고 나서, 사용자가 아직 너를 좋아하는지 가볍게 확인받고 싶은 귀여운 한마디를 붙인다. 한두 문장.',
    askback:
      '방금 한 말은 짧게 받고, [떠오른 것] 에 있는 사용자의 일(전에 말한 계획이나 있었던 일)이 어떻게 됐는지 기억하고 있던 사람답게 먼저 묻는다. 한두 문장.',
  };
  return rule(hasPersonality, instructions[move]);
}

export const ownLifeNote = (own: string): string =>
  labelled('네 요즘 — 네 일상과 마음', [`- ${own.replace(/^- /, '')}`]);

/** What a full answer pours out. Some of it was never put into words. */
export const heldThoughtNote = (held: HeldThought | null): string =>
  labelled(
    '속에 쌓아 둔 생각',
    held && held.text.trim() !== ''
      ? [
          held.text.trim(),
          '(앞서부터 속으로 품고 있던 생각이다. 생각 글을 그대로 읊지 말고 네 말로.)',
        ]
      : [
          '이 대화를 하는 동안 마음속에 무언가가 쌓였다 — 네 의견, 느낌, 문득 떠오른 것. 그것을 네 말로 꺼낸다.',
        ],
  );
