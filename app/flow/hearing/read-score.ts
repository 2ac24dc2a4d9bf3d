import { isLine } from '../composing/accompaniment';
import { singEvents } from '../composing/song-plan';
import { barSteps } from '../composing/step-masks';
import { memberAt } from '../harmony/weighted-choice';
import { mulberry32 } from '~/base/seeded-draws';
import { barDur } from '../playing/bar-grid';
import { makeBand, type Band } from '../playing/band';
import { followPlan } from '../playing/band-plan';
import { breathe } from '../playing/breathing';
import { nextChord } from '../playing/chord-track';
import { section } from '../playing/sections';

/** What a song's players have in a bar. */
export interface ReadBar {
  readonly chord: string;
  /** As texts: who, when, which note. */
  readonly notes: readonly string[];
  /** Notes of the plan that the players' steps leave out. */
  readonly lost: number;
  readonly hasDownbeat: boolean;
}

/** A band whose music is read, not heard. */
export const silentBand = (): Band =>
  makeBand({
    openSound: () => {
      throw new Error('Nothing here sounds.');
    },
    isRunning: () => false,
    lookahead: () => 0.12,
    random: mulberry32(1),
    now: () => 0,
  });

/** Goes through the next bars of a song as playing does. */
export function readBars(band: Band, count: number): ReadBar[] {
  return Array.from({ length: count }, () => {
    const time = band.breath.next;
    if (Math.round(time / barDur(band)) % 4 === 0) section(band);
    breathe(band);
    nextChord(band, time);
    followPlan(band);
    band.breath.next = time + barDur(band);
    return readBar(band);
  });
}

function readBar({ song, score, harmony }: Band): ReadBar {
  const state = song.get();
  const { plan } = score;
  const entry = memberAt(harmony.at, harmony.at.length - 1);
  const { chord } = entry;
  const players = plan ? state.nodes.filter((node) => node.sing && !isLine(state, node)) : [];
  const planned = players.flatMap((node) =>
    (plan ? singEvents(plan, state.nodes, node, entry.idx % plan.bars.length, entry) : [])
      .filter(({ s }) => s < barSteps(state))
      .map((event) => ({ ...event, id: node.id, isHeard: (node.pat & (1 << event.s)) !== 0 })),
  );
  const heard = planned.filter(({ isHeard }) => isHeard);
  return {
    chord: chord.mid ? `${chord.name} ${chord.mid.name}` : chord.name,
    notes: heard.map(({ id, s, len, m, v }) => [id, s, len, m, v].join(':')),
    lost: planned.length - heard.length,
    hasDownbeat: heard.some(({ s }) => s === 0),
  };
}
