import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface RadarModel extends DocumentTexts {
  readonly type: 'radar';
  readonly axes: RadarPart[];
  readonly curves: RadarCurve[];
  showLegend: boolean;
  ticks: number;
  /** The largest value of all curves unless given. */
  max?: number;
  min: number;
  graticule: 'circle' | 'polygon';
}

export interface RadarPart {
  readonly name: string;
  /** Its name unless given. */
  readonly label: string;
}

interface RadarCurve extends RadarPart {
  /** In the order of the axes. */
  readonly entries: readonly number[];
}

export const mostTicks = 32;

export const newRadarModel = (): RadarModel => ({
  type: 'radar',
  axes: [],
  curves: [],
  showLegend: true,
  ticks: 5,
  min: 0,
  graticule: 'circle',
});

/** A value as written; of one curve either all name their axes or none does. */
export interface RadarEntry {
  readonly axis?: string;
  readonly value: number;
}

/** The values in the order of the axes. Of several for one axis the first counts. */
export function orderEntries(
  axes: readonly RadarPart[],
  entries: readonly RadarEntry[],
): readonly number[] {
  if (entries[0]?.axis === undefined) return entries.map(({ value }) => value);
  if (axes.length === 0) {
    throw radarError('Axes must be populated before curves for reference entries');
  }
  const values = new Map(entries.toReversed().map(({ axis, value }) => [axis, value]));
  return axes.map(({ name, label }) => {
    const value = values.get(name);
    if (value === undefined) throw radarError(`Missing entry for axis ${label}`);
    return value;
  });
}

const radarError = (message: string) => new DravikError(message, 'semantic', { type: 'radar' });
