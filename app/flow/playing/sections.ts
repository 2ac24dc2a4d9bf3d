import { memberAt } from '../harmony/weighted-choice';
import type { Weights } from '../tables/weights';
import type { Band, SectionName } from './band';
import { setSection } from './section-change';
import { followsArc, followsForm, formStep } from './song-form';

const moves: Readonly<Record<SectionName, Weights<SectionName>>> = {
  thin: { build: 1 },
  build: { full: 3, brk: 0.5 },
  full: { full: 1.2, brk: 1, thin: 0.5 },
  brk: { build: 1.5, full: 1 },
};

/** Decides at the start of a phrase which section it belongs to. */
export function chooseSection(band: Band): void {
  const state = band.section;
  if (!band.song.get().layers) {
    if (state.name !== 'full' || state.resting.size > 0) setSection(band, 'full', 0);
    return;
  }
  state.left -= 1;
  if (state.left > 0) return;
  const { plan } = band.conductor.get();
  if (plan) {
    setSection(band, plan.section, 1);
    return;
  }
  if (followsForm(band)) {
    formStep(band);
    return;
  }
  const chosen = followsArc(band) ? arcSection(band) : songSection(band);
  if (chosen) {
    setSection(band, chosen, 1);
    return;
  }
  const next = band.draws.pickByWeight(moves[state.name]);
  setSection(band, next, next === 'full' ? 1 + Math.floor(band.draws.random() * 2) : 1);
}

function arcSection({ tension: { level, rising }, section: { name }, draws }: Band): SectionName {
  if (level < 0.25) return 'thin';
  if (rising) return level < 0.6 ? 'build' : 'full';
  if (name === 'full' && level > 0.4 && draws.random() < 0.5) return 'brk';
  return level < 0.45 ? 'thin' : 'full';
}

const buildUp: readonly SectionName[] = ['thin', 'build', 'full', 'full'];

/** Songs of four phrases have a plan for each pass; the first pass of a progression builds up. */
function songSection({ song, section: state, harmony, draws }: Band): SectionName | undefined {
  const { char, prog, hand, autoProg } = song.get();
  if (!char?.song || (prog.length > 0 && prog.length !== 16)) return undefined;
  const isEnding = harmony.bar >= prog.length;
  const phrase = isEnding ? 0 : Math.floor(harmony.bar / 4);
  const isNewNext =
    isEnding && !hand && (harmony.needsProgression || (autoProg && harmony.reps <= 1));
  if (
    prog.length === 0 ||
    ((phrase === 0 || !state.plan) && (!harmony.chords.length || isNewNext))
  ) {
    state.plan = buildUp;
    state.hadBreak = false;
  } else if (phrase === 0 || !state.plan) {
    const chance = draws.random();
    const isBreak = chance < 0.3 && !state.hadBreak;
    if (isBreak) state.hadBreak = true;
    const third = !isBreak && chance < 0.6 ? 'build' : 'full';
    state.plan = [isBreak ? 'brk' : 'full', 'full', third, 'full'];
  }
  return memberAt(state.plan, phrase);
}
