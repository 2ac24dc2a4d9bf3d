import { configSection, type DiagramConfig } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import { numberUpTo } from '../../kit/keeping/type-settings';

export interface RailroadSettings {
  /** Of the texts in boxes. */
  readonly textSize: number;
  readonly nameSize: number;
  /** Beside the text in a box. */
  readonly labelPadding: number;
  readonly boxHeight: number;
  /** Between neighbours on a track, and between tracks. */
  readonly gap: number;
  readonly trackGap: number;
  /** Of the arcs. */
  readonly radius: number;
  /** Of the dots at both ends of a rule. */
  readonly markerRadius: number;
  /** 0 leaves lines as they are. */
  readonly strokeWidth: number;
}

export const even = (length: number): number => 2 * Math.ceil(length / 2);

export function readSettings(
  config: DiagramConfig,
  { fontSize = 16 }: RenderOptions,
  narrow: boolean,
): RailroadSettings {
  const section = configSection(config, 'railroad');
  const read = <Fallback>(key: string, fallback: Fallback, greatest: number) =>
    numberUpTo(section.get(key), fallback, 0, greatest);
  const ownSize = read('fontSize', 0, 200);
  const textSize = ownSize || Math.round(fontSize * 0.875);
  const padding = read('padding', undefined, 200);
  const air = padding === undefined ? 9 : 2 * padding;
  const gap = read('horizontalSeparation', 16, 500);
  const radius = read('arcRadius', 10, 200);
  return {
    textSize,
    nameSize: ownSize || fontSize,
    labelPadding: padding ?? 12,
    boxHeight: even(Math.round(textSize * 1.5) + air),
    gap: narrow ? Math.min(gap, 12) : gap,
    trackGap: read('verticalSeparation', 10, 500),
    radius: narrow ? Math.min(radius, 6) : radius,
    markerRadius: section.get('showMarkers') === false ? 0 : read('markerRadius', 4, 50),
    strokeWidth: read('strokeWidth', 0, 20),
  };
}
