import { isLine } from '../composing/accompaniment';
import type { PlanTask } from '../composing/plan-worker';
import { makePlan, planKey, repeatMode, showPlan } from '../composing/song-plan';
import { dialStore } from '../song/device-choices';
import type { SongPlan } from '../song/song-events';
import type { SongState } from '../song/song-records';
import { setFields, type Band } from './band';

/** Gives the players the plan of the song as it is now, and their nodes its steps. To be called after any change. */
export function followPlan({ song, score }: Band): void {
  const dials = dialStore.get();
  const now = song.get();
  if (now === score.song && dials === score.dials) return;
  const vary = repeatMode(now, dials);
  // A song that begins, or that a person just changed, is composed on the spot; that takes some 10 ms.
  const plan = hasPlayers(now)
    ? (knownPlan(score, planKey(now, vary)) ?? makePlan(now, vary))
    : null;
  if (plan) song.set((before) => showPlan(before, plan));
  setFields(score, { plan, dials, song: song.get() });
}

/** Has the plan of a song that comes soon composed beside the page. Resolves when it is there, or can't be made. */
export async function composeAhead({ score }: Band, song: SongState): Promise<void> {
  const vary = repeatMode(song, dialStore.get());
  if (!hasPlayers(song) || knownPlan(score, planKey(song, vary))) return;
  const plan = await composeAside({ song, vary });
  if (plan) score.coming = plan;
}

/** The plan of a song, if it was composed. */
export const planOf = ({ score }: Band, song: SongState): SongPlan | null =>
  knownPlan(score, planKey(song, repeatMode(song, dialStore.get())));

const hasPlayers = (song: SongState): boolean =>
  song.prog.length > 0 && song.nodes.some((node) => node.sing && !isLine(song, node));

const knownPlan = ({ plan, coming }: Band['score'], key: string): SongPlan | null =>
  [plan, coming].find((known) => known?.key === key) ?? null;

function composeAside(task: PlanTask): Promise<SongPlan | null> {
  const worker = new Worker(new URL('../composing/plan-worker.ts', import.meta.url), {
    type: 'module',
  });
  return new Promise<SongPlan | null>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<SongPlan | null>) => resolve(data);
    worker.onerror = () => resolve(null);
    worker.postMessage(task);
  }).finally(() => worker.terminate());
}
