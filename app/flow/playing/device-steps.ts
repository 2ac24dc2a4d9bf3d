import { clamp } from '~/base/numbers';

import { noteName } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import { noteHz } from '../instruments/signal-kit';
import type { NodeRecord } from '../song/song-records';
import { feedsOf } from '../sound/device-circuit';
import { isModulator, type PartId } from '../tables/device-names';
import { barLength } from './bar-grid';
import { audioNow, type Band, type SoundingBand } from './band';
import { markPulse } from './board-marks';
import { modulatedCutoff, modulatorLabel, modulatorStep, modulatorValue } from './modulators';
import { baseNote } from './sounding-pitches';

/** Parts of a bar, from the top of the board to its bottom. */
const echoTimes = [
  { value: 1 / 16, label: '1/16' },
  { value: 1 / 8, label: '1/8' },
  { value: 3 / 16, label: '3/16' },
  { value: 1 / 4, label: '1/4' },
  { value: 3 / 8, label: '3/8' },
  { value: 1 / 2, label: '1/2' },
] as const;

/** What a part is set to. Of a modulator the value is what it gives, from 0 to 1. */
interface PartValue {
  readonly value: number;
  readonly label: string;
}

/** A node that is a device or a modulator. */
export type PartNode = NodeRecord & { readonly part: PartId };

/** What a part's place on the board means at the time. */
export function partValue(band: Band, node: PartNode, time: number = audioNow(band)): PartValue {
  const { part, y } = node;
  switch (part) {
    case 'lfo':
    case 'rand':
      return { value: modulatorValue(band, node, time), label: modulatorLabel(node) };
    case 'string':
    case 'chime':
    case 'tube':
    case 'ring': {
      const note = baseNote(band, node, time);
      return { value: noteHz(note), label: noteName(note) };
    }
    case 'filter': {
      const hz = Math.min(12_000, 4 * noteHz(baseNote(band, node, time)));
      const label = hz >= 1000 ? `${(hz / 1000).toFixed(1)}k` : `${Math.round(hz)}`;
      return { value: hz, label };
    }
    case 'echo':
      return memberAt(echoTimes, clamp(Math.floor(y * 6), 0, 5));
    case 'room': {
      const label = y < 0.34 ? '밝게' : y < 0.67 ? '가운데' : '어둡게';
      return { value: 700 * 13 ** (1 - y), label };
    }
    case 'crush': {
      const steps = Math.round(3 + (1 - y) * 21);
      return { value: steps, label: `${steps}단` };
    }
  }
}

/** A step of a device opens or closes it and tunes it anew; a modulator's may change what it gives. */
export function partStep(band: SoundingBand, node: PartNode, time: number, isOn: boolean): void {
  if (isModulator(node.part)) {
    modulatorStep(band, node, time, isOn);
    return;
  }
  const { byId: devices } = band.sound.devices;
  const device = devices.get(node.id);
  if (!device) return;
  device.gate.gain.setTargetAtTime(isOn ? 1 : 0, time, 0.01);
  device.tune(settingOf(band, node, time), time);
  if (!isOn || !(device.fedAt > time - 1.2 || hearsWaves(band, node))) return;
  for (const link of feedsOf(band.song.get(), node.id)) {
    const target = devices.get(link.b);
    if (!target || !device.sends.has(link.b)) continue;
    markPulse(band, link, time);
    target.fedAt = time;
  }
}

function settingOf(band: Band, node: PartNode, time: number): number {
  const { value } = partValue(band, node, time);
  if (node.part === 'echo') return value * barLength(band);
  const isMoved = node.part === 'filter' || node.part === 'room';
  return isMoved ? value * modulatedCutoff(band, node, time) : value;
}

/** Whether a voice without end sounds into the device. */
const hearsWaves = ({ song, waves }: SoundingBand, { id }: NodeRecord): boolean =>
  song.get().links.some(({ type, a, b }) => type === 'feed' && b === id && waves.has(a));
