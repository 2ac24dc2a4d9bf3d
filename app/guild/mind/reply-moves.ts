import { bondOf } from '../heart/bond';
import {
  bondExtraMoves,
  bondLean,
  comfortLean,
  stageLean,
  traitExtraMoves,
  traitMoveLean,
} from '../heart/move-leanings';
import { neuroticismWeight } from '../heart/traits';
import { isAchievement, isOpeningUp } from '../heart/user-tone';
import type { ServantRecord, Traits } from '../people/servant-record';
import { drawWeighted } from '../words/draws';
import { activation, isForgotten } from '../words/forgetting';
import { getPool, type HeldThought } from './thoughts';
import { strongestHeld, voiceableHeld } from './held-thoughts';

/** The small acts by which an answer goes on, in the order in which they are drawn. */
const comfortMoves = ['ask', 'remember', 'notice', 'tease', 'self'] as const;
export type ComfortMove = (typeof comfortMoves)[number];

const chatMoves = [
  'react',
  'opine',
  'self',
  'ask',
  'tease',
  'remember',
  'wild',
  'double',
  'oppose',
  'cheer',
  'fret',
  'tidy',
  'fond',
  'reassure',
  'askback',
] as const;
type ChatReaction = (typeof chatMoves)[number];
/** Simply reacting takes no rule of its own. */
export type ChatMove = Exclude<ChatReaction, 'react'>;

/** A move that is missing can't be drawn, or is leaned to as usual. */
type Weights<Move extends string = string> = Readonly<Partial<Record<Move, number>>>;

/** How the user's quests of a day stand. */
export interface TodayQuests {
  readonly done: number;
  readonly left: number;
  /** The titles of those that the user is at. */
  readonly doing: readonly string[];
}

/** Something of the servant's own life that it may bring up. */
export interface OwnLine {
  readonly key: string;
  readonly line: string;
}

/** What an answer has to go on with. */
export interface RhythmInputs {
  /** What came to the servant's mind. */
  readonly recalled: readonly string[];
  /** Null where there are no quests at all. */
  readonly today: TodayQuests | null;
  /** Of the bond, 0 to 4. */
  readonly stage: number;
  /** How often the user has been down lately. */
  readonly repeats: number;
  /** The user was away, and there is something to ask about that. */
  readonly back: boolean;
  readonly wants: readonly string[];
  /** The answer must not end in a question. */
  readonly noQuestion: boolean;
  readonly own: readonly OwnLine[];
  /** The user has cried for help in this conversation. */
  readonly cried?: boolean;
}

/** By servant and then by move or own line, when it was used last. */
type Uses = Map<string, Map<string, readonly number[]>>;
const movesUsed: Uses = new Map();
const ownLinesUsed: Uses = new Map();
const mostUses = 6;

const timesOf = (uses: Uses, servantId: string, key: string): readonly number[] =>
  uses.get(servantId)?.get(key) ?? [];

/** From 0 to 1, how present it still is that the servant did this. */
const presence = (uses: Uses, servantId: string, key: string, now: number): number =>
  activation(timesOf(uses, servantId, key), now);

function noteUse(uses: Uses, servantId: string, key: string, now: number): void {
  const known = [...(uses.get(servantId) ?? [])].filter(([, times]) => !isForgotten(times, now));
  const times = [...timesOf(uses, servantId, key), now].slice(-mostUses);
  uses.set(servantId, new Map(known).set(key, times));
}

const heavyDistress = /우울|외로|무기력|눈물|울고|불안|무서|괴로|자존감|막막|포기/;

/** How the servant comforts the user; null for simply being there. */
export function pickComfortMove(
  { id }: ServantRecord,
  message: string,
  inputs: RhythmInputs,
  now: number,
): ComfortMove | null {
  const { recalled, today, stage, repeats, wants, noQuestion } = inputs;
  const hasNoticed = today && (today.done >= 2 || today.left >= 3 || today.doing.length > 0);
  const mayTease = !heavyDistress.test(message) && repeats >= 1 && stage >= 2;
  const weights: Weights<ComfortMove> = {
    ask: noQuestion ? 0 : 1,
    remember: recalled.length > 0 ? 2.5 : 0,
    notice: hasNoticed ? 2.5 : 0,
    tease: mayTease ? 1.5 + 0.3 * Math.min(repeats, 3) : 0,
    self: wants.length > 0 ? 0.8 : 0,
  };
  const lean: Weights = comfortLean(stage);
  const weightOf = (move: ComfortMove) =>
    (weights[move] ?? 0) * (lean[move] ?? 1) * (1 - presence(movesUsed, id, move, now));
  const move = drawWeighted(comfortMoves, weightOf, Math.random());
  if (move) noteUse(movesUsed, id, move, now);
  return move;
}

const floorWords = new RegExp(
  [
    '심심|아무\\s*(?:얘기|이야기|말|거)|(?:얘기|이야기|썰)\\s*(?:좀\\s*)?(?:해|들려)',
    '재밌는\\s*(?:거|얘기|일)|[너넌니네]\\s*[는가도]?\\s*(?:어때|어땠|뭐|요즘)',
    '뭐\\s*(?:해|하냐|하니|했)|할\\s*말\\s*없|놀아',
  ].join('|'),
);
const disbeliefWords = new RegExp(
  [
    '뭐래|(?:뭔|무슨)\\s*소리|뭐라는|뭐라고\\?|거짓말|구라|뻥|말이\\s*돼|말도\\s*안|에바|어이없',
    '헛소리|개소리|미쳤|ㅁㅊ|뭐야\\s*그게|갑자기[?？]',
  ].join('|'),
);

/** How much more or less each setting of a servant has it say absurd things. */
const wildness = [0, 0.5, 1, 2, 3.5] as const;

interface ChatMoment {
  /** The servant's character as it shows now. */
  readonly traits: Traits;
  readonly now: number;
}

/** A move, and what it needs. */
interface ChosenMove {
  readonly move: ChatMove;
  /** Something of its own that the servant brings up; "" for nothing. */
  readonly own: string;
  /** The thought from which that comes. */
  readonly held: HeldThought | null;
  /** The user asked the servant to talk. */
  readonly floor: boolean;
}

/** How the servant goes on with light talk; null for simply reacting. */
export function pickMove(
  servant: ServantRecord,
  message: string,
  inputs: RhythmInputs,
  { traits, now }: ChatMoment,
): ChosenMove | null {
  const { id } = servant;
  const isDoubted = disbeliefWords.test(message);
  const floor = !isDoubted && floorWords.test(message);
  const strongest = strongestHeld(
    voiceableHeld(getPool(id)).filter(({ text }) => text.trim() !== ''),
    now,
  );
  const ownLine = inputs.own.find(
    ({ key, line }) => line.trim() !== '' && presence(ownLinesUsed, id, key, now) < 0.3,
  );
  const own = strongest?.text ?? ownLine?.line ?? '';

  const weights = chatWeights(servant, message, inputs, {
    isDoubted,
    floor,
    hasOwn: own !== '',
    traits,
    now,
  });
  const leans: readonly Weights[] = [
    traitMoveLean(traits),
    stageLean(inputs.stage),
    bondLean(bondOf(id)),
  ];
  const weightOf = (move: ChatReaction) => {
    const isFresh = move === 'double' || (move === 'self' && floor);
    const freshness = isFresh ? 1 : 1 - presence(movesUsed, id, move, now);
    return leans.reduce(
      (weight, lean) => weight * (lean[move] ?? 1),
      (weights[move] ?? 0) * freshness,
    );
  };
  const move = drawWeighted(chatMoves, weightOf, Math.random());
  if (move === null || move === 'react') return null;
  noteUse(movesUsed, id, move, now);
  if (move !== 'self' || own === '') return { move, own: '', held: null, floor };
  if (!strongest && ownLine) noteUse(ownLinesUsed, id, ownLine.key, now);
  return { move, own, held: strongest, floor };
}

interface ChatGround extends ChatMoment {
  readonly isDoubted: boolean;
  readonly floor: boolean;
  readonly hasOwn: boolean;
}

/** How likely each move is, before character and bond lean to some. */
function chatWeights(
  { id, traits: ownTraits, wild: level = 2 }: ServantRecord,
  message: string,
  { recalled, stage, back, noQuestion }: RhythmInputs,
  { isDoubted, floor, hasOwn, traits, now }: ChatGround,
): Weights<ChatReaction> {
  const isPersonal = isOpeningUp(message) || isAchievement(message);
  const absurd = isPersonal ? 0 : (wildness[level] ?? 1);
  const tease = stage >= 2 ? 0.5 : 0;
  if (isDoubted) return { opine: 0.5, tease, wild: 0.5 * absurd, double: 4 };
  const remember = (weight: number) => (recalled.length > 0 ? weight : 0);
  if (floor) {
    return { opine: 1.5, self: 4, remember: remember(1.5), wild: 2 * absurd };
  }
  const fromTraits = traitExtraMoves(traits);
  const fromBond = bondExtraMoves(bondOf(id), now, neuroticismWeight(ownTraits));
  return {
    ...fromTraits,
    ...fromBond,
    cheer: fromTraits.cheer + fromBond.cheer,
    react: 1.2,
    opine: 1.6,
    self: hasOwn ? 0.7 : 0,
    ask: noQuestion ? 0 : 0.8,
    tease,
    remember: remember(2),
    wild: 1.3 * absurd,
    askback: back ? 4 : 0,
  };
}
