import { day } from '~/base/durations';

import { GaveWay } from '../brains/background-asks';
import { applyImpact, readInnerThought } from '../heart/outlook';
import { fullBeatOffset } from '../heart/move-leanings';
import { traitsNow } from '../heart/heart-now';
import { shownName, type ServantRecord } from '../people/servant-record';
import { isSaid, type TalkLine } from '../talk/talk-lines';
import { sessionLines, speakerOf } from '../talk/transcript';
import { isCryForHelp } from '../words/crisis-words';
import { joinSections, labelled } from '../words/prompt-parts';
import { closingWords, explainWords } from '../words/sentences';
import type { ToldQuest } from './idle-beats';
import {
  easeHeld,
  heldWeight,
  holdThought,
  replyHeldThoughts,
  strongestHeld,
  voiceableHeld,
  wordlessWeight,
} from './held-thoughts';
import { readLater, scheduleLater } from './later-thoughts';
import {
  absurdShapes,
  beatRule,
  chatMoveRule,
  comfortMoveNote,
  comfortMoveRule,
  heldThoughtNote,
  ownLifeNote,
  type Beat,
} from './move-rules';
import {
  pickComfortMove,
  pickMove,
  type ChatMove,
  type ComfortMove,
  type RhythmInputs,
  type TodayQuests,
} from './reply-moves';
import { dropThought, getPool, setReplyThoughts, type HeldThought } from './thoughts';

/** How a servant answers one message. */
export interface RhythmPlan {
  readonly beat: Beat;
  /** The most sentences. */
  readonly limit: number;
  readonly rule: string;
  /** What the answer is told beside the rule. */
  readonly note?: string;
  /** The thought that the answer is to voice. */
  readonly held: HeldThought | null;
  /** How the answer goes on, where that was decided. */
  readonly move?: ComfortMove | ChatMove;
}

const limits: Readonly<Record<Beat, number>> = { explain: 6, full: 4, warm: 3, short: 3 };

const distressWords =
  /우울|힘들|힘드|슬퍼|슬프|외로|지쳤|지친다|귀찮|무기력|눈물|울고|불안|무서|괴로|죽고\s*싶|포기|막막|자존감|연락\s*안/;

/**
 * Decides how a servant answers a message; null when its rhythm is switched off. Without `inputs` only the
 * length and the spirit are decided. `random`, from 0 to 1, is the servant's mood to pour out what it holds.
 */
export function planRhythm(
  servant: ServantRecord,
  message: string,
  now: number = Date.now(),
  random: number = Math.random(),
  inputs?: RhythmInputs,
): RhythmPlan | null {
  if (servant.rhythm === false) return null;
  const hasPersonality = servant.personality.trim() !== '';
  const traits = traitsNow(servant, now, inputs?.stage);
  const beat = beatOf(message, inputs?.cried === true, () => {
    const weights = replyHeldThoughts(getPool(servant.id)).map((held) => heldWeight(held, now));
    const weight = weights.reduce((sum, one) => sum + one, 0);
    return weights.length > 0 && weight >= 5.5 + fullBeatOffset(traits) + (random - 0.5) * 3;
  });
  const plain = { beat, limit: limits[beat], rule: beatRule(beat, hasPersonality), held: null };

  if (beat === 'full') {
    const held = strongestHeld(voiceableHeld(getPool(servant.id)), now);
    return { ...plain, held, note: heldThoughtNote(held) };
  }
  if (!inputs || beat === 'explain' || inputs.cried || isCryForHelp(message)) return plain;
  if (beat === 'warm') {
    const move = pickComfortMove(servant, message, inputs, now);
    if (!move) return plain;
    const note = comfortMoveNote(move, inputs);
    return { ...plain, rule: comfortMoveRule(move, hasPersonality), ...(note && { note }), move };
  }
  if (closingWords.test(message.trim())) return plain;
  const chosen = pickMove(servant, message, inputs, { traits, now });
  if (!chosen) return plain;
  const { move, own, held, floor } = chosen;
  const shape = move === 'wild' ? drawShape(servant.id) : '';
  const rule = chatMoveRule(move, hasPersonality, { own: own !== '', floor, shape });
  return { ...plain, rule, move, held, ...(own !== '' && { note: ownLifeNote(own) }) };
}

/** Whoever cries for help is met with warmth, whatever else the message asks, and so it goes on. */
function beatOf(message: string, cried: boolean, isFull: () => boolean): Beat {
  if (isCryForHelp(message)) return 'warm';
  if (explainWords.test(message)) return 'explain';
  if (cried || distressWords.test(message)) return 'warm';
  if (closingWords.test(message.trim())) return 'short';
  return isFull() ? 'full' : 'short';
}

/** By servant, the absurd shape that it used last. */
const lastShapes = new Map<string, number>();

/** Never the same twice in a row. */
function drawShape(servantId: string): string {
  const drawn = Math.floor(Math.random() * absurdShapes.length);
  const isRepeated = lastShapes.get(servantId) === drawn;
  const index = isRepeated ? (drawn + 1) % absurdShapes.length : drawn;
  lastShapes.set(servantId, index);
  return absurdShapes[index] ?? absurdShapes[0];
}

/** How the user's own quests of a day stand. */
export function todayQuests(quests: readonly ToldQuest[], today: string): TodayQuests {
  const own = quests.filter(({ title, assignee }) => title.trim() !== '' && !assignee);
  const due = own.filter(
    ({ status, date, end }) =>
      status !== 'doing' && date !== null && date <= today && today <= (end ?? date),
  );
  const done = due.filter(({ status }) => status === 'done').length;
  return {
    done,
    left: due.length - done,
    doing: own.filter(({ status }) => status === 'doing').map(({ title }) => title.trim()),
  };
}

const recently = 3 * day;

/** How often the user was down in the last three days. */
export const distressRepeats = (lines: readonly TalkLine[], now: number): number =>
  lines.filter(
    ({ role, aside, at, text }) =>
      role === 'user' && !aside && now - at < recently && distressWords.test(text),
  ).length;

/** Has a model tell what the servant kept to itself in its last answer. */
function innerThoughtPrompt(name: string, personality: string, lines: readonly TalkLine[]): string {
  const talk = sessionLines(lines, lines.at(-1)?.at ?? 0)
    .filter((line) => isSaid(line) && !line.aside)
    .slice(-6)
    .map((line) => `${speakerOf(line, name)}: ${line.text.trim()}`);
  return joinSections([
    `너는 "${name}" 의 속마음을 적는다.`,
    labelled(`${name} 는 이런 캐릭터다`, [personality.trim().slice(0, 1_200)]),
    labelled('대화', talk),
    [
      `"${name}"는 방금 마지막 답을 했다. 사용자의 마지막 말과 제 답을 두고 입 밖에 내지 않은 생각을 하나 적는다 — 의견, 느낌, 떠오른 것, 궁금해진 것. 15단어쯤의 속말로. 예: "저렇게 말해도 속으로는 꽤 기대하는 것 같은데."`,
      '- 무게: 얼마나 말하고 싶은 생각인지 1~5. 1 지나가는 생각 · 3 말하고 싶다 · 5 꼭 말해야겠다',
      '- 영향: 이 대화가 마음에 준 것, 각각 -2.0~+2.0. 기분(좋아졌나 나빠졌나), 보람(쓸모 있었나), 지침(버거웠나). 여느 대화면 0에 가깝다.',
      '- 나중에: 시간이 지난 뒤 다시 생각해 볼 일이 있을 때만 그 까닭(15단어쯤, 보낼 말을 미리 쓰지 않는다)과 지금부터 몇 분 뒤인지. 없으면 null — 대개 null 이다.',
      'JSON 하나만: {"생각":"…","무게":숫자,"영향":{"기분":숫자,"보람":숫자,"지침":숫자},"나중에":null 또는 {"까닭":"…","분":숫자}}',
    ].join('\n'),
  ]);
}

/**
 * What an answer leaves in the servant: a thought that it kept to itself, a changed mood, perhaps something to
 * come back to. `lines` are the talk with the answer. Never fails: without a model, something wordless stays.
 */
export async function reflectOnReply(
  servant: ServantRecord,
  { beat, held: voiced }: RhythmPlan,
  lines: readonly TalkLine[],
  ask: (prompt: string) => Promise<string | null>,
): Promise<void> {
  const { id, personality } = servant;
  if (voiced) {
    dropThought(id, voiced.id);
    setReplyThoughts(id, easeHeld(replyHeldThoughts(getPool(id)), Date.now()));
  }
  if (beat === 'explain') return;
  const prompt = innerThoughtPrompt(shownName(servant), personality, lines);
  let reply: string | null = null;
  try {
    reply = await ask(prompt);
  } catch (error) {
    // The next answer is thought about together with this one.
    if (error instanceof GaveWay) return;
  }
  const thought = readInnerThought(reply ?? '');
  const now = Date.now();
  if (thought?.impact) applyImpact(id, thought.impact);
  scheduleLater(id, readLater(thought?.later, now, `later:${crypto.randomUUID()}`));
  const { text, weight } = thought ?? { text: '', weight: wordlessWeight };
  const held = replyHeldThoughts(getPool(id));
  setReplyThoughts(id, holdThought(held, { text, weight }, now, crypto.randomUUID()));
}
