import { minute, second } from '~/base/durations';
import { errorText } from '~/base/error-text';
import { fieldsOf, textOf } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { askLocal, GaveWay, whenQuiet } from '~/guild/brains/background-asks';
import type { ServantRecord } from '~/guild/people/servant-record';
import { getServants } from '~/guild/people/servants-file';

import { firstHalfChord } from '../composing/bar-chords';
import { pitchName, scaleTitle } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import { labStore } from '../song/device-choices';
import { styleById } from '../tables/music-styles';
import type { Band, ConductorPlan, ConductorState, SectionName } from './band';
import { sectionNames } from './section-change';

const sectionWords: Readonly<Record<SectionName, string>> = {
  thin: '비움(덜어 내기)',
  build: '쌓기(차오르기)',
  full: '가득(터뜨리기)',
  brk: '쉼(북, 베이스 빼고 숨 고르기)',
};

const keyWords: Readonly<Record<ConductorPlan['key'], string>> = {
  stay: '그대로',
  relative: '나란한 조로',
  up5: '5도 위로',
  down5: '5도 아래로',
};

const drumWords = { full: '다', light: '가볍게', rest: '쉼' } as const;

/** How many phrases a plan lasts. */
const planLength = 2;
/** How long nobody is asked after there was no model, and after a failure, in ms. */
const rests = { noModel: minute, failure: 20 * second };

/** What may come next. No section lasts longer than two plans. */
export function conductChoices(section: SectionName, streak: number): readonly SectionName[] {
  const isLong = streak >= 2;
  if (section === 'thin') return isLong ? ['build'] : ['build', 'thin'];
  if (section === 'build') return isLong ? ['full'] : ['full', 'build'];
  if (section === 'full') return isLong ? ['brk', 'thin'] : ['full', 'brk', 'thin'];
  return ['build', 'thin', 'full'];
}

/** The servant that the person chose, or the first. */
export function conductorOf(servants: readonly ServantRecord[]): ServantRecord | undefined {
  const { conductWho } = labStore.get();
  return servants.find(({ id }) => id === conductWho) ?? servants[0];
}

/** At the start of a phrase: takes over what the servant decided, and asks for what comes after it. */
export function conduct(band: Band): void {
  const { conductor, world } = band;
  const servant = labStore.get().conduct ? conductorOf(getServants()) : undefined;
  if (!servant) {
    endPlan(band);
    return;
  }
  conductor.set((state) => ({ ...state, phrases: state.phrases + 1 }));
  const { plan, next, phrases } = conductor.get();
  if (next && (!plan || phrases >= planLength)) takePlan(band, next);
  const { isPending, next: waiting, until } = conductor.get();
  if (!isPending && !waiting && world.now() >= until) void askConductor(band, servant);
}

function takePlan({ conductor, song, harmony }: Band, plan: ConductorPlan): void {
  const { section, tension, drums, key } = plan;
  conductor.set((state) => ({
    ...state,
    plan,
    next: null,
    phrases: 0,
    streak: state.plan?.section === section ? state.streak + 1 : 1,
    log: [
      ...state.log,
      `${sectionNames[section]} ${tension}${key === 'stay' ? '' : ` ${key}`}`,
    ].slice(-4),
  }));
  if (drums) song.set((now) => ({ ...now, drumFeel: drums }));
  if (key !== 'stay') harmony.forceKey = key;
}

/** Nobody conducts any more, and drums that rested for the plan return. */
function endPlan({ conductor, song }: Band): void {
  const { plan, next } = conductor.get();
  if (plan || next) conductor.set((state) => ({ ...state, plan: null, next: null }));
  if (plan) song.set((now) => (now.drumFeel === 'full' ? now : { ...now, drumFeel: 'full' }));
}

/** For another song: what was decided for the last one is forgotten. */
export function forgetPlans(band: Band): void {
  endPlan(band);
  band.conductor.set((state) => ({ ...state, log: [], phrases: 0 }));
}

/** For a person who lets a servant conduct, or no longer: failures are forgotten, too. */
export function resetConductor(band: Band): void {
  forgetPlans(band);
  band.conductor.set((state) => ({ ...state, error: '', until: 0 }));
}

async function askConductor(band: Band, servant: ServantRecord): Promise<void> {
  const { conductor, section, world } = band;
  const tell = (news: Partial<ConductorState>) => conductor.set((state) => ({ ...state, ...news }));
  const rest = (error: string, time: number) => tell({ error, until: world.now() + time });
  const { plan, streak } = conductor.get();
  const last = plan?.section ?? section.name;
  const count = plan ? streak : 1;
  const choices = conductChoices(last, count);
  const question = questionFor(band, { name: servant.name, last, count, choices });
  tell({ isPending: true });
  try {
    const answer = await whenQuiet((signal) => askLocal(servant, question, signal));
    if (answer === null) {
      rest('로컬 모델이 없어 지휘를 쉬어요 — 서번트 지휘는 데스크톱 앱에서만 해요.', rests.noModel);
    } else tell({ next: readPlan(answer, choices), error: '' });
  } catch (error) {
    // The user spoke to a servant. The next phrase asks again.
    if (!(error instanceof GaveWay)) {
      rest(`지휘를 받지 못했어요 — ${errorText(error)}`, rests.failure);
    }
  } finally {
    tell({ isPending: false });
  }
}

interface Question {
  readonly name: string;
  readonly last: SectionName;
  readonly count: number;
  readonly choices: readonly SectionName[];
}

function questionFor(band: Band, { name, last, count, choices }: Question): string {
  const { tension, typing, conductor } = band;
  const song = band.song.get();
  const { char, bpm, root, scale, prog, drums, drumFeel } = song;
  const style = char ? (styleById(char.style)?.name ?? '') : '';
  const chords = prog.map((_, i) => firstHalfChord(song, i).name).join(' ');
  const hand = typing.level > 0.4 ? '바쁨' : typing.level > 0.1 ? '천천히' : '쉼';
  const { log } = conductor.get();
  return [
    `너는 ${name || '서번트'}. 지금 흐르는 음악을 지휘한다. 다음 8마디를 정해 줘.`,
    `곡: ${style} ${char?.name ?? ''}, 빠르기 ${bpm}, ${pitchName(root)} ${scaleTitle(scale)}` +
      (chords && `, 진행 ${chords}`),
    `지금: ${sectionNames[last]} ${count}번째 8마디, 긴장 ${Math.round(tension.level * 100)}, ` +
      `북 ${drums ? drumWords[drumFeel] : '없음'}` +
      (labStore.get().adapt ? `, 글 쓰는 손 ${hand}` : ''),
    `지난 지휘: ${log.join(' → ') || '이제 막 시작했다.'}`,
    `다음 짜임(section)은 이 가운데서: ${choices.map((each) => `${each} = ${sectionWords[each]}`).join(' / ')}`,
    'tension: 0~100(쌓기는 오르게, 가득은 80 넘게, 쉼, 비움은 낮게), drums: full, light, rest, key: stay, relative, up5, down5(가끔만), say: 지휘하며 한마디(15자 안, 네 말투로)',
    'JSON 하나로만: {"section": …, "tension": …, "drums": …, "key": …, "say": …}',
  ].join('\n');
}

/** What a model wrote, around one JSON object or not. What it got wrong has a value that stands in for it. */
function readPlan(answer: string, choices: readonly SectionName[]): ConductorPlan {
  const { section, tension, drums, key, say } = fieldsOf(objectIn(answer));
  return {
    section: choices.find((choice) => choice === section) ?? memberAt(choices, 0),
    tension: clamp(Math.round(Number(tension) || 50), 0, 100),
    drums: (['full', 'light', 'rest'] as const).find((feel) => feel === drums) ?? null,
    key: (['relative', 'up5', 'down5'] as const).find((move) => move === key) ?? 'stay',
    say: Array.from(textOf(say).trim()).slice(0, 24).join(''),
  };
}

function objectIn(answer: string): unknown {
  try {
    return JSON.parse(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1));
  } catch {
    throw new Error('대답을 알아볼 수 없어요.');
  }
}

/** What the servant decided, or why nothing was. */
export function conductorNote({ error, plan }: ConductorState): string {
  if (error || !plan) return error;
  const { section, tension, key, say } = plan;
  const words = `지금: ${sectionNames[section]}, 긴장 ${tension}, 조 ${keyWords[key]}`;
  return say ? `${words} — "${say}"` : words;
}
