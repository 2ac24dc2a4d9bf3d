import { fieldsOf, numberOr, type Fields } from '~/base/fields';

import { modulo } from '../harmony/pitch-sets';
import { bankSize } from '../song/grain-shapes';
import type { LinkRecord, NodeRecord, SongRole } from '../song/song-records';
import { isDevice, isModulator } from '../tables/device-names';
import { allEffects, deviceLinkTypes, labLinkTypes, plainLinkTypes } from '../tables/effect-names';
import { instrumentNames, type InstrumentId } from '../tables/instrument-names';
import {
  articulationMarks,
  dynamicLevels,
  hairpinMarks,
  ornamentMarks,
  stepConditions,
  type StepCondition,
} from '../tables/playing-marks';
import { evenDivisions, tripletDivisions } from '../tables/song-meters';
import { listOf, nameIn, oneOf, patternOf, stepsIn, wholeWithin, within } from './checked-values';

const roles: readonly SongRole[] = ['lead', 'lead2', 'chord', 'bass', 'pad', 'sect', 'drums'];
const divisions = [...evenDivisions, ...tripletDivisions];

/** The nodes of a saved board. One whose id is no number, or taken, gets another one. */
export function readNodes(value: unknown): readonly NodeRecord[] {
  const saved = listOf(value, fieldsOf);
  const taken = new Set<number>();
  const ids = saved.map(({ id }) => {
    if (typeof id !== 'number' || !Number.isInteger(id) || id < 1 || id > highestId) return null;
    if (taken.has(id)) return null;
    taken.add(id);
    return id;
  });
  let last = Math.max(0, ...taken);
  return saved.map((fields, place) => readNode(fields, ids[place] ?? (last += 1)));
}

/** Far more than a song ever counts to, and far from where numbers lose their ones. */
const highestId = 1e9;

function readNode(saved: Fields, id: number): NodeRecord {
  const sing = oneOf(roles, saved.sing);
  // Players follow the bar, which has 20 steps in 5/4.
  const len = wholeWithin(saved.len, [2, sing ? 20 : 16], 8);
  const own = { len, pat: stepsIn(saved.pat, len) };
  const free = patternOf(saved.free) ?? own;
  const mot = patternOf(saved.mot) ?? null;
  return {
    id,
    x: within(saved.x, [0, 1], 0.5),
    y: within(saved.y, [0, 1], 0.5),
    inst: readInstrument(saved.inst),
    buf: modulo(Math.trunc(numberOr(saved.buf, 0)), bankSize),
    duty: oneOf([0.125, 0.25, 0.5], saved.duty) ?? 0.25,
    div: oneOf(divisions, saved.div) ?? 8,
    ...own,
    fx: oneOf(allEffects, saved.fx) ?? 'none',
    vol: within(saved.vol, [0, 1], 0.5),
    rev: saved.rev === true,
    mute: saved.mute === true,
    free,
    mot,
    useMot: saved.useMot !== false,
    arp: saved.arp === true,
    layer: oneOf([0, 1, 2] as const, wholeWithin(saved.layer, [0, 2], 0)) ?? 0,
    ...readExtras(saved),
    ...(sing && {
      sing,
      singAuto: Number.isInteger(saved.singAuto) ? Number(saved.singAuto) : null,
    }),
  };
}

/** Voices were bells before they sang. */
const readInstrument = (inst: unknown): InstrumentId =>
  inst === 'vox' ? 'bell' : (nameIn(instrumentNames, inst) ?? 'glitch');

/** What only some nodes have. */
function readExtras(saved: Fields): Partial<NodeRecord> {
  const { part, depth } = saved;
  const fx2 = oneOf(allEffects, saved.fx2);
  const dyn = nameIn(dynamicLevels, saved.dyn);
  const art = nameIn(articulationMarks, saved.art);
  const hair = nameIn(hairpinMarks, saved.hair);
  const orn = nameIn(ornamentMarks, saved.orn);
  const cond = readConditions(saved.cond);
  const oct = wholeWithin(saved.oct, [-2, 2], 0);
  const duet = oneOf(['counter', 'trade'] as const, saved.duet);
  return {
    ...(typeof part === 'string' && (isDevice(part) || isModulator(part)) && { part }),
    ...(fx2 && { fx2 }),
    ...(typeof depth === 'number' && depth >= 0 && depth <= 1 && { depth }),
    ...(dyn && { dyn }),
    ...(art && { art }),
    ...(hair && { hair }),
    ...(orn && { orn }),
    ...(saved.ferm === true && { ferm: true }),
    ...(saved.ped === true && { ped: true }),
    ...(saved.vib === true && { vib: true }),
    ...(saved.gliss === true && { gliss: true }),
    ...(cond && { cond }),
    ...(oct !== 0 && { oct }),
    ...(duet && { duet }),
  };
}

const conditions: readonly StepCondition[] = ['', ...stepConditions];

function readConditions(value: unknown): readonly StepCondition[] | undefined {
  const marks = listOf(value, (mark) => oneOf(conditions, mark));
  return Array.isArray(value) && value.length === 16 && marks.length === 16 ? marks : undefined;
}

const linkKinds = [...plainLinkTypes, ...labLinkTypes, ...deviceLinkTypes];

/** The links between nodes that are there, one from each to each. */
export function readLinks(value: unknown, nodes: readonly NodeRecord[]): readonly LinkRecord[] {
  const ids = nodes.map(({ id }) => id);
  const found = new Set<string>();
  return listOf(value, (entry) => {
    const { w, p, ...saved } = fieldsOf(entry);
    const a = oneOf(ids, saved.a);
    const b = oneOf(ids, saved.b);
    const type = oneOf(linkKinds, saved.type);
    if (a === undefined || b === undefined || a === b || !type || found.has(`${a}>${b}`)) {
      return undefined;
    }
    found.add(`${a}>${b}`);
    return {
      a,
      b,
      type,
      ...(typeof w === 'number' && w > 0 && w <= 1 && { w }),
      ...(typeof p === 'number' && p > 0 && p < 1 && { p }),
    };
  });
}
