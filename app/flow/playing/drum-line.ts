import { modulo } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import type { DrumPattern } from '../song/song-records';
import type { DrumKit } from '../tables/drum-names';
import { barAt, barSteps, phraseAt, stepInBar } from './bar-grid';
import type { Band } from './band';
import { breathRest } from './node-level';
import { endsPart, followsForm } from './song-form';

/** One stroke: a note of the kit, or an instrument of its own at note 60. */
interface DrumHit {
  readonly inst: string;
  readonly midi: number;
  readonly level: number;
}

const lanes = [
  'kick',
  'snare',
  'hat',
  'ghost',
  'clap',
  'shake',
  'ride',
  'brush',
  'sweep',
  'chick',
  'bell',
  'open',
] as const;

/** A sixteenth of the bar, as the pattern sees it. */
interface Moment {
  readonly band: Band;
  readonly pattern: DrumPattern;
  /** The step in the pattern of 16, and in the bar. */
  readonly at: number;
  readonly step: number;
  readonly time: number;
  readonly kit: DrumKit;
  readonly kickLevel: number;
  /** How far the breath thins the music out. */
  readonly isSparse: boolean;
  readonly isVerySparse: boolean;
  readonly isLight: boolean;
}

/** What the drums strike on a sixteenth. */
export function drumHits(band: Band, time: number): DrumHit[] {
  const { song, section, breath, draws } = band;
  const { drumFeel, drumPat, sway, char } = song.get();
  const isSilent = drumFeel === 'rest' || section.name === 'brk' || breathRest(band, time);
  if (!drumPat || isSilent || (section.name === 'thin' && !drumPat.thin)) return [];
  const step = stepInBar(band, time);
  const pattern = barPattern(band, drumPat, time);
  const kit = drumKit(band);
  if (pattern.fill !== false && isFill(band, step, time)) {
    const midi = step % 2 ? 66 : draws.pick([52, 56, 58]);
    return [struck({ band, kit }, midi, 0.3)];
  }
  const moment: Moment = {
    band,
    pattern,
    at: step % 16,
    step,
    time,
    kit,
    kickLevel: char?.kick ?? 1,
    isSparse: sway > 0 && breath.density < 0.55,
    isVerySparse: sway > 0 && breath.density < 0.3,
    isLight: drumFeel === 'light' || section.name === 'build',
  };
  return pattern.jazz ? jazzHits(moment, pattern.jazz === 'brush') : plainHits(moment);
}

const styleKits = { '808': 'k808', '80': 'k80' } as const;

/** The kit that the person chose, or the style's. */
export function drumKit({ song }: Band): DrumKit {
  const { drumKit: chosen, char } = song.get();
  return chosen || (char?.kit ? styleKits[char.kit] : 'drum');
}

/** The pattern with what this bar changes in it. */
function barPattern(band: Band, pattern: DrumPattern, time: number): DrumPattern {
  const { prog, char } = band.song.get();
  // The harmony's place is the next bar by now.
  const next = band.harmony.bar % Math.max(1, prog.length);
  const isThirdPhrase = char?.song && prog.length === 16 && Math.floor(next / 4) === 2;
  const bar = {
    ...pattern,
    ...(isThirdPhrase ? pattern.alt : undefined),
    ...(phraseAt(band, time).isLast ? pattern.turn : undefined),
  };
  const { thin } = pattern;
  if (band.section.name !== 'thin' || !thin) return bar;
  const silent = Object.fromEntries(
    lanes.filter((lane) => !thin.includes(lane)).map((lane) => [lane, 0]),
  );
  return { ...bar, ...silent, rim: thin.includes('rim') ? bar.rim : null };
}

/** A few strokes that lead into a new part, or into the next pass of the progression. */
function isFill(band: Band, step: number, time: number): boolean {
  if (step < barSteps(band) - 4) return false;
  const { random } = band.draws;
  if (followsForm(band) && endsPart(band) && phraseAt(band, time).isLast) return random() < 0.9;
  const { chord, prog, drumFeel, sway } = band.song.get();
  const isEnd = chord && prog.length > 0 && band.harmony.bar >= prog.length;
  const isDense = drumFeel === 'full' && (sway <= 0 || band.breath.density > 0.45);
  return isEnd && isDense && random() < 0.45;
}

const struck = (
  { band, kit }: Pick<Moment, 'band' | 'kit'>,
  midi: number,
  level: number,
): DrumHit => ({
  inst: kit,
  midi,
  level: level * (0.85 + band.draws.random() * 0.15),
});

const shaken = ({ band }: Moment, inst: string, level: number): DrumHit => ({
  inst,
  midi: 60,
  level: level * (0.82 + band.draws.random() * 0.18),
});

const isOn = (lane: number | undefined, at: number): boolean => ((lane ?? 0) & (1 << at)) !== 0;

function plainHits(moment: Moment): DrumHit[] {
  const { band, pattern, at, time, kit, isSparse } = moment;
  const { random } = band.draws;
  const { kick, soft = 1, acc8, rim } = pattern;
  const hits: DrumHit[] = [];
  const isOdd = at % 2 === 1;
  /** Sparse music leaves out what falls between the eighths. */
  const keepsTime = (lane: number | undefined) => isOn(lane, at) && !(isSparse && isOdd);
  const accented = (plain: number, on: number, off: number) =>
    acc8 ? eighthLevel(acc8, at, on, off) : plain;

  if (isOn(kick, at) && !(moment.isVerySparse && at !== 0)) {
    hits.push(struck(moment, 40, 0.55 * moment.kickLevel * soft));
  }
  if (moment.isVerySparse) return hits;
  if (keepsTime(pattern.shake)) {
    const level = accented(at % 4 === 0 ? 0.24 : isOdd ? 0.1 : 0.19, 0.24, 0.08);
    hits.push(shaken(moment, 'shaker', level * (0.8 + random() * 0.2)));
  }
  if (keepsTime(pattern.ride)) hits.push(shaken(moment, 'ride', accented(0.17, 0.17, 0.06)));
  if (keepsTime(pattern.brush)) hits.push(shaken(moment, 'brush', accented(0.2, 0.2, 0.07)));
  if (isOn(pattern.sweep, at)) hits.push(shaken(moment, 'sweep', 0.14));
  if (isOn(pattern.chick, at)) hits.push(shaken(moment, 'chick', 0.11));
  if (moment.isLight) {
    if (keepsTime(pattern.hat)) hits.push(hatHit(moment, 0.88));
    return hits;
  }
  if (isOn(pattern.snare, at)) hits.push(struck(moment, 68, 0.4));
  if (isOn(pattern.clap, at)) hits.push(shaken(moment, 'clap', 0.34 * (0.85 + random() * 0.15)));
  if (rim?.length) {
    const { bar } = barAt(band, time);
    if (isOn(memberAt(rim, modulo(bar, rim.length)), at)) {
      hits.push(shaken(moment, 'rim', 0.34 * (0.88 + random() * 0.12)));
    }
  }
  if (isOn(pattern.ghost, at)) hits.push(struck(moment, 66, 0.12));
  if (keepsTime(pattern.hat)) hits.push(hatHit(moment, 1));
  if (kit === 'k808' && isOn(pattern.bell, at)) hits.push(struck(moment, 63, 0.15));
  return hits;
}

const eighthLevel = (levels: readonly number[], at: number, on: number, off: number): number =>
  at % 2 ? off : on * (levels[Math.floor((at % 8) / 2)] ?? 1);

function hatHit(moment: Moment, factor: number): DrumHit {
  const { pattern, at, kit } = moment;
  const { open, acc8, acc16 } = pattern;
  const rings = kit === 'k808' || kit === 'khard';
  const isOpen = open === undefined ? rings && at % 4 === 2 : isOn(open, at);
  let level = at % 4 === 2 ? 0.23 : 0.16;
  if (acc8) level = eighthLevel(acc8, at, 0.2, 0.07);
  else if (acc16) {
    level = (at % 4 === 0 ? 0.2 : at % 2 ? 0.085 : 0.15) * (isOpen ? 0.9 : 1);
  }
  return struck(moment, isOpen ? 82 : 80, level * factor);
}

function jazzHits(moment: Moment, isBrush: boolean): DrumHit[] {
  const { band, pattern, at, step, time, kickLevel } = moment;
  const { random } = band.draws;
  const hits: DrumHit[] = [];
  const isBeat = at % 4 === 0;
  if (isOn(pattern.ride, at) && !(moment.isVerySparse && !isBeat)) {
    const level = (isBrush ? 0.2 : 0.17) * (isBeat ? 1 : 0.62) * (at % 8 === 4 ? 1.08 : 1);
    hits.push(shaken(moment, isBrush ? 'brush' : 'ride', level));
  }
  if (isOn(pattern.chick, at)) hits.push(shaken(moment, 'chick', isBrush ? 0.1 : 0.13));
  if (moment.isVerySparse || moment.isLight) return hits;
  if (isOn(pattern.kick, at)) {
    hits.push(struck(moment, 40, (isBrush ? 0.1 : 0.13) * kickLevel));
  }
  if (isBrush) {
    if (isOn(pattern.sweep, at)) hits.push(shaken(moment, 'sweep', 0.16));
    return hits;
  }
  if (at % 4 === 2 && random() < 0.13) hits.push(struck(moment, 68, 0.1 + random() * 0.08));
  const { prog } = band.song.get();
  const isLastBar = phraseAt(band, time).isLast || band.harmony.bar >= prog.length;
  if (isLastBar && step === barSteps(band) - 2 && random() < 0.35) {
    hits.push(struck(moment, 40, 0.32), struck(moment, 68, 0.2));
  }
  return hits;
}
