import { fieldsOf, isRecord, numberOr, textOf } from '~/base/fields';

import { accompaniments } from '../composing/accompaniment';
import { harmonyOf } from '../composing/song-character';
import { namesIn } from '../composing/table-names';
import { scaleSteps } from '../harmony/pitch-sets';
import type { SongCharacter } from '../song/song-records';
import { drumStyleNames } from '../tables/drum-names';
import { allEffects } from '../tables/effect-names';
import {
  bassInstrumentNames,
  grainKindNames,
  pickableInstruments,
} from '../tables/instrument-names';
import { moodsOf, musicMoods, openMood, quirkNames } from '../tables/music-moods';
import { openStyle, styleById } from '../tables/music-styles';
import { evenDivisions, songMeters } from '../tables/song-meters';
import { listOf, nameIn, oneOf, weightsOf, wholeWithin, within } from './checked-values';
import { cleanMoodName } from './older-pieces';

const instruments = namesIn(pickableInstruments);
const chance = [0, 1] as const;

/**
 * The character of a saved song; null where it has no palette. What it lacks comes from its mood, and so do the
 * rules by which chords are chosen: they are the mood's own.
 */
export function readCharacter(value: unknown): SongCharacter | null {
  const saved = fieldsOf(value);
  if (!isRecord(saved.pal)) return null;
  const name = cleanMoodName(textOf(saved.name));
  // Older versions called the style "core".
  const style = styleById(textOf(saved.style ?? saved.core)) ?? openStyle;
  const known = moodsOf(style.id).find((mood) => mood.name === name);
  const mood = known ?? openMood;

  const chips = weightsOf(saved.chips, ['square', 'tri', 'noise'], {});
  const kinds = listOf(saved.kinds, (kind) => oneOf([...grainKindNames.keys()], kind));
  const lens = listOf(saved.lens, (len) => oneOf([2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 14, 16], len));
  const fx = listOf(saved.fx, (effect) => oneOf(allEffects, effect));
  const revP = numberOr(saved.revP, null);
  const meters = weightsOf(saved.meters, namesIn(songMeters), {});
  const quirk = oneOf(quirkNames, saved.quirk);
  const bpm = within(saved.bpm, [40, 208], 66);
  const scale = textOf(saved.scale);
  const tex = fieldsOf(saved.tex);
  const links = weightsOf(saved.linkW, ['sync', 'pos', 'jump'], { sync: 1, pos: 1, jump: 1 });

  return {
    name,
    char: name,
    style: style.id,
    pal: weightsOf(saved.pal, instruments, mood.pal),
    bassModes: weightsOf(saved.bassModes, namesIn(openMood.bassModes), mood.bassModes),
    divs: weightsOf(saved.divs, evenDivisions, mood.divs),
    lens: lens.length > 0 ? lens : mood.lens,
    fx: fx.length > 0 ? fx : mood.fx,
    noFx: within(saved.noFx, chance, mood.noFx),
    e: within(saved.e, chance, 0.5),
    bpm,
    scale: scaleSteps(scale) ? scale : 'major',
    root: wholeWithin(saved.root, [0, 11], 0),
    chord: true,
    bass: saved.bass !== false,
    bassInst: nameIn(bassInstrumentNames, saved.bassInst) ?? 'piano',
    drums: saved.drums === true,
    drumStyle: nameIn(drumStyleNames, saved.drumStyle) ?? 'sparse',
    count: wholeWithin(saved.count, [0, 24], 12),
    dens: within(saved.dens, chance, 0.3),
    links: within(saved.links, [0, 2], mood.links),
    linkW: links,
    tex: {
      tape: within(tex.tape, chance, 0),
      hiss: within(tex.hiss, chance, 0),
      bit: within(tex.bit, chance, 0),
    },
    sway: within(saved.sway, chance, 0),
    yTop: within(saved.yTop, chance, 0.06),
    ySpan: within(saved.ySpan, chance, 0.7),
    quirks: listOf(saved.quirks, (each) => oneOf(quirkNames, each)),
    quirkP: within(saved.quirkP, chance, 0.5),
    dust: within(saved.dust, chance, 0),
    swing: within(saved.swing, chance, 0),
    kick: within(saved.kick, [0, 2], style.kick),
    arpP: within(saved.arpP, chance, 0),
    swingGrid: saved.swingGrid === 8 ? 8 : 16,
    melodyP: within(saved.melodyP, chance, 0),
    halfHarm: saved.halfHarm === true,
    ...(saved.slowHarm === true && { slowHarm: true }),
    ...(Object.keys(chips).length > 0 && { chips }),
    ...(kinds.length > 0 && { kinds }),
    ...(revP !== null && { revP: within(revP, chance, 0) }),
    ...(Object.keys(meters).length > 0 && { meters }),
    ...(quirk && { quirk }),
    ...(saved.dusted === true && { dusted: true }),
    ...((saved.kit === '808' || saved.kit === '80') && { kit: saved.kit }),
    ...(known?.dparts && { dparts: known.dparts }),
    ...harmonyOf(known ?? {}, style),
    ...readBand(saved),
  };
}

/** Who leads, and how the others play beside it, in songs with a band. */
function readBand(saved: ReturnType<typeof fieldsOf>): Partial<SongCharacter> {
  const lead = oneOf(instruments, saved.lead);
  const leads = weightsOf(saved.leads, instruments, {});
  const songMeter = nameIn(songMeters, saved.songMeter);
  const duet = oneOf(['counter', 'trade'] as const, saved.duet);
  const band = {
    ...(lead && { lead }),
    ...(Object.keys(leads).length > 0 && { leads }),
    ...(songMeter && { songMeter }),
    ...(duet && { duet }),
  };
  if (!isRecord(saved.song)) return band;
  const { acc, feel, vary } = saved.song;
  const repeat = oneOf(['same', 'deco', 'solo'] as const, vary);
  return {
    ...band,
    song: {
      acc: nameIn(accompaniments, acc) ?? 'ballad',
      feel: musicMoods.find(({ song }) => song?.feel === feel)?.song?.feel ?? 'lyric',
      ...(repeat && { vary: repeat }),
    },
  };
}
