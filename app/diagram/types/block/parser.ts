import { TokenReader } from '../../kit/reading/token-reader';
import { lexBlockDiagram } from './lexer';
import type { BlockMention, BlockModel, BlockStatement } from './model';
import { token, tokenNames } from './tokens';

const shapes: ReadonlyMap<string, string> = new Map([
  ['[]', 'square'],
  ['()', 'round'],
  ['(())', 'circle'],
  ['>]', 'rect_left_inv_arrow'],
  ['{}', 'diamond'],
  ['{{}}', 'hexagon'],
  ['([])', 'stadium'],
  ['[[]]', 'subroutine'],
  ['[()]', 'cylinder'],
  ['((()))', 'doublecircle'],
  ['[//]', 'lean_right'],
  ['[\\\\]', 'lean_left'],
  ['[/\\]', 'trapezoid'],
  ['[\\/]', 'inv_trapezoid'],
]);

/** The name of the shape that a pair of brackets means. */
const typeStr2Type = (brackets: string): string => shapes.get(brackets) ?? 'na';

const statements = [
  'NODE_ID',
  'COLUMNS',
  'SPACE_BLOCK',
  'BLOCK_DIAGRAM_KEY',
  'id-block',
  'classDef',
  'class',
  'style',
];

/** A container whose end hasn't come yet. */
interface OpenBlock {
  /** Absent when it has no name. */
  readonly header: BlockMention | undefined;
  readonly outer: BlockStatement[];
}

/** Reads a block diagram's text into the model. */
export function parseBlockDiagram(text: string, model: BlockModel): void {
  const language = { type: 'block', names: tokenNames, invalid: token.INVALID };
  const reader = new TokenReader(lexBlockDiagram(text), language, text);
  model.setHierarchy(new BlockReader(reader, model).readDocument());
}

class BlockReader {
  private readonly open: OpenBlock[] = [];
  private list: BlockStatement[] = [];

  constructor(
    private readonly tokens: TokenReader,
    private readonly model: BlockModel,
  ) {}

  readDocument(): readonly BlockStatement[] {
    const { tokens } = this;
    tokens.expect(token.BLOCK_DIAGRAM_KEY);
    while (tokens.kind !== token.EOF || this.open.length > 0 || this.list.length === 0) {
      this.readStatement();
    }
    return this.list;
  }

  private readStatement(): void {
    const { tokens, model } = this;
    switch (tokens.kind) {
      case token.NODE_ID:
        this.readBlocks();
        break;
      case token.COLUMNS:
        this.list.push({ kind: 'columns', columns: Number(tokens.take()) });
        break;
      case token.SPACE_BLOCK:
        this.list.push({ kind: 'spaces', id: model.generateId(), width: Number(tokens.take()) });
        break;
      case token.BLOCK_DIAGRAM_KEY:
        tokens.take();
        this.openBlock(undefined);
        break;
      case token['id-block']:
        tokens.take();
        this.openBlock(this.readSizedBlock());
        break;
      case token.end:
        this.closeBlock();
        break;
      case token.classDef: {
        tokens.take();
        const name = tokens.expect(token.CLASSDEF_ID).trim();
        this.list.push({ kind: 'classDef', name, css: tokens.expect(token.CLASSDEF_STYLEOPTS) });
        break;
      }
      case token.class: {
        tokens.take();
        const ids = tokens.expect(token.CLASSENTITY_IDS);
        this.list.push({ kind: 'class', ids, name: tokens.expect(token.STYLECLASS).trim() });
        break;
      }
      case token.style: {
        tokens.take();
        const id = tokens.expect(token.STYLE_ENTITY_IDS).trim();
        this.list.push({ kind: 'style', id, css: tokens.expect(token.STYLE_DEFINITION_DATA) });
        break;
      }
      default:
        this.failAtStatement();
    }
  }

  private failAtStatement(): never {
    const { tokens, open, list } = this;
    const isOpen = open.length > 0;
    const mayEnd = tokens.kind === token.EOF ? isOpen : list.length > 0;
    return tokens.fail(mayEnd ? [...statements, isOpen ? 'end' : 'EOF'] : statements);
  }

  private openBlock(header: BlockMention | undefined): void {
    this.open.push({ header, outer: this.list });
    this.list = [];
  }

  private closeBlock(): void {
    const { tokens, model } = this;
    const block = this.list.length > 0 ? this.open.pop() : undefined;
    if (!block) return tokens.fail(statements);
    tokens.take();
    const { outer, header } = block;
    const mention = { id: model.generateId(), label: '', ...header, type: 'composite' };
    outer.push({ kind: 'block', block: mention, body: this.list });
    this.list = outer;
  }

  /** A block with its size, or several that edges join; those take one column each. */
  private readBlocks(): void {
    const { tokens } = this;
    const sized = this.readSizedBlock();
    let label = this.readLinkLabel();
    if (label === undefined) {
      this.list.push({ kind: 'block', block: sized });
      return;
    }
    const { widthInColumns: _, ...first } = sized;
    this.list.push({ kind: 'block', block: first });
    for (let start = first.id; label !== undefined; label = this.readLinkLabel()) {
      const link = tokens.expect(token.LINK);
      const block = this.readBlock();
      this.list.push({ kind: 'edge', start, end: block.id, label, link }, { kind: 'block', block });
      start = block.id;
    }
  }

  /** What stands before the closing half of a link; nothing when there is no link. */
  private readLinkLabel(): string | undefined {
    const { tokens } = this;
    if (tokens.kind === token.LINK) return '';
    if (!tokens.accept(token.START_LINK)) return undefined;
    tokens.expect(token.LINK_LABEL);
    return tokens.expect(token.STR);
  }

  private readSizedBlock(): BlockMention {
    const block = this.readBlock();
    const { tokens } = this;
    return { ...block, widthInColumns: tokens.kind === token.SIZE ? Number(tokens.take()) : 1 };
  }

  private readBlock(): BlockMention {
    const { tokens } = this;
    const id = tokens.expect(token.NODE_ID);
    if (tokens.kind === token.NODE_DSTART) {
      const opening = tokens.take();
      const label = tokens.expect(token.STR);
      return { id, label, type: typeStr2Type(opening + tokens.expect(token.NODE_DEND)) };
    }
    if (!tokens.accept(token.BLOCK_ARROW_START)) return { id, label: '', type: 'na' };
    const label = tokens.expect(token.STR);
    const directions = [tokens.expect(token.DIR)];
    while (tokens.kind === token.DIR) directions.push(tokens.take());
    tokens.expect(token.BLOCK_ARROW_END);
    return { id, label, type: 'block_arrow', directions };
  }
}
