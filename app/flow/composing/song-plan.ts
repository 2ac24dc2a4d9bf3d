import { fnv1a, mulberry32 } from '~/base/seeded-draws';

import { majorSteps, scaleSteps } from '../harmony/pitch-sets';
import type { RandomSource } from '../harmony/weighted-choice';
import type { Dials } from '../song/device-choices';
import type { LapPlan, SongBars, SongEvent, SongPlan } from '../song/song-events';
import type { NodeRecord, SongState } from '../song/song-records';
import type { RepeatMode } from '../tables/music-styles';
import { accompany, isLine } from './accompaniment';
import { barChord } from './bar-chords';
import { counterLine } from './counter-line';
import { bestMelody } from './melody';
import { fixMidBar } from './melody-fitting';
import { meterGrid } from './melody-grid';
import { decorateMelody } from './melody-variation';
import { improviseSolo } from './solo';
import { barSteps, stepMask } from './step-masks';

/** The MIDI note around which a lead sings; 76 for all others. */
const leadCentres: Readonly<Partial<Record<string, number>>> = {
  dx: 74,
  brass: 72,
  cut: 72,
  saw: 74,
  flute: 79,
  violin: 79,
  ocarina: 79,
  sqlead: 77,
  sawsyn: 74,
  accordion: 74,
  box: 70,
  bell: 70,
  harp: 74,
  ep: 74,
  pluck: 72,
  mallet: 74,
  sax: 70,
  clarinet: 75,
  guitar: 72,
  nylon: 71,
};

/** All that a plan is composed from. Songs with the same key have the same plan. */
export function planKey(song: SongState, vary: RepeatMode): string {
  const { acc, feel } = bandOf(song);
  const { seed, char, scale, root, meter, prog, cols, prog2, cols2, theme } = song;
  const chords = [prog, cols, prog2, cols2].map((list) => list.join(','));
  const lead = char?.lead ?? 'piano';
  const parts = [vary, seed, char?.name ?? '', lead, acc, feel, scale, root, meter, ...chords];
  return [...parts, theme ? JSON.stringify(theme) : ''].join('|');
}

/** What becomes of the song's music when its progression comes again. */
export const repeatMode = ({ char }: Pick<SongState, 'char'>, { vary }: Dials): RepeatMode =>
  vary === 'style' ? (char?.song?.vary ?? 'deco') : vary;

const bandOf = ({ char }: SongState) => char?.song ?? { acc: 'ballad', feel: 'lyric' };

/**
 * Composes what the song's players play over its progression, with all later passes. What goes in and comes out
 * is plain data, so a worker can do it.
 */
export function makePlan(song: SongState, vary: RepeatMode): SongPlan | null {
  const { char, scale, root, meter, prog, theme } = song;
  if (prog.length === 0) return null;
  const key = planKey(song, vary);
  const { acc, feel } = bandOf(song);
  const center = leadCentres[char?.lead ?? 'piano'] ?? 76;
  const grid = meterGrid(meter);
  const chords = prog.map((degree, bar) => ({ ...barChord(song, bar), degree }));
  const pitches = scaleSteps(scale) ?? majorSteps;
  const wishes = { chords, pitches, root, meter, feel, center };
  const withBand = (melody: SongBars, random: RandomSource): LapPlan => ({
    bars: fixMidBar(melody, chords, grid.length, { pitches, root }),
    accompaniment: accompany(acc, chords, grid, random),
  });

  const random = mulberry32(fnv1a(key) ^ 334_517);
  const fit = char?.jazz !== undefined;
  const melody = bestMelody({ ...wishes, theme, fit }, random);
  const first = withBand(melody.bars, random);
  const counterDraws = mulberry32(fnv1a(`${key}|counter`));
  return {
    ...first,
    key,
    counter: counterLine(chords, grid, center - 9, first.bars, counterDraws),
    theme: melody.theme,
    growth: melody.growth,
    vary,
    laps: (vary === 'same' ? [] : vary === 'solo' ? [1, 2, 3, 4] : [1, 2, 3]).map(composeLap),
  };

  function composeLap(level: number): LapPlan {
    const lapDraws = mulberry32(fnv1a(`${key}|lap${level}`));
    const range = { lowest: center - 16, highest: center + 14 };
    const sung =
      vary === 'solo'
        ? improviseSolo({ ...wishes, grid, theme: melody.theme, heat: level - 1 }, lapDraws)
        : decorateMelody(first.bars, { ...wishes, ...range, level }, lapDraws);
    return withBand(sung, lapDraws);
  }
}

/** The pass of the progression that sounds. */
export interface Lap {
  readonly lap: number;
  /** The pass plays the theme as it was written. */
  readonly playsTheme: boolean;
}

export function lapPlan(plan: SongPlan, { lap, playsTheme }: Lap): LapPlan {
  const isHead = lap === 0 || (plan.vary === 'solo' && playsTheme);
  return (isHead ? undefined : plan.laps[(lap - 1) % plan.laps.length]) ?? plan;
}

/** What a player plays in a bar of the progression. Two voices that take turns share the melody's bars. */
export function singEvents(
  plan: SongPlan,
  nodes: readonly NodeRecord[],
  node: NodeRecord,
  bar: number,
  lap: Lap,
): readonly SongEvent[] {
  const isLead = node.sing === 'lead';
  if (isLead || node.sing === 'lead2') {
    const second = nodes.find(({ sing, mute }) => sing === 'lead2' && !mute);
    const trades = second && isTrading(second) && (isLead || isTrading(node));
    if (trades && isSecondsTurn(bar, plan.bars.length, lap.lap) === isLead) return [];
  }
  return roleEvents(plan, lapPlan(plan, lap), node, bar);
}

const isTrading = ({ duet = 'trade' }: NodeRecord): boolean => duet === 'trade';

/** The second voice has the third quarter of the progression, and in every other pass the rest. */
const isSecondsTurn = (bar: number, bars: number, lap: number): boolean =>
  (Math.floor((bar * 4) / Math.max(4, bars)) === 2) !== (lap % 2 === 1);

function roleEvents(
  plan: SongPlan,
  lap: LapPlan,
  node: NodeRecord,
  bar: number,
): readonly SongEvent[] {
  if (node.sing === 'lead2' && !isTrading(node)) return plan.counter[bar] ?? [];
  if (node.sing === 'lead' || node.sing === 'lead2') return lap.bars[bar] ?? [];
  return (lap.accompaniment[bar] ?? []).filter(({ role }) => role === node.sing);
}

/** Shows on the players' nodes in which steps they play. Nodes whose steps the user changed stay as they are. */
export function showPlan(song: SongState, plan: SongPlan): SongState {
  const len = barSteps(song);
  // The hottest solo stays within the steps of the others.
  const laps = [plan, ...plan.laps.slice(0, 3)];
  const nodes = song.nodes.map((node) => {
    const { sing, singAuto = null, pat } = node;
    if (!sing || isLine(song, node) || (singAuto !== null && singAuto !== pat)) return node;
    const steps = laps.flatMap((lap) =>
      plan.bars.flatMap((_, bar) => roleEvents(plan, lap, node, bar).map(({ start }) => start)),
    );
    const mask = stepMask(...steps.filter((step) => step < len)) || 1;
    if (pat === mask && singAuto === mask && node.len === len) return node;
    return { ...node, len, pat: mask, singAuto: mask, free: { len, pat: mask } };
  });
  return nodes.every((node, place) => node === song.nodes[place]) ? song : { ...song, nodes };
}
