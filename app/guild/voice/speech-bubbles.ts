import { publishTopic } from '~/base/window-topics';

import type { Mood } from '../heart/moods';
import { detectMood, type ShownMood } from './speech-mood';
import type { ServantMouth, ServantSpeech, SpeechCue, VowelWeights } from './speech-record';

/** Whose words they are. */
interface Speaker {
  readonly id: string;
  readonly name: string;
}

/** What each servant was last said to say: later records go on from it. */
const lastSpeeches = new Map<string, ServantSpeech>();
/** The moods that each servant's latest lines named, newest first. */
const namedMoods = new Map<string, readonly (Mood | undefined)[]>();

const longestText = 1_500;

const shownText = (text: string): string => {
  const line = text.trim();
  return line.length > longestText ? `${line.slice(0, longestText)}…` : line;
};

function publishSpeech(speech: ServantSpeech): void {
  lastSpeeches.set(speech.servant, speech);
  publishTopic('servant-speech', speech);
}

export const publishMouth = (servant: string, level: number, vowel?: VowelWeights): void =>
  publishTopic('servant-mouth', { servant, level, vowel } satisfies ServantMouth);

function bubbleMood({ id }: Speaker, text: string, named: Mood | undefined): ShownMood {
  const history = namedMoods.get(id) ?? [];
  // A line that was read is shown once more without its voice, in the same mood.
  const isRepeat = lastSpeeches.get(id)?.text === text;
  if (!isRepeat) namedMoods.set(id, [named, ...history].slice(0, 4));
  return detectMood(text, named, isRepeat ? history.slice(1) : history);
}

type Sound = Pick<ServantSpeech, 'speaking' | 'lipsync'>;
const silent: Sound = { speaking: false, lipsync: 'none' };

function showLine(servant: Speaker, line: string, named: Mood | undefined, sound: Sound): void {
  const text = shownText(line);
  if (text === '') return;
  const { id, name } = servant;
  const mood = bubbleMood(servant, text, named);
  publishSpeech({ at: Date.now(), servant: id, name, text, ...sound, ...mood });
}

/** Shows a line that no voice reads. */
export const showBubble = (servant: Speaker, text: string, mood?: Mood): void =>
  showLine(servant, text, mood, silent);

/** Shows a line whose voice begins now. */
export const showSpeakingBubble = (
  servant: Speaker,
  text: string,
  lipsync: 'level' | 'fake',
  mood?: Mood,
): void => showLine(servant, text, mood, { speaking: true, lipsync });

/** Tells when the next sentences of the line are said that is being read. */
export function addSpeechCues(servantId: string, cues: readonly SpeechCue[]): void {
  const speech = lastSpeeches.get(servantId);
  if (!speech?.speaking || cues.length === 0) return;
  publishSpeech({ ...speech, cues: [...(speech.cues ?? []), ...cues] });
}

/** Shows that the servant is making an answer. */
export const showThinking = ({ id, name }: Speaker): void =>
  publishSpeech({ at: Date.now(), servant: id, name, text: '…', ...silent, thinking: true });

/** Ends the sign of thinking, if it still shows. */
export function clearThinkingBubble(servantId: string): void {
  const speech = lastSpeeches.get(servantId);
  if (!speech?.thinking) return;
  publishSpeech({ ...speech, at: Date.now(), thinking: false, hide: true });
}

/** Has a line take the place of the sign of thinking, if that still shows: the voice didn't come to it. */
export function settleThinking(servant: Speaker, text: string, mood?: Mood): void {
  if (lastSpeeches.get(servant.id)?.thinking) showBubble(servant, text, mood);
}

/** Closes the mouths of all who speak, and takes their words away. */
export function hideSpeakingBubbles(): void {
  for (const speech of [...lastSpeeches.values()]) {
    if (!speech.speaking) continue;
    publishSpeech({ ...speech, at: Date.now(), ...silent, hide: true });
    publishMouth(speech.servant, 0);
  }
}
