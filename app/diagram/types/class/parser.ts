import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader } from '../../kit/reading/token-reader';
import { lexClassDiagram } from './lexer';
import type { ClassModel, ClassNote, RelationEnd, RelationSide } from './model';
import { token, tokenNames } from './tokens';

const directions: ReadonlyMap<number, string> = new Map([
  [token.direction_tb, 'TB'],
  [token.direction_bt, 'BT'],
  [token.direction_rl, 'RL'],
  [token.direction_lr, 'LR'],
]);

const relationEnds: ReadonlyMap<number, RelationEnd> = new Map([
  [token.AGGREGATION, 'aggregation'],
  [token.EXTENSION, 'extension'],
  [token.COMPOSITION, 'composition'],
  [token.DEPENDENCY, 'dependency'],
  [token.LOLLIPOP, 'lollipop'],
]);

const namePieces = new Set<number>([token.UNICODE_TEXT, token.ALPHA, token.MINUS]);
const stylePieces = new Set<number>([
  token.ALPHA,
  token.UNICODE_TEXT,
  token.MINUS,
  token.COLON,
  token.BRKT,
  token.STYLE,
  token.PCT,
  token.LABEL,
]);
const namespaceEntries = new Set<number>([
  token.NAMESPACE,
  token.CLASS,
  token.NOTE_FOR,
  token.NOTE,
]);
/** None of these is part of a word, whatever stands before and behind it. */
const wordEnds = new Set<number>([token.COMMA, token.NEWLINE, token.EOF, token.$end]);

const expected = {
  statement: [
    'acc_title',
    'acc_descr',
    'acc_descr_multiline_value',
    'NAMESPACE',
    'ANNOTATION_START',
    'CLASS',
    'MEMBER',
    'NOTE_FOR',
    'NOTE',
    'CLASSDEF',
    'direction_tb',
    'CALLBACK',
    'LINK',
    'CLICK',
    'STYLE',
    'CSSCLASS',
    'ALPHA',
    'MINUS',
    'BQUOTE_STR',
  ],
  name: ['UNICODE_TEXT', 'NUM', 'ALPHA', 'MINUS', 'BQUOTE_STR'],
  word: ['UNICODE_TEXT', 'NUM', 'ALPHA', 'MINUS'],
  line: [
    'AGGREGATION',
    'EXTENSION',
    'COMPOSITION',
    'DEPENDENCY',
    'LOLLIPOP',
    'LINE',
    'DOTTED_LINE',
  ],
  declaration: ['ALPHA', 'NUM', 'COLON', 'UNIT', 'SPACE', 'BRKT', 'STYLE', 'PCT', 'LABEL'],
  namespaceEntry: ['NAMESPACE', 'CLASS', 'NOTE_FOR', 'NOTE'],
};

/** Reads a class diagram's text into the model. */
export function parseClassDiagram(text: string, model: ClassModel): void {
  const language = { type: 'class', names: tokenNames, invalid: token.INVALID };
  new ClassReader(new TokenReader(lexClassDiagram(text), language, text), model).readDocument();
}

class ClassReader {
  constructor(
    private readonly tokens: TokenReader,
    private readonly model: ClassModel,
  ) {}

  readDocument(): void {
    const { tokens } = this;
    tokens.expect(token.CLASS_DIAGRAM);
    tokens.expect(token.NEWLINE);
    do {
      tokens.skip(token.NEWLINE);
      this.readStatement();
    } while (tokens.accept(token.NEWLINE) && !this.atEnd);
    tokens.expect(token.EOF);
    tokens.expect(token.$end);
  }

  private get atEnd(): boolean {
    return this.tokens.kind === token.EOF || this.tokens.kind === token.$end;
  }

  private readStatement(): void {
    const { tokens, model } = this;
    if (readAccStatement(tokens, model, token.acc_title)) return;
    const direction = directions.get(tokens.kind);
    if (direction !== undefined) {
      tokens.take();
      model.direction = direction;
      return;
    }
    switch (tokens.kind) {
      case token.CLASS:
        this.readClass();
        break;
      case token.NAMESPACE:
        this.readNamespaces();
        break;
      case token.ANNOTATION_START: {
        const annotation = this.readAnnotation();
        model.addClass(this.readName()).annotations.push(annotation);
        break;
      }
      case token.NOTE:
      case token.NOTE_FOR:
        this.readNote();
        break;
      case token.CALLBACK: {
        tokens.take();
        const name = this.readName();
        tokens.expect(token.STR);
        this.endCallback(name);
        break;
      }
      case token.LINK:
        tokens.take();
        this.readLinkTarget(this.readName());
        break;
      case token.CLICK:
        this.readClick();
        break;
      case token.STYLE:
        tokens.take();
        model.setStyle(this.readTarget(), this.readDeclarations());
        break;
      case token.CSSCLASS: {
        tokens.take();
        const names = tokens.expect(token.STR);
        model.setCssClass(names, this.readTarget());
        break;
      }
      case token.CLASSDEF: {
        tokens.take();
        const names = tokens.readList(token.COMMA, () => this.readTarget());
        model.defineStyle(names, this.readDeclarations());
        break;
      }
      default:
        if (!this.atName) tokens.fail(expected.statement);
        this.readMemberOrRelation();
    }
  }

  private get atName(): boolean {
    return namePieces.has(this.tokens.kind) || this.tokens.kind === token.BQUOTE_STR;
  }

  /** The name of a class or namespace: words and backquoted texts, with dots between them. */
  private readName(): string {
    const { tokens } = this;
    let name = '';
    do {
      if (!this.atName) tokens.fail(expected.name);
      while (this.atName) name += tokens.take();
      if (tokens.kind === token.DOT) name += '.';
    } while (tokens.accept(token.DOT));
    return name;
  }

  private readGenericName(): string {
    const name = this.readName();
    return this.tokens.kind === token.GENERICTYPE ? `${name}~${this.tokens.take()}~` : name;
  }

  /** One word of any letters. */
  private readWord(): string {
    if (!namePieces.has(this.tokens.kind)) this.tokens.fail(expected.word);
    return this.takeAdjacent((kind) => namePieces.has(kind));
  }

  /** What gets or makes a style: any name, up to the next blank or comma. */
  private readTarget(): string {
    if (!this.atName) this.tokens.fail(['ALPHA']);
    return this.takeAdjacent((kind) => !wordEnds.has(kind));
  }

  /** Joins tokens from here on, as long as no blank stands between them. */
  private takeAdjacent(fits: (kind: number) => boolean): string {
    const { tokens } = this;
    const start = tokens.place;
    let text = '';
    while (fits(tokens.kind) && tokens.place === start + text.length) text += tokens.take();
    return text;
  }

  private readDeclarations(): readonly string[] {
    const { tokens } = this;
    const readOne = () => tokens.expectRun(stylePieces, expected.declaration).split(',');
    return tokens.readList(token.COMMA, readOne).flat();
  }

  /** "A : size" is a member, "A --> B" a relation; a name alone declares its class. */
  private readMemberOrRelation(): void {
    const { tokens, model } = this;
    const first = this.readGenericName();
    if (tokens.kind === token.LABEL) {
      model.addMember(first, labelText(tokens.take()));
      return;
    }
    const hasCardinality = tokens.kind === token.STR;
    const startCardinality = this.readCardinality();
    const isLine = tokens.kind === token.LINE || tokens.kind === token.DOTTED_LINE;
    if (!hasCardinality && !isLine && !relationEnds.has(tokens.kind)) {
      model.addClass(first);
      return;
    }
    const startKind = this.readRelationEnd();
    const isDashed = tokens.kind === token.DOTTED_LINE;
    if (!isDashed && tokens.kind !== token.LINE) tokens.fail(expected.line);
    tokens.take();
    const endKind = this.readRelationEnd();
    const endCardinality = this.readCardinality();
    const second = this.readGenericName();
    const label = tokens.kind === token.LABEL ? labelText(tokens.take()) : '';
    model.addRelation(
      relationSide(first, startKind, startCardinality),
      relationSide(second, endKind, endCardinality),
      isDashed,
      label,
    );
  }

  private readCardinality(): string {
    return this.tokens.kind === token.STR ? this.tokens.take().trim() : '';
  }

  private readRelationEnd(): RelationEnd {
    const kind = relationEnds.get(this.tokens.kind);
    if (kind) this.tokens.take();
    return kind ?? 'none';
  }

  /** Returns the name as it is written. */
  private readClass(): string {
    const { tokens, model } = this;
    tokens.take();
    const name = this.readGenericName();
    const node = model.addClass(name);
    node.label = this.readBracketLabel() ?? node.label;
    if (tokens.accept(token.STYLE_SEPARATOR)) model.setCssClass(name, this.readWord());
    else if (tokens.kind === token.ANNOTATION_START) node.annotations.push(this.readAnnotation());
    if (tokens.accept(token.STRUCT_START)) this.readMembers(name);
    return name;
  }

  private readBracketLabel(): string | undefined {
    if (!this.tokens.accept(token.SQS)) return undefined;
    const label = this.tokens.expect(token.STR);
    this.tokens.expect(token.SQE);
    return label;
  }

  private readAnnotation(): string {
    this.tokens.take();
    const annotation = this.readWord();
    this.tokens.expect(token.ANNOTATION_END);
    return annotation;
  }

  private readMembers(name: string): void {
    const { tokens, model } = this;
    if (tokens.accept(token.STRUCT_STOP)) return;
    if (tokens.kind !== token.MEMBER) tokens.fail(['STRUCT_STOP', 'MEMBER']);
    while (tokens.kind === token.MEMBER) model.addMember(name, tokens.take());
    tokens.expect(token.STRUCT_STOP);
  }

  private readNote(): ClassNote {
    const isBound = this.tokens.kind === token.NOTE_FOR;
    this.tokens.take();
    const about = isBound ? this.readName() : undefined;
    return this.model.addNote(this.tokens.expect(token.STR), about);
  }

  /** A namespace with all that lie in it. */
  private readNamespaces(): void {
    const { tokens, model } = this;
    const open: { readonly classes: string[]; readonly notes: ClassNote[] }[] = [];
    do {
      const members = open.at(-1);
      if (tokens.kind === token.NAMESPACE) {
        this.openNamespace();
        open.push({ classes: [], notes: [] });
        continue;
      }
      if (tokens.kind === token.CLASS) members?.classes.push(this.readClass());
      else if (namespaceEntries.has(tokens.kind)) members?.notes.push(this.readNote());
      else tokens.fail(expected.namespaceEntry);
      while (open.length > 0 && !this.atNextEntry) {
        tokens.accept(token.NEWLINE);
        tokens.expect(token.STRUCT_STOP);
        const { classes = [], notes = [] } = open.pop() ?? {};
        model.closeNamespace(classes, notes);
      }
      if (open.length > 0) tokens.take();
    } while (open.length > 0);
  }

  /** Whether another entry of the same namespace follows on the next line. */
  private get atNextEntry(): boolean {
    return this.tokens.kind === token.NEWLINE && namespaceEntries.has(this.tokens.kindAfter(1));
  }

  private openNamespace(): void {
    const { tokens, model } = this;
    tokens.take();
    const name = this.readName();
    model.openNamespace(name, this.readBracketLabel());
    tokens.expect(token.STRUCT_START);
    tokens.accept(token.NEWLINE);
  }

  /** Callbacks are read and forgotten: a drawing runs nothing. */
  private readClick(): void {
    const { tokens } = this;
    tokens.take();
    const name = this.readName();
    if (tokens.accept(token.HREF)) {
      this.readLinkTarget(name);
      return;
    }
    tokens.expect(token.CALLBACK_NAME);
    tokens.accept(token.CALLBACK_ARGS);
    this.endCallback(name);
  }

  private endCallback(name: string): void {
    this.model.setCssClass(name, 'clickable');
    if (this.tokens.kind === token.STR) this.model.setTooltip(name, this.tokens.take());
  }

  private readLinkTarget(name: string): void {
    const { tokens, model } = this;
    const url = tokens.expect(token.STR);
    const tooltip = tokens.kind === token.STR ? tokens.take() : undefined;
    model.setLink(name, url, tokens.kind === token.LINK_TARGET ? tokens.take() : undefined);
    if (tooltip !== undefined) model.setTooltip(name, tooltip);
  }
}

const labelText = (token: string) => token.replace(/^:/, '').trim();

const relationSide = (id: string, kind: RelationEnd, cardinality: string): RelationSide => ({
  id,
  isInterface: false,
  kind,
  cardinality,
});
