import { fieldsOf, isRecord, textsOf, type Fields } from '~/base/fields';
import { listedServants } from '~/workspace/servant-ids';

/** The axes of a character, each from -2 to 2; a missing one is 0. */
export const traitKeys = ['e', 'a', 'c', 'n', 'o'] as const;
export type TraitKey = (typeof traitKeys)[number];
export type Traits = Readonly<Partial<Record<TraitKey, number>>>;

/** How a servant sounds. Only the Japanese voice takes the last four. */
export interface VoiceSettings {
  readonly voice: 'off' | 'system' | 'aivis' | 'compatible';
  readonly styleId: number | null;
  readonly speed: number;
  /** Reads each new line aloud. */
  readonly autoSpeak: boolean;
  readonly intonation?: number;
  readonly tempo?: number;
  readonly pitch?: number;
  readonly volume?: number;
}

export interface ServantRecord {
  /** Everything that is kept for a servant bears it. It never changes. */
  readonly id: string;
  readonly name: string;
  readonly aliases: readonly string[];
  readonly epithet: string;
  readonly sigil: string;
  /** The brain. One that this window doesn't have is stood in for by Claude. */
  readonly agentId: string;
  /** Empty for the brain's own choice; so is `reasoning`. */
  readonly model: string;
  readonly reasoning: string;
  /** What older versions kept beside the personality. Empty once it was folded into it. */
  readonly prompt: string;
  readonly personality: string;
  /** Kept for older versions; nothing reads it. */
  readonly modelId: string;
  /** Null for the usual voice. */
  readonly voice: VoiceSettings | null;
  readonly createdAt: number;
  readonly updatedAt: number;
  /** What the servant calls the user. */
  readonly callMe?: string;
  /** The vault path of the face picture. */
  readonly avatar?: string;
  /** Only `false` turns the inner summary off; so with `rhythm`. */
  readonly gist?: boolean;
  readonly rhythm?: boolean;
  /** From 0 to 4; 2 when missing. */
  readonly wild?: number;
  readonly traits?: Traits;
  /** Stands for the id where something is drawn by it. */
  readonly seed?: number;
}

/** What a servant is called where a name has to stand. */
export const shownName = ({ name }: Pick<ServantRecord, 'name'>): string => name.trim() || '서번트';

/** What a servant is before anybody says so. */
export const newServant = {
  aliases: [],
  epithet: '',
  sigil: 'ᚹ',
  agentId: 'claude',
  model: '',
  reasoning: '',
  prompt: '',
  personality: '',
  modelId: '',
  voice: null,
} as const;

/** The servants of a vault that has no file of them yet. */
export const defaultServants = (now: number): readonly ServantRecord[] => [
  {
    ...newServant,
    id: 'servant_first',
    name: '아리',
    aliases: ['ari'],
    epithet: '동반자',
    personality:
      '다정하고 장난스럽지만 요점은 짧게 말한다.\n\n' +
      '사용자의 하루를 함께하며 이야기하고, 부탁하면 할 일과 메모를 정리한다. ' +
      '할 일을 제안할 때는 한 줄에 하나씩 "- " 로 시작해 적는다.',
    createdAt: now,
    updatedAt: now,
  },
  {
    ...newServant,
    id: 'servant_codex',
    name: 'Codex',
    aliases: ['코덱스'],
    epithet: '기술자',
    sigil: 'ᚲ',
    agentId: 'codex',
    personality:
      '침착하고 정확하다. 근거를 먼저 말한다.\n\n' +
      '코드와 기술 문제를 설명하고 작업 계획을 세운다. 실제 코드 수정은 주문에서 한다고 안내한다.',
    voice: { voice: 'off', styleId: null, speed: 1, autoSpeak: false },
    createdAt: now,
    updatedAt: now,
  },
];

/** The servants of the vault's file, or the first two where it has none. What has the wrong type counts as missing. */
export function normalizeServants(file: unknown, now: number): readonly ServantRecord[] {
  const servants = listedServants(file)?.flatMap((entry) => {
    const servant = isRecord(entry) ? readServant(fieldsOf(entry), now) : null;
    return servant ? [servant] : [];
  });
  return servants?.length ? servants : defaultServants(now);
}

function readServant(fields: Fields, now: number): ServantRecord | null {
  const { id, name } = fields;
  if (typeof id !== 'string' || typeof name !== 'string' || name.trim() === '') return null;
  const text = (key: string, otherwise = '') => maybeText(fields[key]) ?? otherwise;
  const time = (key: string) => maybeNumber(fields[key]) ?? now;
  return {
    id,
    name,
    aliases: textsOf(fields.aliases),
    epithet: text('epithet'),
    sigil: text('sigil', newServant.sigil),
    agentId: text('agentId', newServant.agentId),
    model: text('model'),
    reasoning: text('reasoning'),
    prompt: text('prompt'),
    personality: text('personality'),
    modelId: text('modelId'),
    voice: readVoice(fields.voice),
    createdAt: time('createdAt'),
    updatedAt: time('updatedAt'),
    callMe: maybeText(fields.callMe),
    avatar: maybeText(fields.avatar),
    gist: maybeSwitch(fields.gist),
    rhythm: maybeSwitch(fields.rhythm),
    wild: [0, 1, 2, 3, 4].find((level) => level === fields.wild),
    traits: isRecord(fields.traits) ? readTraits(fields.traits) : undefined,
    seed: maybeNumber(fields.seed),
  };
}

const maybeText = (value: unknown) => (typeof value === 'string' ? value : undefined);
const maybeNumber = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;
const maybeSwitch = (value: unknown) => (typeof value === 'boolean' ? value : undefined);

const readTraits = (traits: Fields): Traits =>
  Object.fromEntries(
    traitKeys.flatMap((key) => {
      const level = maybeNumber(traits[key]);
      return level === undefined ? [] : [[key, level]];
    }),
  );

const voices = ['off', 'system', 'aivis', 'compatible'] as const;

function readVoice(value: unknown): VoiceSettings | null {
  const fields = fieldsOf(value);
  const voice = voices.find((known) => known === fields.voice);
  if (!voice) return null;
  return {
    voice,
    styleId: maybeNumber(fields.styleId) ?? null,
    speed: maybeNumber(fields.speed) ?? 1,
    autoSpeak: fields.autoSpeak === true,
    intonation: maybeNumber(fields.intonation),
    tempo: maybeNumber(fields.tempo),
    pitch: maybeNumber(fields.pitch),
    volume: maybeNumber(fields.volume),
  };
}

/** A servant is called by "@" and its name, which ends where a word does. */
const namePattern = /^[\p{L}_][\p{L}\p{N}_-]*$/u;

/**
 * Why a servant can't have this name, as a sentence, or "". `ownId` is the one that is being named, null for
 * a new one.
 */
export function nameProblem(
  name: string,
  ownId: string | null,
  servants: readonly ServantRecord[],
): string {
  const wanted = name.trim();
  if (wanted === '') return '이름을 적어 주세요.';
  if (!namePattern.test(wanted)) {
    return '이름은 글자로 시작하고 띄어쓰기 없이 적어요 — @이름 으로 부르기 때문이에요.';
  }
  const isTaken = servants.some(
    (servant) =>
      servant.id !== ownId &&
      [servant.name, ...servant.aliases].some(
        (taken) => taken.trim().toLowerCase() === wanted.toLowerCase(),
      ),
  );
  return isTaken ? `‘${wanted}’ 이름을 다른 서번트가 쓰고 있어요.` : '';
}
