import {
  configSection,
  type DataMap,
  type DataValue,
  type DiagramConfig,
} from '../../engine/config';
import { decodeEntities } from '../../engine/entities';
import { numberUpTo, textOr } from '../../kit/keeping/type-settings';
import type { Alignment } from './layers';

export interface SankeySettings {
  readonly width: number;
  readonly height: number;
  readonly nodeWidth: number;
  readonly nodePadding: number;
  readonly showValues: boolean;
  /** Around every value. */
  readonly prefix: string;
  readonly suffix: string;
  /** Labels have a halo, and stand on the side where the flow is thinner. */
  readonly isOutlined: boolean;
  readonly alignment: Alignment;
  /** "gradient", "source", "target", or one colour for all links. */
  readonly linkColor: string;
  /** By the names of nodes. */
  readonly nodeColors: DataMap;
}

const alignments: ReadonlyMap<DataValue | undefined, Alignment> = new Map([
  ['left', 'left'],
  ['right', 'right'],
  ['center', 'center'],
]);

export function readSettings(config: DiagramConfig): SankeySettings {
  const section = configSection(config, 'sankey');
  return {
    width: numberUpTo(section.get('width'), 600, 1, 10_000),
    height: numberUpTo(section.get('height'), 400, 1, 10_000),
    nodeWidth: numberUpTo(section.get('nodeWidth'), 10, 1, 200),
    nodePadding: numberUpTo(section.get('nodePadding'), 12, 0, 200),
    showValues: section.get('showValues') !== false,
    prefix: unitOf(section.get('prefix')),
    suffix: unitOf(section.get('suffix')),
    isOutlined: section.get('labelStyle') === 'outlined',
    alignment: alignments.get(section.get('nodeAlignment')) ?? 'justify',
    linkColor: textOr(section.get('linkColor'), 'gradient'),
    nodeColors: configSection(section, 'nodeColors'),
  };
}

const unitOf = (value: DataValue | undefined) =>
  typeof value === 'string' || (typeof value === 'number' && Number.isFinite(value))
    ? decodeEntities(String(value))
    : '';
