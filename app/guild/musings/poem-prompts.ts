import { fieldsOf, textOf, textsOf, type Fields } from '~/base/fields';

import { drawOne } from '../words/draws';
import { bigramSimilarity } from '../words/likeness';
import { readModelJson } from '../words/model-json';
import { joinSections, labelled } from '../words/prompt-parts';
import {
  clockSection,
  isTitleTaken,
  longestShare,
  personaSection,
  realLines,
  taskSection,
  type MusingContext,
} from './musing-prompts';
import type { PoemMaterial } from './poem-material';
import { longestPoem, type Poem, type PoemKind } from './poems';
import { cleanText } from './saved-records';

/** A way to write a poem. */
interface PoemForm {
  readonly id: string;
  readonly rule: string;
  readonly length?: string;
}

const freeForm: PoemForm = { id: 'free', rule: '' };

const poemForms: readonly PoemForm[] = [
  freeForm,
  { id: 'letter', rule: '누군가에게(사람이 아니어도 된다) 보내는 짧은 편지처럼 쓴다.' },
  { id: 'sound', rule: '들리는 소리들로 그린다.' },
  { id: 'smell', rule: '냄새 · 맛 · 온도 같은 몸의 감각으로 그린다.' },
  { id: 'colour', rule: '한 가지 색을 따라가며 쓴다.' },
  { id: 'questions', rule: '모든 행을 물음으로 쓴다.' },
  { id: 'list', rule: '떠오르는 것들을 하나씩 늘어놓는 목록 시로 쓴다.' },
  { id: 'voice', rule: '그 장면 속의 무언가(사람이 아닌 것)가 "나" 로 말하게 한다.' },
  { id: 'refrain', rule: '한 구절을 연마다 되풀이하는 노래처럼 쓴다.' },
  { id: 'tale', rule: '옛이야기처럼 이야기를 들려주듯 쓴다.' },
  { id: 'short', rule: '한 순간만 붙잡는다.', length: '세 줄.' },
];

/** Draws a form that none of the servant's last three poems has. `recent`: their forms, newest first. */
export function pickForm(random: number, recent: readonly string[]): PoemForm {
  const used = recent.slice(0, 3);
  const fresh = poemForms.filter(({ id }) => !used.includes(id));
  return drawOne(fresh, random) ?? freeForm;
}

const plain = '이모지와 마크다운은 쓰지 않는다.';
const linesRule = 'lines: 시의 행을 차례대로. 연이 바뀌는 곳에는 빈 글자 "" 를 넣는다.';
const shareRule = 'share: 쓰고 나서 사용자에게 건네고 싶은 마음을 네 속말로 40자 안팎. 없으면 "".';

const opening = ({ name, want }: MusingContext, what: string): string =>
  `너는 "${name}" 이다. 요즘 이런 마음이었다: "${want}". 사용자가 없는 동안 수첩에 ${what}`;

export function poemPrompt(
  context: MusingContext,
  { kind, text }: PoemMaterial,
  { rule, length = '네 줄에서 열두 줄.' }: PoemForm,
): string {
  const source =
    kind === 'journal' ? '사용자가 오늘 일지에 쓴 한 줄' : '사용자와 지금 같이 듣는 곡';
  return joinSections([
    opening(context, '시를 한 편 쓴다.'),
    personaSection(context, '성격'),
    kind === 'time' ? '' : labelled(`소재 — ${source}`, [text]),
    clockSection(context),
    taskSection(
      [
        kind === 'time'
          ? '지금 시간과 계절, 요즘 네 마음에서 떠오른 한 장면, 한 감각에서 쓴다.'
          : '소재는 출발점이다. 거기서 떠오른 한 장면, 한 감각에서 쓴다. 소재를 옮겨 적거나 풀이하지 않는다.',
        ...(rule === '' ? [] : [`이번 시의 결: ${rule}`]),
        length,
        '시는 장면과 느낌으로만 말한다. 네 이름, 사용자에게 하는 말, 네 생각이나 자랑은 시 밖의 share 에 쓴다.',
        '끝에 교훈이나 정리를 달지 않는다.',
        plain,
        '사용자와 함께한 기억은 지어내지 않는다. 네 이야기는 네 성격을 따라 지어도 된다.',
        'title: 짧은 제목.',
        shareRule,
        linesRule,
      ],
      '{"title":"…","lines":["…","…","","…"],"share":"…"}',
    ),
  ]);
}

export const aphorismPrompt = (context: MusingContext, thoughts: readonly string[]): string =>
  joinSections([
    opening(context, '잠언을 하나 적는다.'),
    personaSection(context, '성격'),
    labelled(
      '요즘 속으로만 품은 생각',
      thoughts.map((thought) => `- ${thought}`),
    ),
    clockSection(context),
    taskSection(
      [
        '품은 생각들 밑에 깔린 것 하나를 한 문장으로 졸인다. 길어도 두 문장. 오래 두고 읽을 만하게.',
        '생각을 그대로 옮기거나 늘어놓지 않는다.',
        '네가 본 세상 · 사람 · 시간에 대한 말이다. 네 이름과 사용자에게 하는 말은 text 밖의 share 에 쓴다.',
        plain,
        'title: 짧은 제목.',
        shareRule,
      ],
      '{"title":"…","text":"…","share":"…"}',
    ),
  ]);

/** Asks for an old piece as the servant would write it now. */
export function revisionPrompt(context: MusingContext, poem: Poem, kind: PoemKind, body: string) {
  const word = kind === 'poem' ? '시' : '잠언';
  const what = 'what: 무엇을 왜 고쳤는지 네 속말로 40자 안팎.';
  return joinSections([
    `너는 "${context.name}" 이다. 예전에 네 수첩에 쓴 ${word} 「${poem.title}」 를 다시 읽는다.`,
    personaSection(context, '성격'),
    labelled(`예전에 쓴 ${word}`, [body]),
    clockSection(context),
    taskSection(
      [
        '지금의 너라면 어떻게 쓸지, 고친 글 하나를 쓴다. 걸리는 곳은 고치고 좋은 곳은 살린다.',
        kind === 'poem'
          ? '행과 연은 바꿔도 된다. 세 줄에서 열두 줄.'
          : '한 문장으로. 길어도 두 문장, 90자 안쪽.',
        '네 이름도, 사용자에게 하는 말도 넣지 않는다.',
        plain,
        what,
        ...(kind === 'poem' ? [linesRule] : []),
      ],
      kind === 'poem'
        ? '{"title":"…","lines":["…","…","","…"],"what":"…"}'
        : '{"title":"…","text":"…","what":"…"}',
    ),
  ]);
}

/** A piece as a model wrote it. */
interface PoemDraft {
  readonly title: string;
  readonly text: string;
  /** What the servant would like to tell the user; "" for nothing. */
  readonly share: string;
}

const unquoted = (text: string): string => text.replace(/^[「『"]/, '').replace(/[」』"]$/, '');
const titleIn = ({ title }: Fields): string => unquoted(cleanText(title, 40));
const shareIn = ({ share }: Fields): string => cleanText(share, longestShare);

/** What a model put among the lines although it belongs around them. */
const leakedKey = /^"?(?:share|title|lines|text)"?\s*[:：]|"\s*:\s*"/i;

function versesIn({ lines, text }: Fields): string {
  return realLines(Array.isArray(lines) ? textsOf(lines).join('\n') : textOf(text))
    .filter((line) => !leakedKey.test(line) && (line === '' || /\p{L}/u.test(line)))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .slice(0, longestPoem);
}

/** The poem in a reply; null for a short one, and for one whose title is like one that is `taken`. */
export function parsePoem(reply: string, taken: readonly string[] = []): PoemDraft | null {
  const fields = fieldsOf(readModelJson(reply));
  const title = titleIn(fields);
  const text = versesIn(fields);
  const verses = text.split('\n').filter((line) => line !== '');
  if (title === '' || verses.length < 3 || isTitleTaken(title, taken)) return null;
  return { title, text, share: shareIn(fields) };
}

const longestAphorism = 90;

export function parseAphorism(reply: string, taken: readonly string[] = []): PoemDraft | null {
  const fields = fieldsOf(readModelJson(reply));
  const title = titleIn(fields);
  const text = unquoted(cleanText(realLines(textOf(fields.text)).join(' '), 200));
  const isFit = text.length <= longestAphorism && text.split(/\s+/).length >= 3;
  if (title === '' || !isFit || isTitleTaken(title, taken)) return null;
  return { title, text, share: shareIn(fields) };
}

export const parseDraft = { poem: parsePoem, aphorism: parseAphorism } as const;

/** A piece written anew. */
export interface Revision {
  readonly text: string;
  /** What was changed, in the servant's words. */
  readonly what: string;
}

/** The revision in a reply; null for one that leaves nearly everything as it was. */
export function parseRevision(reply: string, kind: PoemKind, body: string): Revision | null {
  const draft = parseDraft[kind](reply);
  if (!draft || bigramSimilarity(draft.text, body) > 0.9) return null;
  return { text: draft.text, what: cleanText(fieldsOf(readModelJson(reply)).what, longestShare) };
}
