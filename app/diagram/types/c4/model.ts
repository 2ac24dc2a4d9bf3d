import { cleanAccDescription, type DocumentTexts } from '../../kit/reading/document-texts';
import type { BoundaryMacro, RelType } from './macros';

/** What stands between the parentheses: a text, or one that names the field it belongs to. */
export type Argument = string | { readonly key: string; readonly value: string };

const elementFields = [
  'label',
  'type',
  'descr',
  'techn',
  'sprite',
  'tags',
  'link',
  'bgColor',
  'fontColor',
  'borderColor',
  'shadowing',
  'shape',
  'legendText',
  'legendSprite',
] as const;

const relFields = [
  'label',
  'descr',
  'techn',
  'sprite',
  'tags',
  'link',
  'textColor',
  'lineColor',
  'offsetX',
  'offsetY',
] as const;

type Texts<Field extends string> = { [Name in Field]?: string };

export interface C4Shape extends Texts<(typeof elementFields)[number]> {
  readonly alias: string;
  /** "external_system_db": what it is, and how it is drawn unless the author says otherwise. */
  kind: string;
  parent: C4Boundary;
}

export interface C4Boundary extends Texts<(typeof elementFields)[number]> {
  readonly alias: string;
  /** Nothing for the one around the whole diagram. */
  parent?: C4Boundary;
  /** A place where something runs, not only a border on the paper. */
  isNode: boolean;
}

export interface C4Rel extends Texts<(typeof relFields)[number]> {
  readonly from: string;
  readonly to: string;
  type: RelType;
}

type ElementField = (typeof elementFields)[number];

/** The fields that plain arguments fill behind the alias, in their order. */
const elementOrder: readonly ElementField[] = ['label', 'descr', 'sprite', 'tags', 'link'];
const partOrder: readonly ElementField[] = ['label', 'techn', 'descr', 'sprite', 'tags', 'link'];
const typedBoundaryOrder: readonly ElementField[] = ['label', 'tags', 'link'];
const boundaryOrder: readonly ElementField[] = ['label', 'type', 'tags', 'link'];
const nodeOrder: readonly ElementField[] = ['label', 'type', 'descr', 'sprite', 'tags', 'link'];
const elementStyleOrder: readonly ElementField[] = [
  'bgColor',
  'fontColor',
  'borderColor',
  'shadowing',
  'shape',
  'sprite',
  'techn',
  'legendText',
  'legendSprite',
];

/** What a C4 diagram says, and the rules by which its statements add up. */
export class C4Model implements DocumentTexts {
  readonly type = 'c4';
  /** The messages between its parts happen in their order. */
  isDynamic = false;
  title: string | undefined;
  accTitle: string | undefined;
  accDescr: string | undefined;
  readonly shapes = new Map<string, C4Shape>();
  readonly root: C4Boundary = { alias: 'global', isNode: false };
  readonly boundaries = new Map<string, C4Boundary>();
  readonly rels: C4Rel[] = [];
  /** How many stand side by side. */
  shapesInRow = 4;
  boundariesInRow = 2;

  private readonly open: C4Boundary[] = [this.root];
  private readonly relIndex = new Map<string, Map<string, C4Rel>>();

  /** The boundary that new elements go into. */
  private get current(): C4Boundary {
    return this.open.at(-1) ?? this.root;
  }

  /** A shape that is there already is changed and moves into the current boundary. */
  addShape(kind: string, [first, ...args]: readonly Argument[]): void {
    const alias = textOf(first);
    const shape = this.shapes.get(alias) ?? { alias, kind, parent: this.current };
    this.shapes.set(alias, shape);
    shape.kind = kind;
    shape.parent = this.current;
    shape.label = '';
    const isPart = /container|component/.test(kind);
    fillFields(shape, elementFields, isPart ? partOrder : elementOrder, args);
  }

  /** What follows lies in the boundary, up to `closeBoundary`. */
  openBoundary(
    { type, namesType, isNode }: BoundaryMacro,
    [first, ...args]: readonly Argument[],
  ): void {
    const alias = textOf(first);
    const boundary = this.boundaries.get(alias) ?? { alias, isNode };
    this.boundaries.set(alias, boundary);
    boundary.isNode = isNode;
    boundary.label = '';
    boundary.type = type;
    const order = isNode ? nodeOrder : namesType ? boundaryOrder : typedBoundaryOrder;
    fillFields(boundary, elementFields, order, args);
    // One that is opened again inside itself stays where it is.
    if (!this.open.includes(boundary)) boundary.parent = this.current;
    this.open.push(boundary);
  }

  closeBoundary(): void {
    this.open.pop();
  }

  /** A second relation between the same two, in the same direction, changes the first. */
  addRel(type: RelType, [start, end, ...args]: readonly Argument[]): void {
    if (start === undefined || end === undefined || args.length === 0) return;
    const [from, to] = [textOf(start), textOf(end)];
    const known = this.relIndex.get(from)?.get(to);
    const rel = known ?? { from, to, type };
    if (!known) {
      this.rels.push(rel);
      const ends = this.relIndex.get(from) ?? new Map<string, C4Rel>();
      this.relIndex.set(from, ends.set(to, rel));
    }
    rel.type = type;
    rel.label = '';
    fillFields(rel, relFields, ['label', 'techn', 'descr', 'sprite', 'tags', 'link'], args);
  }

  styleElement([alias, ...args]: readonly Argument[]): void {
    const element = this.elementOf(textOf(alias));
    if (element) fillFields(element, elementFields, elementStyleOrder, args);
  }

  styleRel([from, to, ...args]: readonly Argument[]): void {
    const rel = this.relIndex.get(textOf(from))?.get(textOf(to));
    if (rel) fillFields(rel, relFields, ['textColor', 'lineColor', 'offsetX', 'offsetY'], args);
  }

  /** The numbers count, whatever their keys say. */
  setLayout([shapes, boundaries]: readonly Argument[]): void {
    this.shapesInRow = countOr(shapes, this.shapesInRow);
    this.boundariesInRow = countOr(boundaries, this.boundariesInRow);
  }

  setAccDescription(text: string): void {
    this.accDescr = cleanAccDescription(text);
  }

  elementOf(alias: string): C4Shape | C4Boundary | undefined {
    return this.shapes.get(alias) ?? this.boundaries.get(alias);
  }
}

/** An alias can't be given by its key. */
const textOf = (argument: Argument | undefined) => (typeof argument === 'string' ? argument : '');

function countOr(argument: Argument | undefined, fallback: number): number {
  const text = typeof argument === 'object' ? argument.value : argument;
  const count = Number.parseInt(text ?? '', 10);
  return count >= 1 ? count : fallback;
}

/** Plain arguments fill the fields in `order`; those with a key fill what it names, if there is such a field. */
function fillFields<Field extends string>(
  target: Texts<Field>,
  fields: readonly Field[],
  order: readonly Field[],
  args: readonly Argument[],
): void {
  for (const [index, argument] of args.entries()) {
    const isPlain = typeof argument === 'string';
    const field = isPlain ? order[index] : fields.find((name) => name === argument.key);
    if (field) target[field] = isPlain ? argument : argument.value;
  }
}
