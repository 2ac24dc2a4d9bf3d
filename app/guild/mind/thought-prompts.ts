import { fieldsOf, textsOf } from '~/base/fields';
import { clamp } from '~/base/numbers';

import { bigramSimilarity } from '../words/likeness';
import { modelNumber, readModelJson, shortText } from '../words/model-json';
import { joinSections, labelled } from '../words/prompt-parts';
import { thoughtSources, type Thought, type WorldStory } from './thoughts';

/** What a servant has before it when it thinks. Empty texts and lists count as missing. */
export interface ThoughtPromptContext {
  readonly name: string;
  readonly personality: string;
  /** What the user is doing. */
  readonly known: readonly string[];
  readonly conversation: readonly string[];
  /** What just happened. */
  readonly event: string;
  /** The user's quests of today, as lines of a list. */
  readonly todos: readonly string[];
  readonly senses: readonly string[];
  readonly memories: readonly string[];
  readonly world: readonly WorldStory[];
  /** What the servant wishes for, as lines of a list. */
  readonly wants: readonly string[];
  readonly clock: string;
  /** The hour was spoken of enough. */
  readonly timeStale: boolean;
  readonly musing: string;
  /** The texts of what the servant thinks already. */
  readonly held?: readonly string[];
  /** What the user said since the oldest thought that was put off and is due. */
  readonly laterHeard?: readonly string[];
}

type Context = ThoughtPromptContext;

const listed = (texts: readonly string[]) =>
  texts.filter((text) => text.trim() !== '').map((text) => `- ${text}`);

const numbered = (texts: readonly string[]) => texts.map((text, index) => `${index + 1}. ${text}`);

/** The sections in which both prompts show the same. */
const sections = {
  persona: ({ name, personality }: Context) =>
    labelled(`${name} 의 성격 · 말투`, [personality.trim().slice(0, 1_600)]),
  known: ({ known }: Context) =>
    labelled('사용자가 하고 있는 일 — 곁에서 보아 이미 알고 있다', listed(known)),
  conversation: (lines: readonly string[]) => labelled('방금까지의 대화(오래된 것부터)', lines),
  event: ({ event }: Context) => labelled('방금 일어난 일', [event]),
  todos: (lines: readonly string[]) => labelled('사용자의 오늘 할 일', lines),
  senses: ({ senses }: Context) =>
    labelled('지금 느껴지는 것 — 귀 · 눈으로 지금 알고 있는 것', listed(senses)),
  world: ({ world }: Context) =>
    labelled(
      '바깥 소식 — 요즘 사람들이 해커뉴스에서 읽는 글(제목만 봤다, 본문은 아직 안 읽었다)',
      numbered(
        world.map(({ title, score, comments }) =>
          score > 0 ? `${title} (점수 ${score} · 댓글 ${comments})` : title,
        ),
      ),
    ),
  wants: ({ name, wants }: Context) =>
    labelled(`네가 요즘 바라는 것 — 누가 시킨 게 아니라 ${name} 의 마음에서 나온 것`, wants),
} as const;

/** Has a model think three new things on a servant's behalf. */
export function thoughtPrompt(context: Context): string {
  const { name, clock, timeStale, musing, memories, held = [] } = context;
  const grain = `생각의 결 하나: ${musing}`;
  return joinSections([
    `너는 "${name}"의 속마음이다. 사용자 곁에 있는 "${name}"가 지금 이 순간 속으로 하는 생각을 적는다. 입 밖에 내는 말이 아니라 생각이다.`,
    sections.persona(context),
    sections.known(context),
    sections.conversation(context.conversation),
    sections.event(context),
    sections.todos(context.todos),
    sections.senses(context),
    labelled('문득 떠오른 기억 — 예전에 사용자에게 들은 것', listed(memories)),
    sections.world(context),
    sections.wants(context),
    labelled('지금', [timeStale ? grain : `${clock}. ${grain}`]),
    labelled('이미 품고 있는 생각 — 겹치지 않게', listed(held)),
    labelled('할 일', thinkingRules(context)),
  ]);
}

const joinNames = (names: readonly (string | false)[]) =>
  names.filter((name) => name !== false).join(' · ');

function thinkingRules(context: Context): readonly string[] {
  const { timeStale } = context;
  const hasStories = context.world.length > 0;
  const hasWants = context.wants.length > 0;
  const hasSenses = context.senses.length > 0;
  const hasTodos = context.todos.length > 0;
  const hasEvent = context.event !== '';
  const hasTalk = context.conversation.length > 0;

  const materials = joinNames([
    hasStories && '바깥 소식',
    hasWants && '바라는 것',
    hasSenses && '느껴지는 것',
    context.memories.length > 0 && '기억',
    hasTodos && '오늘 할 일',
    '생각의 결',
    !timeStale && '시간',
    hasTalk && '대화',
  ]);
  const sources = joinNames([
    'conversation',
    hasTodos && 'doing(오늘 할 일)',
    'memory',
    'musing(생각의 결)',
    !timeStale && 'time',
    hasEvent && 'event',
    hasWants && 'want(네가 바라는 것)',
    hasSenses && 'sense(지금 느껴지는 것)',
    hasStories && 'world(바깥 소식)',
  ]);

  const first = hasEvent
    ? '[방금 일어난 일] 에 대한 반응이다(source 는 event)'
    : hasTalk
      ? '[방금까지의 대화] 에 대한 반응이다'
      : timeStale
        ? '생각의 결에서 불쑥 나온다'
        : '지금 시간과 기분에서 불쑥 나온다';
  const fromMaterials = `재료(${materials})에서 나온다 — 궁금함, 걱정, 장난기, 사용자에 대한 작은 깨달음 가운데 하나로`;
  const fromStory =
    '[바깥 소식] 에서 네 취향에 끌리는 글 하나를 보고 든 생각이다. source 는 world, 글의 번호는 item 에만 적고 생각에는 쓰지 않는다. 제목보다 많이 아는 척하지 않는다';
  const fromWant = '[네가 요즘 바라는 것] 에서 나온다(source 는 want)';
  const others =
    hasStories || hasWants
      ? [
          `- 둘째는 ${hasStories ? fromStory : fromMaterials}.`,
          `- 셋째는 ${hasWants ? fromWant : fromMaterials}.`,
        ]
      : [`- 둘째와 셋째는 ${fromMaterials}.`];

  return [
    '- 지금 이 순간의 속생각을 서로 다르게 세 개 적는다.',
    `- 첫째는 충동적인 생각이다(quick: true). ${first}.`,
    ...others,
    ...(hasSenses
      ? [
          '- 사용자가 컴퓨터로 하는 일은 [지금 느껴지는 것] 에 적힌 것뿐이다. 그 밖은 짐작하지 않는다.',
        ]
      : []),
    ...(context.known.length > 0
      ? ['- 사용자가 무엇을 하는지는 이미 안다. 묻지 말고 그 곁에서 생각한다.']
      : []),
    ...(hasTodos ? ['- 사용자의 오늘 할 일을 마음에 두되 재촉하지 않는다.'] : []),
    '- 하나에 15단어쯤, "…네", "…할까", "…궁금하다" 같은 속말로 적는다. 사용자에게 건네는 말이 아니다.',
    '- 없던 일, 함께한 적 없는 추억, 꾸며 낸 사연은 쓰지 않는다. 사용자에 대해서는 위에 적힌 것만 쓴다.',
    `- source 는 그 생각이 나온 재료 하나다: ${sources}`,
    '- topic 은 무엇에 대한 생각인지 명사 두세 개로 적는다.',
    `- JSON 하나만: ${hasStories ? storyExample : plainExample}`,
  ];
}

const firstExample = '{"text":"…","source":"conversation","quick":true,"topic":"…"}';
const memoryExample = '{"text":"…","source":"memory","quick":false,"topic":"…"}';
const storyExample = `{"thoughts":[${firstExample},{"text":"…","source":"world","item":2,"quick":false,"topic":"…"},${memoryExample}]}`;
const plainExample = `{"thoughts":[${firstExample},${memoryExample},{"text":"…","source":"musing","quick":false,"topic":"…"}]}`;

const listIn = (reply: string, key: string): readonly unknown[] => {
  const list = readModelJson(reply)?.[key];
  return Array.isArray(list) ? list : [];
};

const mostThoughts = 3;
const longestThought = 120;

/**
 * The thoughts of a model's reply. Where something happened, the first sudden one is about that. `world` are
 * the stories that the model saw.
 */
export function parseThoughts(
  reply: string,
  now: number,
  newId: () => string,
  event: boolean,
  world: readonly WorldStory[],
): readonly Thought[] {
  const thoughts: Thought[] = [];
  for (const entry of listIn(reply, 'thoughts')) {
    const fields = fieldsOf(entry);
    const text = shortText(fields.text);
    const isKnown = thoughts.some((other) => bigramSimilarity(other.text, text) >= 0.6);
    if (text === '' || text.length > longestThought || isKnown) continue;
    const quick = fields.quick === true || (event && thoughts.length === 0);
    const isReaction = event && quick && thoughts.every(({ source }) => source !== 'event');
    const named = thoughtSources.find((source) => source === fields.source) ?? 'musing';
    const story = world[(modelNumber(fields.item) ?? 0) - 1];
    const source = isReaction ? 'event' : named === 'world' && !story ? 'musing' : named;
    const topic = shortText(fields.topic, 24);
    thoughts.push({
      id: newId(),
      text,
      source,
      quick,
      at: now,
      ...(topic !== '' && { topic }),
      ...(source === 'world' && { ref: story }),
    });
  }
  return thoughts.slice(0, mostThoughts);
}

/** Has a model tell how much the servant wants to say each of its thoughts. */
export function ratingPrompt(context: Context, thoughts: readonly Thought[]): string {
  const { name, conversation, todos, clock, laterHeard = [] } = context;
  const isLater = ({ origin }: Thought) => origin === 'later';
  const hasLater = thoughts.some(isLater);
  const heardLabel = '미뤄 둔 생각을 품은 뒤 사용자가 한 말';
  const heard =
    laterHeard.length > 0
      ? labelled(`${heardLabel}(오래된 것부터)`, listed(laterHeard))
      : labelled(heardLabel, ['(없다)']);
  return joinSections([
    `너는 "${name}"다. 아래는 네가 지금 품고 있는 속생각이다. 하나하나를 지금 사용자에게 얼마나 말하고 싶은지 점수를 매긴다.`,
    sections.persona(context),
    sections.known(context),
    sections.conversation(conversation.slice(-6)),
    sections.event(context),
    sections.todos(todos.slice(0, 3)),
    sections.senses(context),
    sections.world(context),
    sections.wants(context),
    labelled('지금', [clock]),
    hasLater ? heard : '',
    labelled(
      '속생각',
      numbered(
        thoughts.map((thought) =>
          isLater(thought)
            ? `(미뤄 둔 생각 — 전에 나중에 다시 생각하기로 한 것) ${thought.text}`
            : thought.text,
        ),
      ),
    ),
    labelled('따져 볼 것', [
      '- 관련: 지금의 사용자, 나눈 대화, 느껴지는 것과 닿아 있는가. 바깥 소식에서 나온 생각은 네가 얼마나 끌리는지로 보고, 사용자와 상관없다고 깎지 않는다.',
      '- 궁금함: 정말로 알고 싶거나 나누고 싶은가.',
      '- 새로움: 새로 보태는 것이 있는가. 뻔한 맞장구나 아무 때나 할 수 있는 말이면 낮다.',
      '- 때: 지금이 아니면 늦는가. 방금 일어난 일에 대한 반응이면 높다.',
      '- 흐름: 대화와 분위기에 맞는가. 분위기를 깨면 낮다.',
      ...(hasLater
        ? [
            '- 미뤄 둔 생각은 그 뒤 사용자가 한 말을 보고 다시 정한다. 이미 풀렸거나(사용자가 먼저 꺼냈거나) 이제 어울리지 않으면 1점이다.',
          ]
        : []),
      '[점수] 1 = 속으로만 두는 게 낫다 · 2 = 한참 조용하면 몰라도 · 3 = 조용할 때 꺼낼 만하다 · 4 = 꺼내고 싶다 · 5 = 지금 꼭 말하고 싶다.',
      '점수를 매기기 전에 말할 까닭(for) 둘과 말하지 않을 까닭(against) 둘을 짧게 적는다. 후하게 주지 않는다 — 대부분은 2~3점이다.',
      'JSON 하나만: {"ratings":[{"i":1,"for":["…","…"],"against":["…","…"],"score":3}]}',
    ]),
  ]);
}

type Rating = Required<Pick<Thought, 'rating' | 'why'>>;

/** The ratings of a model's reply by the number of the thought; null for one that got none. */
export function parseRatings(reply: string, count: number): readonly (Rating | null)[] {
  const ratings = Array.from({ length: count }, (): Rating | null => null);
  for (const [position, entry] of listIn(reply, 'ratings').entries()) {
    const { i, score, ...reasons } = fieldsOf(entry);
    const place = modelNumber(i);
    const index = place !== null && Number.isInteger(place) ? place - 1 : position;
    const rating = modelNumber(score);
    if (rating === null || index < 0 || index >= count) continue;
    const signed = (key: string, sign: string) =>
      textsOf(reasons[key])
        .slice(0, 2)
        .map((reason) => `${sign} ${reason}`);
    const why = [...signed('for', '+'), ...signed('against', '−')].join(' / ');
    ratings[index] = { rating: clamp(rating, 1, 5), why };
  }
  return ratings;
}
