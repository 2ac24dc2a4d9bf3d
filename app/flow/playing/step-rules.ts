import { labStore } from '../song/device-choices';
import { changeNode, type NodeRecord } from '../song/song-records';
import { melodicInstruments } from '../tables/instrument-names';
import { stepConditions, type StepCondition } from '../tables/playing-marks';
import { phraseAt } from './bar-grid';
import { playOf, type Band } from './band';
import { ringsUp } from './node-level';
import { followsForm } from './song-form';

const sustained: ReadonlySet<string> = new Set(['flow', 'pad', 'bowl']);

/** Now and then turns the current step on or off; the lab's lock says how rarely. Returns the node as it is then. */
export function turnStep(band: Band, node: NodeRecord): NodeRecord {
  if (node.part || node.sing || sustained.has(node.inst)) return node;
  const chance = (1 - labStore.get().tmLock / 100) * 0.5;
  if (band.draws.random() >= chance) return node;
  return change(band, node, { pat: node.pat ^ (1 << playOf(band, node.id).step) || 1 });
}

/** Whether the current step's condition holds. Nodes without conditions get some. */
export function conditionHolds(band: Band, node: NodeRecord, time: number): boolean {
  const { step, loop } = playOf(band, node.id);
  const cond = node.cond ?? newConditions(band);
  if (!node.cond) change(band, node, { cond });
  const isFill = phraseAt(band, time).isLast;
  const pass = Math.max(0, loop);
  switch (cond[step] ?? '') {
    case '1:2':
      return pass % 2 === 0;
    case '2:2':
      return pass % 2 === 1;
    case '1:4':
      return pass % 4 === 0;
    case 'fill':
      return isFill;
    case '!fill':
      return !isFill;
    case 'half':
      return band.draws.random() < 0.5;
    case '':
      return true;
  }
}

const newConditions = ({ draws }: Band): StepCondition[] =>
  Array.from({ length: 16 }, (_, step) =>
    step > 0 && draws.random() < 0.33 ? draws.pick(stepConditions) : '',
  );

function change(band: Band, node: NodeRecord, fields: Partial<NodeRecord>): NodeRecord {
  band.song.set((song) => changeNode(song, node.id, fields));
  return { ...node, ...fields };
}

/** Moves a note by the node's octaves, and melodies one higher when part A returns, within what sounds well. */
export function widen(band: Band, node: NodeRecord, midi: number): number {
  const isReturn = followsForm(band) && band.form.part === 'A2';
  const isLine = melodicInstruments.has(node.inst) && !(node.arp && labStore.get().arp);
  const octaves = (node.oct ?? 0) + (isReturn && isLine ? 1 : 0);
  if (octaves === 0) return midi;
  const ceiling = ringsUp(node) ? 84 : 96;
  let note = midi + octaves * 12;
  while (note > ceiling) note -= 12;
  while (octaves < 0 && note < 45 && note < midi) note += 12;
  return note;
}
