import { fieldsOf, numberOr, textOf, type Fields } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { readSaved } from '~/base/saved-value';
import { createStore } from '~/base/store';

import { moodsOf } from '../tables/music-moods';
import { offeredStyles } from '../tables/music-styles';

const usualLab = {
  links: false,
  dust: false,
  pink: false,
  adapt: false,
  pendulum: false,
  turing: false,
  cond: false,
  wide: false,
  loopPlay: false,
  skip: false,
  micro: false,
  context: false,
  path: false,
  conduct: false,
  duet: false,
  ctrl: false,
  motif: false,
  expr: false,
  trip: false,
  depth: false,
  arp: false,
  quirk: false,
  scratch: false,
  tmLock: 90,
  skipP: 30,
  mDiv: 16,
  mTrig: 50,
  mChg: 20,
  mVar: 30,
  mDivChg: 10,
  mVol: 50,
  conductWho: '',
  duetMode: 'mood',
};

/** What is still being tried out: switches, and the numbers of 0 to 100 that belong to them. */
export type LabFlags = Readonly<typeof usualLab>;

export const labStore = createStore<LabFlags>(usualLab, { key: 'vesk-flow-lab-v1' });

/** Who decides about each side of a song: the person, each new song, or the music while it plays. */
export const songDials = {
  key: {
    title: '으뜸음',
    choices: ['fix', 'song', 'flow'],
    usual: 'song',
    help: '고정 = 으뜸음 그대로, 곡마다 = 새 곡마다 뽑는다, 흐름 = 곡 안에서도 가끔 가까운 조, 선법으로 나들이',
  },
  scale: {
    title: '음계',
    choices: ['fix', 'song'],
    usual: 'song',
    help: '고정 = 지금 음계 그대로, 곡마다 = 스타일이 뽑는다',
  },
  prog: {
    title: '코드 진행',
    choices: ['fix', 'song', 'flow'],
    usual: 'flow',
    help: '고정 = 지금 진행만 되풀이(새 곡에도), 곡마다 = 곡마다 진행 하나, 흐름 = 몇 바퀴마다 새 진행',
  },
  bpm: {
    title: '빠르기',
    choices: ['fix', 'song'],
    usual: 'song',
    help: '고정 = 지금 빠르기 그대로, 곡마다 = 스타일이 뽑는다',
  },
  meter: {
    title: '박자',
    choices: ['fix', 'song'],
    usual: 'song',
    help: '고정 = 지금 박자 그대로, 새 곡마다 = 분위기가 뽑는다',
  },
  nodes: {
    title: '노드',
    choices: ['fix', 'song', 'flow'],
    usual: 'song',
    help: '고정 = 판의 노드 그대로, 곡마다 = 새 곡마다 새 노드, 흐름 = 곡 안에서도 노드가 조금씩 바뀐다(변화 밀대만큼)',
  },
  parts: {
    title: '반주 리듬',
    choices: ['fix', 'song', 'flow'],
    usual: 'song',
    help: '베이스, 드럼의 음색, 갈래, 리듬 — 고정 = 그대로, 곡마다 = 새 곡마다, 흐름 = 새 진행마다 가끔 갈아 끼운다',
  },
  vary: {
    title: '반복할 때',
    choices: ['same', 'deco', 'solo', 'style'],
    usual: 'style',
    help: '노래 곡이 같은 진행을 다시 돌 때 — 그대로 = 같은 가락, 변주 = 바퀴마다 꾸밈, 이웃음, 못갖춘 음, 옥타브로 겉을 바꿔 부른다, 즉흥 = 머리(주제) → 솔로 → 머리, 스타일대로 = 스타일, 무드가 정한다(없으면 변주)',
  },
} as const;

export type DialName = keyof typeof songDials;
export type Dials = { readonly [Name in DialName]: (typeof songDials)[Name]['choices'][number] };

export const dialChoiceNames = {
  fix: '고정',
  song: '새 곡마다',
  flow: '연주 중에도',
  same: '그대로',
  deco: '변주',
  solo: '즉흥 연주',
  style: '스타일대로',
} as const;

function readDials(saved: unknown): Dials {
  const fields = fieldsOf(saved);
  return {
    key: chosen(songDials.key, fields.key),
    scale: chosen(songDials.scale, fields.scale),
    prog: chosen(songDials.prog, fields.prog),
    bpm: chosen(songDials.bpm, fields.bpm),
    meter: chosen(songDials.meter, fields.meter),
    nodes: chosen(songDials.nodes, fields.nodes),
    parts: chosen(songDials.parts, fields.parts),
    vary: chosen(songDials.vary, fields.vary),
  };
}

const chosen = <Choice extends string>(
  dial: { readonly choices: readonly Choice[]; readonly usual: Choice },
  saved: unknown,
): Choice => dial.choices.find((choice) => choice === saved) ?? dial.usual;

const dialKey = 'vesk-flow-dial-v2';

export const dialStore = createStore<Dials>(readDials({}), {
  key: dialKey,
  restore: readDials,
});

/** What new songs are made from. */
export interface StylePick {
  readonly style: string;
  /** The name of one of the style's moods; "" for any. */
  readonly mood: string;
  /** How many nodes, before the mood sways it: 3 to 24. */
  readonly count: number;
}

const usualPick: StylePick = { style: 'dream', mood: '', count: 12 };

function readPick(saved: unknown): StylePick {
  const { style, mood, count } = fieldsOf(saved);
  const known = offeredStyles.find(({ id }) => id === style)?.id ?? usualPick.style;
  const isMood = moodsOf(known).some(({ name }) => name === mood);
  return {
    style: known,
    mood: isMood ? textOf(mood) : '',
    count: clamp(Math.round(numberOr(count, usualPick.count)), 3, 24),
  };
}

const pickKey = 'vesk-flow-pick-v3';

export const pickStore = createStore<StylePick>(usualPick, { key: pickKey, restore: readPick });

/** Takes over what older versions remembered under other names, once. */
export function adoptOlderChoices(): void {
  const olderDials = takeOlder('vesk-flow-dial-v1');
  if (olderDials && readSaved(dialKey) === null) {
    const { vary } = olderDials;
    dialStore.set(readDials({ ...olderDials, vary: vary === 'core' ? 'style' : vary }));
  }
  const second = takeOlder('vesk-flow-pick-v2');
  const first = takeOlder('vesk-flow-pick-v1');
  if ((second ?? first) && readSaved(pickKey) === null) {
    const style = second ? second.core : first?.mood;
    const mood = second ? second.mood : first?.char;
    pickStore.set(readPick({ style: style === 'cozy' ? 'dream' : style, mood }));
  }
  takeOlder('vesk-flow-view-v1');
}

function takeOlder(key: string): Fields | undefined {
  const saved = readSaved(key);
  if (saved === null) return undefined;
  try {
    localStorage.removeItem(key);
    return fieldsOf(JSON.parse(saved));
  } catch {
    return undefined;
  }
}
