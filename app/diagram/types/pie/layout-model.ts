import type { DataMap } from '../../engine/config';
import type { TextMeasurer } from '../../engine/text-style';
import { layoutTitle } from '../../kit/diagram-titles';
import { layoutLabel } from '../../kit/label-layout';
import type { LabelLayout } from '../../kit/label-types';
import { unwrappedWidth } from '../../kit/responsive-fitting';
import type { PieModel } from './model';

/** Slices below this share are not drawn; their place stays empty. */
const leastShare = 0.01;
const titleGap = 16;

/** The ring around the pie for labels that find no room in their slice, and where in it they stand. */
const ring = 28;
const outsideDistance = 14;
const insideMargin = 6;
const outsideGap = 2;
const slideStep = 2;
const mostSlideSteps = 360;

const legendRow = 26;
const legendTextStart = 20;
/** Between the pie and a legend beside it, above it or below it. */
const besideGap = 32;
const aboveGap = 20;

export interface PieSettings {
  /** How far out inside labels stand, as a share of the radius. */
  readonly textPosition: number;
  /** The inner radius as a share of the outer one; 0 draws a full pie. */
  readonly donutHole: number;
  readonly legendPosition: string;
}

export interface PieSlice {
  /** Counts all sections, so that each keeps its colour. */
  readonly index: number;
  readonly name: string;
  /** Clockwise from 12 o'clock, in radians. */
  readonly start: number;
  readonly end: number;
  /** The percentage, relative to the middle of the pie. */
  readonly label: { readonly text: string; readonly x: number; readonly y: number };
  readonly isOutside: boolean;
}

export interface LegendEntry {
  readonly name: string;
  readonly label: LabelLayout;
  /** The left end of the row, and its middle. */
  readonly x: number;
  readonly y: number;
}

export interface PieLayout {
  readonly width: number;
  readonly height: number;
  readonly radius: number;
  readonly holeRadius: number;
  /** The middle of the pie. */
  readonly x: number;
  readonly y: number;
  readonly title: LabelLayout;
  readonly slices: readonly PieSlice[];
  readonly legend: readonly LegendEntry[];
  readonly labelSize: number;
}
