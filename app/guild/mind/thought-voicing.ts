import type { Thought } from './thoughts';

interface VoicingMaterial {
  /** `false` when the servant has asked enough already. */
  readonly ask: boolean;
  /** The wish from which a "want" thought came. */
  readonly want?: string;
  /** What is perceived, for a "sense" thought. */
  readonly sense?: string;
  /** What is known of the story of a "world" thought. */
  readonly story?: string;
}

/** Has the servant say a thought. */
export function voiceThoughtPrompt(
  { text, source }: Pick<Thought, 'text' | 'source'>,
  { ask, want = '', sense = '', story = '' }: VoicingMaterial,
): string {
  const thought = `방금 속으로 이런 생각이 들었다: "${text}"`;
  if (source === 'world' && story !== '') {
    return [
      '너는 사용자 곁에 있다.',
      thought,
      story,
      '사용자가 대답이 없는 건 보통이다 — 대답이 없다는 얘기는 하지 않는다.',
      ...(ask ? [] : ['이번엔 묻지 말고 들려주기만 한다 — 질문으로 끝내지 않는다.']),
    ].join('\n');
  }
  const wish = want === '' ? '네가 스스로 바라는 것' : `네가 스스로 바라는 것("${want}")`;
  return [
    '너는 사용자 곁에서 혼잣말을 한다.',
    thought,
    ...(source === 'want' ? [`${wish}에서 나온 생각이다. 네 바람과 취향으로 말한다.`] : []),
    ...(source === 'sense' && sense !== ''
      ? [`지금 느껴지는 것: ${sense} — 여기 없는 것(곡 이름 · 글 내용)은 말하지 않는다.`]
      : []),
    '이 생각을 네 말투로 사용자에게 한두 문장으로 자연스럽게 말한다. 생각 글을 그대로 읽지 않고, 없던 일을 지어내지 않는다.',
    '사용자가 대답이 없는 건 보통이다 — 대답이 없다는 얘기는 하지 않는다. 놀리더라도 다정하게, 깎아내리지 않는다.',
    ...(ask ? [] : ['이번엔 묻지 말고 혼잣말로만 한다 — 질문으로 끝내지 않는다.']),
  ].join('\n');
}

/** How much of the talk a servant sees when it says a thought. `recent`: the user spoke in the last ten minutes. */
export const voicingHistory = (
  { source }: Pick<Thought, 'source'>,
  recent: boolean,
): { readonly history: number | false; readonly tie: boolean } =>
  source === 'conversation' || source === 'event'
    ? { history: 8, tie: true }
    : { history: recent && 6, tie: false };
