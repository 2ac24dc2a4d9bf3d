import type { GroupEntry } from '../../kit/keeping/group-members';
import { readAccStatement } from '../../kit/reading/acc-statements';
import type { TokenReader } from '../../kit/reading/token-reader';
import type { FlowDialect } from './dialect';
import type { FlowchartModel } from './model';
import { nodeBrackets } from './node-brackets';
import type { LabelText, LabelType, LinkSpec, ShapeDataText, VertexPart } from './records';
import {
  idTokens,
  linkStarts,
  linkTextTokens,
  nameTokens,
  nodeTextTokens,
  shapeDataTokens,
  styleTokens,
} from './token-sets';
import { token } from './tokens';

const propertyTokens = [token.NODE_STRING, token.COLON, token.NODE_STRING, token.PIPE];

const directions: ReadonlyMap<number, string> = new Map([
  [token.direction_tb, 'TB'],
  [token.direction_bt, 'BT'],
  [token.direction_rl, 'RL'],
  [token.direction_lr, 'LR'],
  [token.direction_td, 'TD'],
]);

/** Reads the statements that all dialects have, from tokens into a model. */
export class StatementReader {
  constructor(
    readonly tokens: TokenReader,
    private readonly dialect: FlowDialect,
    private readonly model: FlowchartModel,
  ) {}

  /** "graph LR" with the end of its line. */
  readHeader(): void {
    const { tokens, dialect, model } = this;
    const { comment = token.SPACE, expected } = dialect;
    tokens.skip(token.SPACE, token.NEWLINE, comment);
    this.expect(token.GRAPH, expected.header);
    if (tokens.accept(token.NODIR)) {
      model.setDirection('TB');
      return;
    }
    const direction = this.expect(token.DIR, expected.direction);
    if (tokens.accept(token.SPACE)) {
      tokens.skip(token.SPACE);
      this.expect(token.NEWLINE, expected.lineEnd);
    } else if (!dialect.terminators.some((kind) => tokens.accept(kind))) {
      tokens.fail(expected.headerEnd);
    }
    model.setDirection(direction);
  }

  /** Returns what the statement adds to the group around it: the nodes that it names, or a direction. */
  readStatement(): GroupEntry | undefined {
    const { tokens, model } = this;
    if (readAccStatement(tokens, model, token.acc_title)) return undefined;
    const direction = directions.get(tokens.kind);
    if (direction !== undefined) {
      tokens.take();
      return { direction };
    }
    switch (tokens.kind) {
      case token.STYLE:
        this.readStyle();
        break;
      case token.LINKSTYLE:
        this.readLinkStyle();
        break;
      case token.CLASSDEF:
        this.readClassDefinition();
        break;
      case token.CLASS:
        this.readClass();
        break;
      case token.CLICK:
        this.readClick();
        break;
      default: {
        if (!idTokens.has(tokens.kind)) tokens.fail(this.dialect.expected.statement);
        const ids = this.readNodes();
        this.endStatement();
        return ids;
      }
    }
    this.endStatement();
    return undefined;
  }

  /** Takes a token that must be of that kind, where errors list more than its name. */
  expect(kind: number, names: readonly string[]): string {
    if (this.tokens.kind !== kind) this.tokens.fail(names);
    return this.tokens.take();
  }

  endStatement(): void {
    const { terminators, expected } = this.dialect;
    if (!terminators.some((kind) => this.tokens.accept(kind))) {
      this.tokens.fail(expected.statementEnd);
    }
  }

  /** A text in brackets or between bars, or a quoted one there. */
  readNodeText(): LabelText {
    return this.readText(nodeTextTokens, this.dialect.expected.nodeText);
  }

  readText(plain: ReadonlySet<number>, expected: readonly string[]): LabelText {
    const { tokens } = this;
    let type: LabelType = 'text';
    if (tokens.kind === token.STR) type = 'string';
    else if (tokens.kind === token.MD_STR) type = 'markdown';
    else if (!plain.has(tokens.kind)) tokens.fail(expected);
    return { text: tokens.take() + tokens.takeRun(plain), type };
  }

  /** A chain of nodes and links; returns the ids of all nodes. */
  private readNodes(): readonly string[] {
    let group = this.readNodeGroup();
    const ids = [...group];
    while (linkStarts.has(this.tokens.kind)) {
      const link = this.readLink();
      const next = this.readNodeGroup();
      this.model.addLink(group, next, link);
      ids.push(...next);
      group = next;
    }
    return ids;
  }

  /** "A & B & C". */
  private readNodeGroup(): readonly string[] {
    const { tokens } = this;
    let id = this.readNode();
    let shapeData = this.readShapeData();
    const ids = [id];
    while (tokens.accept(token.SPACE)) {
      tokens.skip(token.SPACE);
      if (!tokens.accept(token.AMP)) {
        if (shapeData !== undefined) tokens.fail(['AMP']);
        break;
      }
      tokens.expect(token.SPACE);
      tokens.skip(token.SPACE);
      const next = this.readNode();
      if (shapeData !== undefined) this.model.addVertex(id, { shapeData });
      id = next;
      ids.push(id);
      shapeData = this.readShapeData();
    }
    if (shapeData !== undefined) this.model.addVertex(id, { shapeData });
    return ids;
  }

  /** The data right behind a node or the head of a block. */
  readShapeData(): ShapeDataText | undefined {
    const { tokens } = this;
    if (tokens.kind !== token.SHAPE_DATA) return undefined;
    const { place } = tokens;
    return { text: tokens.takeRun(shapeDataTokens), place };
  }

  private readNode(): string {
    const { tokens, model } = this;
    const { expected } = this.dialect;
    const id = this.readName(idTokens);
    if (tokens.accept(token.VERTEX_WITH_PROPS_START)) {
      // "[|key:value|text]": no drawing reads the property.
      for (const kind of propertyTokens) tokens.expect(kind);
      const text = this.readNodeText();
      tokens.expect(token.SQE, expected.moreText);
      model.addVertex(id, { text, shape: 'rect' });
    } else {
      model.addVertex(id, this.readBrackets());
    }
    if (tokens.accept(token.STYLE_SEPARATOR)) model.setClass(id, this.readName(idTokens));
    return id;
  }

  private readBrackets(): VertexPart {
    const { tokens, dialect } = this;
    const brackets = nodeBrackets.find(({ open }) =>
      open.every((kind, place) => tokens.kindAfter(place) === kind),
    );
    if (!brackets) return {};
    tokens.index += brackets.open.length;
    const text = this.readNodeText();
    const end = brackets.ends.find(({ close }) => close[0] === tokens.kind);
    if (!end) {
      const closers = brackets.ends.map(({ close: [kind = -1] }) => dialect.tokenNames[kind] ?? '');
      return tokens.fail([...closers, ...dialect.expected.moreText]);
    }
    for (const kind of end.close) tokens.expect(kind);
    return { text, shape: end.shape };
  }

  private readLink(): LinkSpec {
    const { tokens, model } = this;
    const { expected } = this.dialect;
    const id = tokens.kind === token.LINK_ID ? tokens.take() : undefined;
    if (tokens.kind === token.START_LINK) {
      const start = tokens.take();
      const text = this.readText(linkTextTokens, expected.linkText);
      const end = this.expect(token.LINK, expected.linkTextEnd);
      return { ...model.destructLink(end, start), text, id };
    }
    const arrow = model.destructLink(this.expect(token.LINK, expected.link));
    if (!tokens.accept(token.PIPE)) return { ...arrow, id };
    const text = this.readNodeText();
    tokens.expect(token.PIPE, expected.moreText);
    tokens.accept(token.SPACE);
    return { ...arrow, text, id };
  }

  private readName(kinds: ReadonlySet<number>): string {
    if (!kinds.has(this.tokens.kind)) this.tokens.fail(this.dialect.expected.name);
    return this.tokens.takeRun(kinds);
  }

  /** The id between a keyword and what the statement says about it. */
  private readSubject(): string {
    this.tokens.take();
    this.tokens.expect(token.SPACE);
    const id = this.readName(idTokens);
    this.tokens.expect(token.SPACE);
    return id;
  }

  private readStyle(): void {
    const id = this.readSubject();
    this.model.addVertex(id, { styles: this.readDeclarations() });
  }

  private readClassDefinition(): void {
    const names = this.readSubject();
    this.model.addClass(names, this.readDeclarations());
  }

  private readClass(): void {
    const ids = this.readSubject();
    this.model.setClass(ids, this.readName(idTokens));
  }

  private readDeclarations(): readonly string[] {
    const { tokens, dialect } = this;
    const readOne = () => tokens.expectRun(styleTokens, dialect.expected.declaration);
    return tokens.readList(token.COMMA, readOne);
  }

  private readLinkStyle(): void {
    const { tokens, model } = this;
    tokens.take();
    tokens.expect(token.SPACE);
    const indices = this.readLinkIndices();
    tokens.expect(token.SPACE);
    if (tokens.accept(token.INTERPOLATE)) {
      tokens.expect(token.SPACE);
      model.updateLinkInterpolate(indices, this.readName(nameTokens));
      if (!tokens.accept(token.SPACE)) return;
    }
    model.updateLink(indices, this.readDeclarations());
  }

  private readLinkIndices(): readonly string[] {
    const { tokens } = this;
    if (tokens.accept(token.DEFAULT)) return ['default'];
    const indices = [this.expect(token.NUM, this.dialect.expected.linkIndex)];
    while (tokens.accept(token.COMMA)) indices.push(tokens.expect(token.NUM));
    return indices;
  }

  /** Callbacks are read and forgotten: a drawing runs nothing. */
  private readClick(): void {
    const { tokens, model } = this;
    const ids = tokens.take();
    if (tokens.accept(token.HREF) || tokens.kind === token.STR) {
      this.readTarget(ids, tokens.expect(token.STR));
      return;
    }
    if (tokens.accept(token.CALLBACKNAME)) tokens.accept(token.CALLBACKARGS);
    else this.readName(nameTokens);
    const tooltip = tokens.accept(token.SPACE) ? tokens.expect(token.STR) : undefined;
    model.setClass(ids, 'clickable');
    if (tooltip !== undefined) model.setTooltip(ids, tooltip);
  }

  private readTarget(ids: string, url: string): void {
    const { tokens, model } = this;
    let tooltip: string | undefined;
    let target: string | undefined;
    if (tokens.accept(token.SPACE)) {
      if (tokens.kind === token.LINK_TARGET) {
        target = tokens.take();
      } else {
        tooltip = this.expect(token.STR, this.dialect.expected.afterUrl);
        if (tokens.accept(token.SPACE)) target = tokens.expect(token.LINK_TARGET);
      }
    }
    model.setLink(ids, url, target);
    if (tooltip !== undefined) model.setTooltip(ids, tooltip);
  }
}
