import { mulberry32 } from '~/base/seeded-draws';

import { isLine } from '../composing/accompaniment';
import { singEvents } from '../composing/song-plan';
import { barSteps } from '../composing/step-masks';
import { memberAt } from '../harmony/weighted-choice';
import { barLength } from '../playing/bar-grid';
import { makeBand, type Band } from '../playing/band';
import { followPlan } from '../playing/band-plan';
import { breathe } from '../playing/breathing';
import { nextChord } from '../playing/chord-track';
import { chooseSection } from '../playing/sections';

/** What a song's players have in a bar. */
interface ReadBar {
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
    if (Math.round(time / barLength(band)) % 4 === 0) chooseSection(band);
    breathe(band);
    nextChord(band, time);
    followPlan(band);
    band.breath.next = time + barLength(band);
    return readBar(band);
  });
}

function readBar({ song, score, harmony }: Band): ReadBar {
  const state = song.get();
  const { plan } = score;
  const entry = memberAt(harmony.chords, harmony.chords.length - 1);
  const { chord } = entry;
  const players = plan ? state.nodes.filter((node) => node.sing && !isLine(state, node)) : [];
  const planned = players.flatMap((node) =>
    (plan ? singEvents(plan, state.nodes, node, entry.bar % plan.bars.length, entry) : [])
      .filter(({ start }) => start < barSteps(state))
      .map((event) => ({ ...event, id: node.id, isHeard: (node.pat & (1 << event.start)) !== 0 })),
  );
  const heard = planned.filter(({ isHeard }) => isHeard);
  return {
    chord: chord.mid ? `${chord.name} ${chord.mid.name}` : chord.name,
    notes: heard.map(({ id, start, len, midi, level }) => [id, start, len, midi, level].join(':')),
    lost: planned.length - heard.length,
    hasDownbeat: heard.some(({ start }) => start === 0),
  };
}
