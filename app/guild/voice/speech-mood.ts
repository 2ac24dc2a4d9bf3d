import type { Mood } from '../heart/moods';

/** A mood, and how strongly it shows, from 0 to 1. */
export interface ShownMood {
  readonly mood: Mood;
  readonly strength: number;
}

/** Of equal moods the first one holds. */
const moodWords: readonly (readonly [Mood, RegExp])[] = [
  [
    'happy',
    /좋아요|좋네요|좋은|좋겠|기뻐|기쁘|축하|다행|잘했|잘하셨|멋지|멋져|훌륭|완료했|끝냈|ㅎㅎ|고마워|고맙|감사/g,
  ],
  ['excited', /대박|최고|굉장|엄청나|신나|짱이|우와|와아|해냈|드디어/g],
  [
    'sad',
    /미안|죄송|아쉽|아쉬워|슬프|슬퍼|안타깝|유감|속상|실패했|못 했|못했|안 됐|안됐|오류가|에러가|ㅠ|ㅜ/g,
  ],
  ['angry', /화나|화가 나|짜증|용서 못|그만하세요|그만해|열받/g],
  ['surprised', /헉|어머|깜짝|놀랐|놀라|세상에|정말요\?|진짜요\?|어라\?|설마/g],
  ['shy', /부끄|쑥스|칭찬해 주|과찬|헤헤/g],
  ['smug', /당연하죠|당연히 제가|역시 제가|후후|흐흥|맡겨만|제가 누군데/g],
  ['flustered', /어떡해|어떡하|당황|으앗|허둥|헉헉|아앗/g],
];
const loudMoods: ReadonlySet<Mood> = new Set(['excited', 'surprised', 'angry']);

const countOf = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

/**
 * The mood that a line shows: by its words, by its marks of exclamation, and by the mood that the reply itself
 * named. That weighs less the more of the latest lines (`history`, newest first) named the same.
 */
export function detectMood(
  text: string,
  named: Mood | undefined,
  history: readonly (Mood | undefined)[],
): ShownMood {
  const read = text.slice(0, 400);
  const firstOther = history.findIndex((mood) => mood !== named);
  const repeats = firstOther < 0 ? history.length : firstOther;
  const loudness = Math.min(1, countOf(read, /[!！]/g) / 2);
  let best: ShownMood = { mood: 'neutral', strength: 0 };
  for (const [mood, words] of moodWords) {
    const count = countOf(read, words);
    const strength =
      (mood === named ? 0.45 * 0.5 ** repeats : 0) +
      (0.6 * count) / (count + 1) +
      (loudMoods.has(mood) ? 0.15 * loudness : 0);
    if (strength > best.strength) best = { mood, strength };
  }
  // Sums such as 0.3 come out a little below.
  if (best.strength < 0.3 - 1e-9) return { mood: 'neutral', strength: 0 };
  return { ...best, strength: Math.min(1, best.strength) };
}
