import { decodeEntities } from '../../engine/entities';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { childrenOf, type Expression, type Repetition } from './notations/expression';
import { even, type RailroadSettings } from './settings';

/** A part of a rule with the room that it takes around its track. */
export type RailBox = RailLeaf | RailBranch;

interface Extent {
  readonly width: number;
  /** Above and below the track. */
  readonly up: number;
  readonly down: number;
}

export interface RailLeaf extends Extent {
  readonly kind: 'terminal' | 'nonterminal' | 'special';
  readonly text: string;
  /** The name of a nonterminal as it was written. */
  readonly id?: string;
}

export interface RailBranch extends Extent {
  /** A row stands on one line; a wrapped sequence on several, each a row. */
  readonly kind: 'row' | 'wrapped' | 'choice' | 'optional' | 'loop';
  readonly kids: readonly RailBox[];
  /** How far the tracks of the parts lie below the own one. */
  readonly offsets: readonly number[];
  /** How far the track that skips or repeats the part lies from the own one. */
  readonly reach: number;
  /** How often a loop is passed, when that isn't just any number of times. */
  readonly count: string;
}

export const countSize = 12;
const leastBudget = 40;
const loopRoom = 4.5;
const countRoom = 18;

interface Node {
  readonly expression: Expression;
  readonly budget: number;
  readonly kids: readonly number[];
}

/** Measures a rule, whose sequences are broken into several rows where they are wider than the budget. */
export function measureRule(
  definition: Expression,
  budget: number,
  settings: RailroadSettings,
  measurer: TextMeasurer,
): RailBox {
  const nodes = listNodes(definition, budget, settings.radius);
  const boxes: RailBox[] = [];
  for (let index = nodes.length - 1; index >= 0; index--) {
    const node = nodes[index];
    if (!node) continue;
    const kids = node.kids.flatMap((kid) => boxes[kid] ?? []);
    boxes[index] = measure(node.expression, kids, node.budget, settings, measurer);
  }
  return boxes[0] ?? emptyRow;
}

/** All parts of a rule, each before its own parts. */
function listNodes(definition: Expression, budget: number, radius: number): readonly Node[] {
  const nodes: (Node & { readonly kids: number[] })[] = [
    { expression: definition, budget, kids: [] },
  ];
  for (let index = 0; index < nodes.length; index++) {
    const node = nodes[index];
    if (!node) break;
    const inside = Math.max(leastBudget, node.budget - arcsOf(node.expression) * radius);
    for (const expression of childrenOf(node.expression)) {
      node.kids.push(nodes.length);
      nodes.push({ expression, budget: inside, kids: [] });
    }
  }
  return nodes;
}

/** How many radii the arcs beside the content take. */
function arcsOf(expression: Expression): number {
  if (expression.type === 'repetition') return expression.min === 0 ? 6 : 2;
  if (expression.type === 'sequence') return 6;
  return 4;
}

function measure(
  expression: Expression,
  kids: readonly RailBox[],
  budget: number,
  settings: RailroadSettings,
  measurer: TextMeasurer,
): RailBox {
  const { radius } = settings;
  const [first = emptyRow] = kids;
  const leaf = (kind: RailLeaf['kind'], text: string, style: StyleBits, id?: string): RailLeaf => {
    const { labelPadding, boxHeight, textSize } = settings;
    const textWidth = measurer.width(text, textSize, style);
    const width = Math.max(even(textWidth + 2 * labelPadding), boxHeight);
    const extent = { width, up: boxHeight / 2, down: boxHeight / 2 };
    return { kind, text, ...extent, ...(id !== undefined && { id }) };
  };
  switch (expression.type) {
    case 'terminal': {
      const text = shown(expression.value);
      const isBlank = /^ +$/.test(text);
      return leaf('terminal', isBlank ? text.replaceAll(' ', '␣') : text, StyleBits.monospace);
    }
    case 'nonterminal':
      return leaf('nonterminal', shown(expression.name), 0, expression.name);
    case 'special':
      return leaf('special', `? ${shown(expression.text)} ?`, StyleBits.italic);
    case 'sequence':
      return measureSequence(kids, budget, settings);
    case 'choice':
      return stack('choice', kids, 4 * radius, settings.trackGap, 2 * radius);
    case 'optional':
      return measureOptional(first, settings);
    case 'repetition':
      return measureLoop(expression, first, settings, measurer);
  }
}

/** Line breaks and tabs are told by their escapes. */
const shown = (text: string): string =>
  decodeEntities(text.replaceAll('&', '&amp;')).replace(/[\n\r\t]/g, (char) =>
    char === '\n' ? String.raw`\n` : char === '\r' ? String.raw`\r` : String.raw`\t`,
  );

const branch = (
  kind: RailBranch['kind'],
  extent: Extent,
  kids: readonly RailBox[],
  more: Partial<RailBranch> = {},
): RailBranch => ({ kind, kids, offsets: [], reach: 0, count: '', ...extent, ...more });

const emptyRow = branch('row', { width: 0, up: 0, down: 0 }, []);

const most = (values: readonly number[]) =>
  values.reduce((greatest, value) => Math.max(greatest, value), 0);

function row(kids: readonly RailBox[], gap: number): RailBranch {
  const width = kids.reduce((sum, kid) => sum + kid.width + gap, -gap);
  const up = most(kids.map((kid) => kid.up));
  const down = most(kids.map((kid) => kid.down));
  return branch('row', { width, up, down }, kids);
}

function measureSequence(
  kids: readonly RailBox[],
  budget: number,
  { gap, radius, trackGap }: RailroadSettings,
): RailBox {
  const whole = row(kids, gap);
  if (whole.width <= budget) return whole;
  const room = Math.max(leastBudget, budget - 6 * radius);
  const rows: RailBox[][] = [];
  let width = Infinity;
  for (const kid of kids) {
    width += gap + kid.width;
    if (width <= room) {
      rows.at(-1)?.push(kid);
    } else {
      rows.push([kid]);
      width = kid.width;
    }
  }
  if (rows.length < 2) return whole;
  const lines = rows.map((line) => row(line, gap));
  return stack('wrapped', lines, 6 * radius, Math.max(trackGap, 2 * radius), 0);
}

/** Parts below each other, the first one on the track. */
function stack(
  kind: 'choice' | 'wrapped',
  kids: readonly RailBox[],
  sides: number,
  gap: number,
  leastOffset: number,
): RailBranch {
  const offsets: number[] = [];
  let bottom = 0;
  for (const [index, { up, down }] of kids.entries()) {
    const offset = index === 0 ? 0 : Math.max(bottom + gap + up, leastOffset);
    offsets.push(offset);
    bottom = offset + down;
  }
  const width = most(kids.map((kid) => kid.width)) + sides;
  return branch(kind, { width, up: kids[0]?.up ?? 0, down: bottom }, kids, { offsets });
}

function measureOptional(kid: RailBox, { radius, trackGap }: RailroadSettings): RailBranch {
  const reach = Math.max(kid.up + trackGap, 2 * radius);
  const extent = { width: kid.width + 4 * radius, up: reach, down: kid.down };
  return branch('optional', extent, [kid], { reach });
}

function measureLoop(
  { min, max }: Repetition,
  kid: RailBox,
  settings: RailroadSettings,
  measurer: TextMeasurer,
): RailBox {
  if (min === 1 && max === 1) return kid;
  const { radius, trackGap } = settings;
  const count = countOf(min, max);
  const reach = Math.max(kid.down + trackGap, 2 * radius);
  const width = Math.max(kid.width, even(measurer.width(count, countSize, 0))) + 2 * radius;
  const extent = { width, up: kid.up, down: reach + (count ? countRoom : loopRoom) };
  const loop = branch('loop', extent, [kid], { reach, count });
  return min === 0 ? measureOptional(loop, settings) : loop;
}

function countOf(min: number, max: number): string {
  if (max === Infinity) return min > 1 ? `≥${min}×` : '';
  if (min === max) return `${min}×`;
  return min === 0 ? `≤${max}×` : `${min}–${max}×`;
}
