import { compileStyles, emptyStyle, type CompiledStyle } from '../../kit/drawing/style-compiler';
import { findLabelSpot, type LabelSpot } from './label-spot';
import { distanceOf, type Circle } from './lens';
import type { VennModel, VennSubset } from './model';

/** A spot with less room than this share of its circle is too narrow for a label. */
const leastMargin = 0.2;

/** A set without its overlaps, or what several sets have in common. */
export interface Region {
  readonly key: string;
  readonly sets: readonly string[];
  readonly circles: readonly Circle[];
  readonly label: string | undefined;
  readonly spot: LabelSpot;
  /** Its own part is too narrow, so that its label may lie in an overlap. */
  readonly isCrowded: boolean;
  readonly style: CompiledStyle;
}

/** The same for the same sets, in whatever order they are written. */
export const regionKey = (sets: readonly string[]): string =>
  JSON.stringify([...new Set(sets)].sort());

/** What the author's styles come to for each region, and for each text by its id. */
export function stylesOf(
  { styles }: VennModel,
  fontSize: number,
): ReadonlyMap<string, CompiledStyle> {
  const declarations = new Map<string, readonly string[]>();
  for (const { sets, declarations: added } of styles) {
    const key = regionKey(sets);
    declarations.set(key, [...(declarations.get(key) ?? []), ...added]);
  }
  return new Map(Array.from(declarations, ([key, list]) => [key, compileStyles(list, fontSize)]));
}

/** The regions that the source names. One that is named again keeps its place and gets the later label. */
export function regionsOf(
  { subsets }: VennModel,
  circles: readonly Circle[],
  styles: ReadonlyMap<string, CompiledStyle>,
): readonly Region[] {
  const named = new Map<string, VennSubset>();
  for (const subset of subsets) named.set(regionKey(subset.sets), subset);
  const byName = new Map(circles.map((circle) => [circle.id, circle]));
  return Array.from(named, ([key, subset]) => {
    const sets = [...new Set(subset.sets)];
    const own = sets.flatMap((name) => byName.get(name) ?? []);
    return {
      key,
      sets,
      circles: own,
      label: subset.label ?? (sets.length === 1 ? sets[0] : undefined),
      style: styles.get(key) ?? emptyStyle,
      ...spotIn(own, circles),
    };
  });
}

/** Beside the sets that the region has nothing to do with, if there is room. */
function spotIn(own: readonly Circle[], circles: readonly Circle[]) {
  const anchor = own.reduce((least, circle) => (circle.r < least.r ? circle : least));
  const members = new Set(own);
  const neighbours = circles.filter(
    (circle) => distanceOf(circle, anchor) < circle.r + anchor.r && !members.has(circle),
  );
  const spot = findLabelSpot(own, neighbours);
  const isCrowded = neighbours.length > 0 && spot.margin < leastMargin * anchor.r;
  return { spot: isCrowded ? findLabelSpot(own, []) : spot, isCrowded };
}
