import { configSection, type DiagramConfig } from '../../engine/config';
import type { TextMeasurer } from '../../engine/text-style';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import { layoutPlainLabel } from '../../kit/drawing/plain-labels';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { booleanOr } from '../../kit/keeping/type-settings';
import { packLanes } from './lane-packing';
import type { GitDirection, GitGraphModel } from './model';
import {
  commitRadius,
  curveLength,
  diagonal,
  gap,
  type GitLayout,
  type LaneSides,
  type PlacedCommit,
} from './records';
import type { Commit, Repository } from './repository';

/** From one commit to the next, and from lane to lane. */
const leastDistance = 44;
const tagDistance = 6;
/** Between tags above each other, and behind each other. */
export const tagGapAcross = 3;
export const tagGapAlong = 4;
/** From a tag's tip to its body, and to its text. */
export const tagNotch = 7;
export const tagTextStart = 11;
const tagEnd = 6;
const turnedLabelDistance = 3;
const labelDistance = 6;

export interface GitSettings {
  readonly showBranches: boolean;
  readonly showCommitLabel: boolean;
  readonly rotateCommitLabel: boolean;
  readonly parallelCommits: boolean;
}

export function readSettings(config: DiagramConfig): GitSettings {
  const section = configSection(config, 'gitGraph');
  const setting = (key: string, fallback: boolean) => booleanOr(section.get(key), fallback);
  return {
    showBranches: setting('showBranches', true),
    showCommitLabel: setting('showCommitLabel', true),
    rotateCommitLabel: setting('rotateCommitLabel', true),
    parallelCommits: setting('parallelCommits', false),
  };
}

/** A compact drawing may be scaled down further. */
export const commitLabelSize = (fontSize: number, isCompact: boolean): number =>
  Math.round(fontSize * (isCompact ? 0.8125 : 0.75));
export const branchLabelSize = (fontSize: number): number => Math.round(fontSize * 0.875);

export const tagWidth = (label: LabelLayout): number => tagTextStart + label.width + tagEnd;

/** A commit before its place is known. */
interface Entry extends Omit<PlacedCommit, 'at'> {
  /** Half of what it takes on the axis. */
  readonly half: number;
}

export function layoutGitGraph(
  { repository }: GitGraphModel,
  settings: GitSettings,
  direction: GitDirection,
  measurer: TextMeasurer,
  fontSize: number,
  /** Moves the lanes of an upright graph together, as far as their labels allow. */
  isCompact: boolean,
): GitLayout {
  const isUpright = direction !== 'LR';
  const { lanes: names } = repository;
  const layOut = (text: string, size: number) =>
    layoutPlainLabel(text, measurer, size, unwrappedWidth);
  const layOutText = (text: string) => layOut(text, commitLabelSize(fontSize, isCompact));
  const entries = measureCommits(repository, settings, isUpright, layOutText);
  const places = placeEntries(entries, settings.parallelCommits);
  const commits = entries.map((entry) => ({ ...entry, at: places.get(entry) ?? 0 }));
  const labels = names.map((name) =>
    layOut(settings.showBranches ? name : '', branchLabelSize(fontSize)),
  );
  const sides = isCompact
    ? packLanes(commits, labels, settings.rotateCommitLabel)
    : spreadLanes(commits, labels, isUpright);
  return {
    direction,
    commits,
    lanes: sides.map((side, lane) => ({
      ...side,
      name: names[lane] ?? '',
      label: labels[lane] ?? emptyLabel,
    })),
    length: Math.max(0, ...commits.map(({ at }) => at)),
  };
}

/** The commits in the order in which they were made, with the room that they need. */
function measureCommits(
  { commits, lanes }: Repository,
  settings: GitSettings,
  isUpright: boolean,
  layOut: (text: string) => LabelLayout,
): readonly Entry[] {
  const laneOf = new Map(lanes.map((name, lane) => [name, lane]));
  const measure = (commit: Commit): Entry => {
    const lane = laneOf.get(commit.branch) ?? 0;
    const tags = commit.tags.map(layOut).filter(({ height }) => height > 0);
    const label = showsLabel(commit, settings) ? layOut(commit.id) : undefined;
    const tagHalf = Math.max(0, ...tags.map((tag) => (isUpright ? tag.height : tagWidth(tag)))) / 2;
    const comesFromAbove = commit.parents.some((parent) => {
      const branch = commits.get(parent)?.branch;
      return branch !== undefined && (laneOf.get(branch) ?? lane) < lane;
    });
    return {
      commit,
      lane,
      label,
      tags,
      lead: !isUpright && tags.length > 0 && comesFromAbove ? tagHalf + gap / 2 : 0,
      half: Math.max(commitRadius, tagHalf, label ? labelHalf(label, isUpright, settings) : 0),
      tagSide: tagSide(tags, isUpright),
      labelSide: label ? labelSide(label, isUpright, settings) : commitRadius,
    };
  };
  return [...commits.values()].toSorted((one, other) => one.seq - other.seq).map(measure);
}

/** Gives each lane the room of its widest commit. */
function spreadLanes(
  commits: readonly PlacedCommit[],
  labels: readonly LabelLayout[],
  isUpright: boolean,
): readonly LaneSides[] {
  const lanes = labels.map((label) => {
    const reach = label.height && (isUpright ? label.width / 2 + gap : label.height / 2 + 2);
    return { tags: Math.max(commitRadius, reach), texts: Math.max(commitRadius, reach) };
  });
  for (const { lane, tagSide: tags, labelSide: texts } of commits) {
    const sides = lanes[lane];
    if (!sides) continue;
    sides.tags = Math.max(sides.tags, tags);
    sides.texts = Math.max(sides.texts, texts);
  }
  const placed: LaneSides[] = [];
  for (const { tags, texts } of lanes) {
    const [before, after] = isUpright ? [texts, tags] : [tags, texts];
    const last = placed.at(-1);
    const offset = last ? last.offset + Math.max(leastDistance, last.after + before + gap) : 0;
    placed.push({ offset, before, after });
  }
  return placed;
}

const showsLabel = ({ type, customId }: Commit, { showCommitLabel }: GitSettings) =>
  showCommitLabel && type !== 'cherry-pick' && (type !== 'merge' || customId === true);

/** A turned label hangs between the commits and takes nothing of the axis. */
const labelHalf = (label: LabelLayout, isUpright: boolean, { rotateCommitLabel }: GitSettings) =>
  rotateCommitLabel ? 0 : (isUpright ? label.height : label.width) / 2;

function labelSide(label: LabelLayout, isUpright: boolean, { rotateCommitLabel }: GitSettings) {
  const reach = rotateCommitLabel
    ? turnedLabelDistance + diagonal * (label.width + label.height)
    : labelDistance + (isUpright ? label.width : label.height);
  return commitRadius + reach;
}

function tagSide(tags: readonly LabelLayout[], isUpright: boolean): number {
  if (tags.length === 0) return commitRadius;
  const sizes = tags.map((tag) =>
    isUpright ? tagWidth(tag) + tagGapAlong : tag.height + tagGapAcross,
  );
  return commitRadius + tagDistance + sizes.reduce((sum, size) => sum + size, 0);
}

/** Each commit stands behind the one before it, or behind its parents. */
function placeEntries(entries: readonly Entry[], isParallel: boolean): ReadonlyMap<Entry, number> {
  const places = new Map<Entry, number>();
  const byId = new Map<string, Entry>();
  const behind = (before: Entry | undefined, entry: Entry) =>
    before ? (places.get(before) ?? 0) + distance(before, entry) : 0;
  let previous: Entry | undefined;
  for (const entry of entries) {
    const { id, parents } = entry.commit;
    const place = isParallel
      ? Math.max(0, ...parents.map((parent) => behind(byId.get(parent), entry)))
      : behind(previous, entry);
    places.set(entry, place);
    byId.set(id, entry);
    previous = entry;
  }
  return places;
}

const distance = (before: Entry, entry: Entry) =>
  Math.max(
    leastDistance,
    before.half + entry.half + gap,
    entry.lead && before.half + curveLength + entry.lead,
  );
