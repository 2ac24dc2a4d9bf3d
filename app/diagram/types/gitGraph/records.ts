import type { LabelLayout } from '../../kit/drawing/label-types';
import type { GitDirection } from './model';
import type { Commit } from './repository';

export const commitRadius = 7;
export const gap = 8;
/** How much of the way an edge takes to change its lane. */
export const curveLength = 36;
/** The sine of the angle by which labels are turned. */
export const diagonal = Math.SQRT1_2;

/**
 * Commits lie along an axis that leads through time, lanes beside each other across it. In a graph from left to right
 * that is from left to right, and from top to bottom.
 */
export interface GitLayout {
  readonly direction: GitDirection;
  readonly commits: readonly PlacedCommit[];
  readonly lanes: readonly Lane[];
  /** Where the last commit stands. */
  readonly length: number;
}

export interface PlacedCommit {
  readonly commit: Commit;
  readonly lane: number;
  /** Its place on the axis. */
  readonly at: number;
  readonly label: LabelLayout | undefined;
  readonly tags: readonly LabelLayout[];
  /** How much earlier edges arrive in its lane, so that they don't run through its tags. */
  readonly lead: number;
  /** How far tags and label reach across the axis. */
  readonly tagSide: number;
  readonly labelSide: number;
}

export interface Lane extends LaneSides {
  readonly name: string;
  readonly label: LabelLayout;
}

/** Where a lane lies across the axis, and how far what belongs to it reaches from there. */
export interface LaneSides {
  readonly offset: number;
  readonly before: number;
  readonly after: number;
}
