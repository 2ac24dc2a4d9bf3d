import { fieldsOf, recordsOf, textsOf } from '~/base/fields';
import { dayName, weekdayLetters } from '~/grammar/days';

import type { TalkLine } from '../talk/talk-lines';
import { speakerOf } from '../talk/transcript';
import { sameFact } from '../words/memory-stems';
import { readModelJson, shortText } from '../words/model-json';
import { joinSections, labelled } from '../words/prompt-parts';
import { cueRules, cuesExample, readCues } from './memory-cues';
import type { Extraction } from './memory-plan';
import { memoryKinds, type Memory } from './memory-record';
import type { ProposedMemory, TalkHeard } from './new-memories';

/** With what was said just before, which was read already. */
export interface TalkToRead extends TalkHeard {
  readonly before: readonly TalkLine[];
}

const dayText = (now: number): string => {
  const day = new Date(now);
  return `${dayName(day)} ${weekdayLetters[day.getDay()]}요일`;
};

const saidLines = (lines: readonly TalkLine[], servantName: string): readonly string[] =>
  lines.map((line) => `${speakerOf(line, servantName)}: ${line.text.trim()}`);

/** The example names no memory: small models repeat its key, and would put something else in that one's place. */
const extractionRules = [
  '- facts: 사용자가 자기 자신에 대해 직접 말한 것 가운데, 다음 주에 다른 이야기를 할 때 사용자를 아는 데 도움이 될 것. 잊어 달라고 한 것은 뺀다. 없으면 빈 목록.',
  '- 가까운 사람과 동물(이름과 관계), 좋아하고 싫어하는 것, 일, 집, 습관, 다짐, 날짜가 있는 약속은 빠뜨리지 않는다.',
  '- kind: like(좋아함 · 싫어함 · 음식 · 취향), fact(일 · 집 · 습관 · 다짐), person(가까운 사람과 동물 — 관계와 이름을 함께, 예: "사용자의 친구 민지"), plan(날짜가 있는 일정이나 약속 — when 에 때를 사용자가 말한 그대로).',
  '- text: "사용자는 …" 또는 "사용자의 …" 로 시작하는 짧은 한 문장.',
  '- quote: 그렇게 적은 근거가 되는 사용자 말을 글자 그대로 옮긴다.',
  '- changes: [이미 아는 것] 가운데 사용자 말로 달라진 것 — 그 key 와 이제 맞는 문장, 근거가 된 말.',
  '- wrong: [이미 아는 것] 가운데 사용자가 틀렸다고 했거나 잊어 달라고 한 것의 key.',
  '- JSON 하나만 쓴다: {"facts":[{"kind":"like","text":"사용자는 …","quote":"…","when":""}],"changes":[{"key":"…","text":"사용자는 …","quote":"…"}],"wrong":[]}',
];

/** Has a model note what the user told of themselves. */
export function extractionPrompt(
  { lines, before, servantName, now }: TalkToRead,
  known: ReadonlyMap<string, Memory>,
): string {
  const told = Array.from(known, ([key, { text }]) => `${key}: ${text}`);
  return joinSections([
    `너는 사용자에 대해 기억할 것을 적는 기록자다. 대화에 끼어들지 않는다.\n이 대화는 ${dayText(now)}에 나눴다.`,
    labelled('이미 아는 것', told.length > 0 ? told : ['(없음)']),
    labelled('앞 대화 — 참고만, 여기서는 뽑지 않는다', saidLines(before, servantName)),
    labelled('이번 대화', saidLines(lines, servantName)),
    labelled('적는 법', extractionRules),
  ]);
}

/** What the model noted; null for an answer that isn't one. `keys` are those of the memories that it was shown. */
export function parseExtraction(answer: string, keys: readonly string[]): Extraction | null {
  const json = readModelJson(answer);
  if (!json) return null;
  const facts = recordsOf(json.facts).map((fact) => ({
    kind: memoryKinds.find((kind) => kind === fact.kind && kind !== 'episode') ?? 'fact',
    text: shortText(fact.text),
    quote: shortText(fact.quote),
    when: shortText(fact.when),
  }));
  const changes = recordsOf(json.changes).map((change) => ({
    key: shortText(change.key),
    text: shortText(change.text),
    quote: shortText(change.quote),
  }));
  return {
    facts: facts.filter(({ text }) => text !== ''),
    changes: changes.filter(({ key, text }) => keys.includes(key) && text !== ''),
    wrong: textsOf(json.wrong).filter((key) => keys.includes(key)),
    episode: '',
  };
}

/**
 * Models overlook things, so they are asked twice. The first answer counts where both say something. Null for two that
 * are none.
 */
export function mergeExtractions(
  first: Extraction | null,
  second: Extraction | null,
): Extraction | null {
  if (!first || !second) return first ?? second;
  const facts = [...first.facts];
  for (const fact of second.facts) {
    if (!facts.some(({ text }) => sameFact(text, fact.text))) facts.push(fact);
  }
  const changed = new Set(first.changes.map(({ key }) => key));
  return {
    facts,
    changes: [...first.changes, ...second.changes.filter(({ key }) => !changed.has(key))],
    wrong: [...new Set([...first.wrong, ...second.wrong])],
    episode: first.episode || second.episode,
  };
}

/** The texts for which a model is to think of cues, by keys. */
function newTexts({ facts, changes }: Extraction): ReadonlyMap<string, string> {
  const texts = [...facts, ...changes].slice(0, 8);
  return new Map(texts.map(({ text }, index) => [`k${index + 1}`, text]));
}

/** Has a model tell in a sentence what the talk was about, and think of cues for what is new. */
export function episodePrompt(
  { lines, servantName, now }: TalkToRead,
  extraction: Extraction,
  earlier: Memory | undefined,
): string {
  const texts = newTexts(extraction);
  const keys = [...texts.keys()];
  const account =
    '[할 일]\n- episode: 무슨 이야기를 했고, 사용자에게 무슨 일이 있었고 어떤 마음이었는지 "사용자는 …했다" 꼴로 한두 문장(100자 안)에 적는다. 나중에 사용자가 그날을 떠올릴 수 있게 쓴다. 잊어 달라고 한 것은 적지 않는다.' +
    (earlier ? '\n- 앞부분을 적어 둔 것과 이 대화를 하나로 합쳐 적는다.' : '');
  const cueTask = [
    '- cues: 새로 알게 된 기억마다, 사용자가 그것을 직접 말하지 않아도 떠올라야 할 사용자 말을 세 개씩 짓는다.',
    ...cueRules,
  ].join('\n');
  return joinSections([
    `아래는 ${dayText(now)}에 사용자와 ${servantName} 가 나눈 대화다.`,
    labelled('이 대화 앞부분을 적어 둔 것', [earlier?.text ?? '']),
    labelled('대화', saidLines(lines, servantName)),
    ...(keys.length === 0
      ? [account, 'JSON 하나만 쓴다: {"episode":"사용자는 …"}']
      : [
          `${account}\n${cueTask}`,
          labelled(
            '새로 알게 된 기억',
            Array.from(texts, ([key, text]) => `${key}: ${text}`),
          ),
          `JSON 하나만 쓴다: {"episode":"사용자는 …","cues":${cuesExample(keys)}}`,
        ]),
  ]);
}

/** Adds the account of the talk and the cues that a model thought of. */
export function withEpisode(extraction: Extraction, answer: string): Extraction {
  const json = readModelJson(answer);
  const texts = newTexts(extraction);
  const lists = readCues(fieldsOf(json?.cues), [...texts.keys()]);
  const cuesOf = new Map(Array.from(lists, ([key, cues]) => [texts.get(key), cues]));
  const withCues = <Proposed extends ProposedMemory>(proposed: Proposed): Proposed => {
    const cues = cuesOf.get(proposed.text);
    return cues ? { ...proposed, cues } : proposed;
  };
  return {
    ...extraction,
    facts: extraction.facts.map(withCues),
    changes: extraction.changes.map(withCues),
    episode: shortText(json?.episode),
  };
}
