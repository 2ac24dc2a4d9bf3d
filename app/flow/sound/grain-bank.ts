import { mulberry32 } from '~/base/seeded-draws';

import { memberAt } from '../harmony/weighted-choice';
import { makeGrain, zeroCrossHz } from '../instruments/grains';
import type { Samples } from '../instruments/signal-kit';
import { bankGrains, grainRate, type BankGrain } from '../song/grain-shapes';
import { nameSample } from './played-sounds';
import { bufferOf } from './rendered-notes';
import type { RenderingCrew } from './rendering-crew';

interface KeptGrain {
  readonly forward: AudioBuffer;
  readonly hz: number;
  backward?: AudioBuffer;
}

/** The grains of one song number. */
export interface GrainBank {
  grains: readonly BankGrain[];
  kept: Map<number, KeptGrain>;
}

export const makeGrainBank = (): GrainBank => ({ grains: [], kept: new Map() });

interface Player {
  readonly grains: GrainBank;
}

/** Makes the grains of a song number beside the page. They can be used at once. */
export function buildBank(
  { grains: bank, crew }: Player & { readonly crew: RenderingCrew },
  seed: string,
): Promise<void> {
  const kept = new Map<number, KeptGrain>();
  bank.grains = bankGrains(seed);
  bank.kept = kept;
  const tasks = bank.grains.map(({ start }) => ({ grain: start }));
  return crew.order('grains', tasks, (samples, place) => {
    if (!kept.has(place)) kept.set(place, keptGrain(samples));
    return true;
  });
}

const keptGrain = (samples: Samples): KeptGrain => ({
  forward: bufferOf(samples, grainRate),
  hz: zeroCrossHz(samples, grainRate),
});

/** A grain that isn't there yet is made on the spot. */
export function grainOf(player: Player, index: number, reversed: boolean): AudioBuffer {
  const grain = find(player, index);
  if (!reversed) return nameSample(grain.forward, ['b', index, 0]);
  grain.backward ??= bufferOf(grain.forward.getChannelData(0).slice().reverse(), grainRate);
  return nameSample(grain.backward, ['b', index, 1]);
}

/** The pitch that a grain seems to have; 0 for none. */
export const grainHz = (player: Player, index: number): number => find(player, index).hz;

function find({ grains: { grains, kept } }: Player, index: number): KeptGrain {
  const known = kept.get(index);
  if (known) return known;
  const made = keptGrain(makeGrain(mulberry32(memberAt(grains, index).start)).d);
  kept.set(index, made);
  return made;
}
