import type { GroupEntry } from '../../kit/keeping/group-members';
import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexErDiagram } from './lexer';
import type { Cardinality, ErAttribute, ErModel } from './model';
import { token, tokenNames } from './tokens';

const directions: ReadonlyMap<number, string> = new Map([
  [token.direction_tb, 'TB'],
  [token.direction_bt, 'BT'],
  [token.direction_rl, 'RL'],
  [token.direction_lr, 'LR'],
]);

const cardinalities: ReadonlyMap<number, Cardinality> = new Map([
  [token.ZERO_OR_ONE, 'zero_or_one'],
  [token.ZERO_OR_MORE, 'zero_or_more'],
  [token.ONE_OR_MORE, 'one_or_more'],
  [token.ONLY_ONE, 'only_one'],
  [token.MD_PARENT, 'md_parent'],
]);

const entityNames = new Set<number>([
  token.UNICODE_TEXT,
  token.ENTITY_NAME,
  token.NUM,
  token.DECIMAL_NUM,
  token.ENTITY_ONE,
]);
const listedNames = new Set<number>([token.UNICODE_TEXT, token.STYLE_TEXT]);
const stylePieces = new Set<number>([token.STYLE_TEXT, token.NUM, token.COLON, token.BRKT]);
const statementEnds = [token.NEWLINE, token.SEMI, token.EOF];
const labels = new Set<number>([token.UNICODE_TEXT, token.ENTITY_NAME, token.WORD]);

const expected = {
  statement: [
    'EOF',
    'NEWLINE',
    'title',
    'acc_title',
    'acc_descr',
    'acc_descr_multiline_value',
    'SUBGRAPH',
    'direction_tb',
    'direction_bt',
    'direction_rl',
    'direction_lr',
    'CLASSDEF',
    'CLASS',
    'STYLE',
    'UNICODE_TEXT',
    'NUM',
    'ENTITY_NAME',
    'DECIMAL_NUM',
    'ENTITY_ONE',
  ],
  statementEnd: ['EOF', 'NEWLINE', 'SEMI'],
  entityName: ['UNICODE_TEXT', 'NUM', 'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE'],
  listedName: ['UNICODE_TEXT', 'STYLE_TEXT'],
  declaration: ['STYLE_TEXT', 'COLON', 'NUM', 'BRKT'],
  line: ['NON_IDENTIFYING', 'IDENTIFYING'],
  cardinality: ['ZERO_OR_ONE', 'ZERO_OR_MORE', 'ONE_OR_MORE', 'ONLY_ONE', 'MD_PARENT'],
  label: ['UNICODE_TEXT', 'ENTITY_NAME', 'WORD'],
};

const language: TokenLanguage = {
  type: 'er',
  names: tokenNames,
  invalid: token.INVALID,
  foundName: ({ types, texts }, index) => {
    const kind = types[index] ?? -1;
    return (kind === token.CHAR ? texts[index] : tokenNames[kind]) ?? '';
  },
};

interface OpenSubgraph {
  readonly id: string;
  readonly title: string;
  readonly entries: GroupEntry[];
}

/** Reads an entity-relationship diagram's text into the model. */
export function parseErDiagram(text: string, model: ErModel): void {
  new ErReader(new TokenReader(lexErDiagram(text), language, text), model).readDocument();
}

class ErReader {
  private readonly open: OpenSubgraph[] = [];

  constructor(
    private readonly tokens: TokenReader,
    private readonly model: ErModel,
  ) {}

  readDocument(): void {
    this.tokens.expect(token.ER_DIAGRAM);
    while (!this.atDocumentEnd) this.readStatement();
  }

  private get atDocumentEnd(): boolean {
    return this.tokens.kind === token.EOF && this.open.length === 0;
  }

  /** Statements follow each other without a sign between them; line breaks are passed. */
  private readStatement(): void {
    const { tokens, model } = this;
    if (tokens.accept(token.NEWLINE) || readAccStatement(tokens, model, token.acc_title)) return;
    const group = this.open.at(-1);
    const direction = directions.get(tokens.kind);
    if (direction !== undefined) {
      tokens.take();
      if (group) group.entries.push({ direction });
      else model.direction = direction;
    } else if (entityNames.has(tokens.kind)) {
      const names = this.readEntity();
      group?.entries.push(names);
    } else if (tokens.accept(token.SUBGRAPH)) {
      this.openSubgraph();
    } else if (group && tokens.accept(token.END)) {
      this.open.pop();
      model.addSubgraph(group.id, group.entries, group.title);
      this.open.at(-1)?.entries.push(group.id);
    } else if (tokens.accept(token.CLASS)) {
      model.setCssClasses(this.readNames(), this.readNames());
    } else if (tokens.accept(token.CLASSDEF)) {
      model.defineStyle(this.readNames(), this.readDeclarations());
    } else if (tokens.accept(token.STYLE)) {
      model.setStyle(this.readNames(), this.readDeclarations());
    } else {
      tokens.fail(group ? ['END', ...expected.statement] : expected.statement);
    }
  }

  private openSubgraph(): void {
    const { tokens } = this;
    const id = this.readEntityName();
    let title = id;
    if (tokens.accept(token.SQS)) {
      const words = [this.readEntityName()];
      while (entityNames.has(tokens.kind)) words.push(this.readEntityName());
      tokens.expect(token.SQE);
      title = words.join(' ');
    }
    this.endStatement();
    this.open.push({ id: id.trim(), title: title.trim(), entries: [] });
  }

  private endStatement(): void {
    if (!statementEnds.some((kind) => this.tokens.accept(kind))) {
      this.tokens.fail(expected.statementEnd);
    }
  }

  private readEntityName(): string {
    const { tokens } = this;
    if (!entityNames.has(tokens.kind)) tokens.fail(expected.entityName);
    return this.takeUnquoted();
  }

  private takeUnquoted(): string {
    const { tokens } = this;
    const isQuoted = tokens.kind === token.ENTITY_NAME || tokens.kind === token.WORD;
    return isQuoted ? tokens.take().slice(1, -1) : tokens.take();
  }

  /** Names of classes, or of what gets them. */
  private readNames(): readonly string[] {
    const { tokens } = this;
    return tokens.readList(token.COMMA, () => tokens.expectAny(listedNames, expected.listedName));
  }

  private readDeclarations(): readonly string[] {
    const { tokens } = this;
    const readOne = () => tokens.expectRun(stylePieces, expected.declaration);
    const declarations = tokens.readList(token.COMMA, readOne);
    this.endStatement();
    return declarations;
  }

  /** An entity with its attributes, or a relationship; returns the names of all entities in it. */
  private readEntity(): readonly string[] {
    const { tokens, model } = this;
    const name = this.readEntityName();
    let alias = '';
    if (tokens.accept(token.SQS)) {
      alias = this.readEntityName();
      tokens.expect(token.SQE);
    }
    const cssClasses = this.readOwnClasses();
    const startCardinality = alias ? undefined : cardinalities.get(tokens.kind);
    if (startCardinality !== undefined) {
      tokens.take();
      return this.readRelationship(name, startCardinality, cssClasses);
    }
    const { attributes } = model.addEntity(name, alias);
    if (tokens.accept(token.BLOCK_START)) {
      while (!tokens.accept(token.BLOCK_STOP)) attributes.push(this.readAttribute());
    }
    model.setCssClasses([name], cssClasses);
    return [name];
  }

  private readOwnClasses(): readonly string[] {
    return this.tokens.accept(token.STYLE_SEPARATOR) ? this.readNames() : [];
  }

  private readRelationship(
    start: string,
    startCardinality: Cardinality,
    startClasses: readonly string[],
  ): readonly string[] {
    const { tokens, model } = this;
    const isIdentifying = tokens.kind === token.IDENTIFYING;
    if (!isIdentifying && tokens.kind !== token.NON_IDENTIFYING) tokens.fail(expected.line);
    tokens.take();
    const endCardinality = cardinalities.get(tokens.kind) ?? tokens.fail(expected.cardinality);
    tokens.take();
    const end = this.readEntityName();
    const endClasses = this.readOwnClasses();
    tokens.expect(token.COLON);
    if (!labels.has(tokens.kind)) tokens.fail(expected.label);
    const label = this.takeUnquoted();
    model.addRelationship({ start, end, label, startCardinality, endCardinality, isIdentifying });
    model.setCssClasses([start], startClasses);
    model.setCssClasses([end], endClasses);
    return [start, end];
  }

  private readAttribute(): ErAttribute {
    const { tokens } = this;
    let type = tokens.expect(token.ATTRIBUTE_WORD);
    const isOptional = this.acceptSign('?');
    if (isOptional) type += '?';
    const name = tokens.expect(token.ATTRIBUTE_WORD, isOptional ? [] : ['?']);
    const keys: string[] = [];
    if (tokens.kind === token.ATTRIBUTE_KEY) {
      do {
        keys.push(tokens.expect(token.ATTRIBUTE_KEY));
      } while (this.acceptSign(','));
    }
    const comment = tokens.kind === token.COMMENT ? tokens.take().slice(1, -1) : '';
    return { type, name, keys, comment };
  }

  private acceptSign(sign: string): boolean {
    const { tokens } = this;
    const stands = tokens.kind === token.CHAR && tokens.tokens.texts[tokens.index] === sign;
    if (stands) tokens.take();
    return stands;
  }
}
