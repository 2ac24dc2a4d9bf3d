import { DravikError } from '../../engine/dravik-error';
import { restoreEntityEscapes } from '../../engine/entities';
import { defineStyleClasses, StyleCopies, type StyleClass } from '../../kit/keeping/style-classes';
import { readLink, type Link } from './links';

/** A cell of a container's grid, or a container with a grid of its own. */
export interface Block {
  readonly id: string;
  /** The name of its shape, "composite" for a container, "space" for an empty cell; "na" when nobody said it. */
  type: string;
  label: string;
  /** How many columns it takes. */
  readonly widthInColumns?: number | undefined;
  /** Where an arrow points to. */
  readonly directions?: readonly string[] | undefined;
  readonly children: Block[];
  /** Of a container; -1 for a single row. */
  columns: number;
  readonly classes: string[];
  styles: readonly string[];
}

export interface BlockEdge extends Link {
  readonly id: string;
  readonly start: string;
  readonly end: string;
  readonly label: string;
}

/** What a statement says about a block. */
export type BlockMention = Pick<Block, 'id' | 'type' | 'label' | 'widthInColumns' | 'directions'>;

export type BlockStatement =
  | { readonly kind: 'block'; readonly block: BlockMention; readonly body?: BlockStatement[] }
  | { readonly kind: 'spaces'; readonly id: string; readonly width: number }
  | { readonly kind: 'columns'; readonly columns: number }
  | {
      readonly kind: 'edge';
      readonly start: string;
      readonly end: string;
      readonly label: string;
      readonly link: string;
    }
  | { readonly kind: 'classDef'; readonly name: string; readonly css: string }
  | { readonly kind: 'class'; readonly ids: string; readonly name: string }
  | { readonly kind: 'style'; readonly id: string; readonly css: string };

const maxSpaceBlocks = 1000;

const newBlock = (mention: BlockMention): Block => ({
  ...mention,
  children: [],
  columns: -1,
  classes: [],
  styles: [],
});

/** What a block diagram says. Drawing it changes nothing here. */
export class BlockModel {
  title: string | undefined;
  readonly root = newBlock({ id: 'root', type: 'composite', label: '' });
  readonly edges: BlockEdge[] = [];
  readonly classes = new Map<string, StyleClass>();

  private readonly byId = new Map<string, Block>();
  /** Blocks that so far only have a class or a style. */
  private readonly pending = new Map<string, Block>();
  private readonly edgeCount = new Map<string, number>();
  private readonly copies = new StyleCopies('block', 'Block diagram');
  private ids = 0;
  private spaces = 0;

  generateId(): string {
    return `id-${++this.ids}`;
  }

  setHierarchy(statements: readonly BlockStatement[], parent = this.root): void {
    for (const statement of statements) this.apply(statement, parent);
  }

  private apply(statement: BlockStatement, parent: Block): void {
    switch (statement.kind) {
      case 'block':
        this.setHierarchy(statement.body ?? [], this.mention(statement.block, parent));
        break;
      case 'spaces':
        this.addSpaces(statement.id, statement.width, parent);
        break;
      case 'columns':
        parent.columns = statement.columns;
        break;
      case 'edge':
        this.addEdge(statement.start, statement.end, statement.label, statement.link);
        break;
      case 'classDef':
        defineStyleClasses(
          this.classes,
          [statement.name],
          declarationsIn(statement.css),
          this.copies,
        );
        break;
      case 'class':
        for (const id of statement.ids.split(',')) {
          this.named(id.trim()).classes.push(statement.name);
        }
        break;
      case 'style':
        if (statement.css) this.named(statement.id).styles = declarationsIn(statement.css);
    }
  }

  /** Places a block where it is named first; later statements may give it another shape or label. */
  private mention(mention: BlockMention, parent: Block): Block {
    const { id, type, label } = mention;
    const known = this.byId.get(id);
    if (known) {
      // What a container holds would be lost with any other shape.
      if (type !== 'na' && known.type !== 'composite') known.type = type;
      if (label && label !== id) known.label = label;
      return known;
    }
    const { classes, styles } = this.pending.get(id) ?? newBlock(mention);
    this.pending.delete(id);
    const block = { ...newBlock(mention), classes, styles };
    if (type !== 'composite') block.label ||= id;
    this.byId.set(id, block);
    parent.children.push(block);
    return block;
  }

  /** The block of that name, which may be defined later. */
  private named(id: string): Block {
    const known = this.byId.get(id) ?? this.pending.get(id);
    if (known) return known;
    const block = newBlock({ id, type: 'na', label: '' });
    this.pending.set(id, block);
    return block;
  }

  private addSpaces(id: string, width: number, parent: Block): void {
    if (width > maxSpaceBlocks - this.spaces) {
      const message = `A block diagram can hold at most ${maxSpaceBlocks} space blocks.`;
      throw new DravikError(message, 'limit', { type: 'block' });
    }
    this.spaces += width;
    for (let index = 0; index < width; index++) {
      parent.children.push(newBlock({ id: `${id}-${index}`, type: 'space', label: '' }));
    }
  }

  private addEdge(start: string, end: string, label: string, link: string): void {
    const ends = `${start}-${end}`;
    const count = (this.edgeCount.get(ends) ?? 0) + 1;
    this.edgeCount.set(ends, count);
    this.edges.push({ id: `${count}-${ends}`, start, end, label, ...readLink(link) });
  }
}

/** "#f00;" looks like an escape, but ends a declaration. */
const declarationsIn = (css: string) =>
  restoreEntityEscapes(css)
    .split(/[,;]/)
    .map((declaration) => declaration.trim())
    .filter(Boolean);
