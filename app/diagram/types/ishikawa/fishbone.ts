import type { LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { StyleBits } from '../../engine/text-style';
import type { IshikawaNode } from './model';

/** How far bones lean towards the tail, for each unit that they rise from the spine. */
export const lean = 0.5;
const firstRow = 14;
const rowGap = 6;
const boxGap = 8;
const boxPadding = { x: 10, y: 5 };
/** Between the causes on a line; the length of a line without any; and the gap before its text. */
const causeGap = 22;
const bareLine = 18;
export const textGap = 5;
/** Along the spine: from the head to the first bones, between bones, and behind the last ones. */
const firstBone = 34;
const boneGap = 26;
const tail = 28;
const leastHeadHeight = 48;
export const headPadding = 12;
const labelWidth = { head: 200, category: 180, cause: 200 };

/** The sizes of categories and the head, and of causes. */
export interface TextSizes {
  readonly full: number;
  readonly cause: number;
}

/** Places along the spine count from where the category's bone is at that height, so they are negative. */
interface Cause {
  readonly node: IshikawaNode;
  readonly label: LabelLayout;
  /** Where its line begins, and how far from the spine. */
  readonly start: number;
  readonly startRise: number;
  /** Where its text ends, and how far from the spine its middle is. */
  readonly textEnd: number;
  readonly rise: number;
}

export interface Category {
  readonly node: IshikawaNode;
  readonly label: LabelLayout;
  readonly causes: readonly Cause[];
  readonly isAbove: boolean;
  /** Where its bone meets the spine; the head begins at 0. */
  readonly x: number;
  readonly rise: number;
  readonly boxWidth: number;
  readonly boxHeight: number;
}

export interface Fishbone {
  readonly head: {
    readonly node: IshikawaNode;
    readonly label: LabelLayout;
    readonly width: number;
    readonly height: number;
  };
  readonly categories: readonly Category[];
  readonly spineStart: number;
}

/** Leads the bones of the categories to the spine by twos, one from above and one from below. */
export function layoutFishbone(
  root: IshikawaNode,
  makeLabel: LabelMaker,
  sizes: TextSizes,
): Fishbone {
  const headLabel = makeLabel(root.text, false, sizes.full, labelWidth.head, StyleBits.bold);
  const height = Math.max(headLabel.height + 2 * headPadding, leastHeadHeight);
  const width = headLabel.width + 2 * headPadding + height / 2;
  const leastRise = height / 2 + firstRow;

  const categories: Category[] = [];
  let x = -firstBone;
  for (let index = 0; index < root.children.length; index += 2) {
    const pair = root.children.slice(index, index + 2).map((node, side) => {
      const category = layoutCategory(node, side === 0, makeLabel, sizes);
      return { ...category, rise: Math.max(category.rise, leastRise) };
    });
    const distances = pair.flatMap((category, side) => {
      const before = categories[index - 2 + side];
      return before ? [reachOf(before) + category.boxWidth / 2] : [];
    });
    if (distances.length > 0) x -= boneGap + Math.max(...distances);
    for (const category of pair) categories.push({ ...category, x });
  }
  const spineStart = categories.length > 0 ? x - tail : x;
  return { head: { node: root, label: headLabel, width, height }, categories, spineStart };
}

function layoutCategory(
  node: IshikawaNode,
  isAbove: boolean,
  makeLabel: LabelMaker,
  { full, cause: size }: TextSizes,
) {
  const label = makeLabel(node.text, false, full, labelWidth.category);
  const causes: Cause[] = [];
  let room = firstRow;
  const takeRow = (text: LabelLayout) => {
    const height = Math.max(text.height, Math.round(1.5 * size)) + rowGap;
    room += height;
    return room - height / 2;
  };
  // The first causes stand highest on both sides.
  const inOrder = ({ children }: IshikawaNode) => (isAbove ? [...children].reverse() : children);

  /** Level causes hang on leaning ones and the other way round. */
  const addLevel = (cause: IshikawaNode, start: number) => {
    const text = makeLabel(cause.text, false, size, labelWidth.cause);
    const rise = takeRow(text);
    const count = cause.children.length;
    const textEnd = start - (count > 0 ? (count + 1) * causeGap : bareLine) - textGap;
    causes.push({ node: cause, label: text, start, startRise: rise, textEnd, rise });
    for (const [slot, child] of inOrder(cause).entries()) {
      addLeaning(child, start - (count - slot) * causeGap, rise);
    }
  };
  const addLeaning = (cause: IshikawaNode, start: number, startRise: number) => {
    for (const child of inOrder(cause)) addLevel(child, start);
    const text = makeLabel(cause.text, false, size, labelWidth.cause);
    const rise = takeRow(text);
    causes.push({ node: cause, label: text, start, startRise, textEnd: start - textGap, rise });
  };
  for (const cause of inOrder(node)) addLevel(cause, 0);

  return {
    node,
    label,
    causes,
    isAbove,
    rise: room + boxGap,
    boxWidth: label.width + 2 * boxPadding.x,
    boxHeight: label.height + 2 * boxPadding.y,
  };
}

/** How far a category takes room towards the tail. */
const reachOf = ({ causes, boxWidth }: Category): number =>
  causes.reduce((most, { label, textEnd }) => Math.max(most, label.width - textEnd), boxWidth / 2);
