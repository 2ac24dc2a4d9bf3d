import { normalizeDirection } from '../../layout/records';
import { readArrow } from './arrows';
import { readJsonTable } from './json-table';
import { lexUseCase } from './lexer';
import type { UseCaseModel } from './model';
import {
  readClasses,
  readHead,
  readLabel,
  readMetadata,
  readNames,
  readReference,
} from './references';
import { buildUseCaseModel } from './semantics';
import { readStyles } from './styles';
import type {
  BoundaryStatement,
  ElementStatement,
  NamedPlace,
  NodeReference,
  RelationshipEnd,
  UseCaseSyntax,
} from './syntax';
import { TokenWalk } from './token-walk';
import { arrowKinds, nameKinds, type TokenKind, type TokenSet } from './tokens';

const keywordStatements = [
  'ACC_TITLE_LINE',
  'ACC_DESCR_LINE',
  'ACC_DESCR_BLOCK',
  'DIRECTION',
  'ACTOR',
  'SYSTEM_BOUNDARY',
  'NOTE',
  'JSON_DECLARATION_START',
  'CLASS_DEF',
  'CLASS',
  'STYLE',
] as const satisfies readonly TokenKind[];

const statementStarts: TokenSet = new Set([
  'NEWLINE',
  'COMMENT',
  ...keywordStatements,
  ...nameKinds,
]);
const memberStarts: TokenSet = new Set(['NEWLINE', 'COMMENT', 'ACTOR', ...nameKinds]);
const relationshipStarts: TokenSet = new Set(['IDENTIFIER', ...arrowKinds]);

/** What may stand behind the name that begins a statement. */
const afterName = [
  'STEREOTYPE_START',
  'CLASS_SEPARATOR',
  'IDENTIFIER',
  ...arrowKinds,
  'NEWLINE',
  'EOF',
] as const satisfies readonly TokenKind[];
const afterAnyName: TokenSet = new Set(afterName);
const afterIdentifier: TokenSet = new Set(['LPAREN', 'LBRACKET', ...afterName]);
const inMetadata = [
  'NEWLINE',
  'IDENTIFIER',
  'PLAIN_STRING',
  'RBRACE',
] as const satisfies readonly TokenKind[];

/** Statements of a similar language, which would else be read as names. */
const foreignWords = new Set(['allowmixing', 'newpage', 'package', 'rectangle', 'skinparam']);

const metadataSequences = nameKinds.flatMap((name) =>
  inMetadata.map((next) => `${name}, METADATA_START, ${next}`),
);
/** All beginnings of a statement, as messages tell them. */
const statementSequences: readonly string[] = [
  ...keywordStatements,
  ...metadataSequences,
  ...nameKinds.flatMap((name) =>
    [...(name === 'IDENTIFIER' ? afterIdentifier : afterAnyName)].map((next) => `${name}, ${next}`),
  ),
  ...metadataSequences,
];

export function parseUseCase(body: string, title: string | undefined): UseCaseModel {
  const syntax = new StatementReader(body).read();
  // Only now: whatever is wrong with a statement is told first.
  const tables = syntax.jsons.map(({ literal }) => readJsonTable(body, literal));
  return buildUseCaseModel(body, syntax, tables, title);
}

class StatementReader {
  private readonly walk: TokenWalk;
  private readonly syntax: UseCaseSyntax = {
    elements: [],
    boundaries: [],
    jsons: [],
    relationships: [],
    notes: [],
    metadata: [],
    classes: [],
    styles: [],
    classDefs: [],
    accTitle: '',
    accDescription: '',
  };

  constructor(body: string) {
    this.walk = new TokenWalk(body, lexUseCase(body));
  }

  read(): UseCaseSyntax {
    const { walk } = this;
    walk.expect('USECASE');
    walk.endStatement();
    while (statementStarts.has(walk.kind)) {
      if (!walk.accept('NEWLINE')) {
        this.readStatement();
        walk.endStatement();
      }
    }
    if (walk.kind !== 'EOF') {
      throw walk.failure(`Redundant input, expecting EOF but found: ${walk.text}`);
    }
    return this.syntax;
  }

  private readStatement() {
    const { walk, syntax } = this;
    const { kind } = walk;
    if (isName(kind)) this.readNamed();
    else if (kind === 'ACTOR') this.readActors();
    else if (kind === 'SYSTEM_BOUNDARY') this.readBoundary();
    else if (kind === 'JSON_DECLARATION_START') this.readJson();
    else {
      const text = walk.take();
      if (kind === 'ACC_TITLE_LINE') syntax.accTitle = afterColon(text);
      else if (kind === 'ACC_DESCR_LINE') syntax.accDescription = afterColon(text);
      else if (kind === 'ACC_DESCR_BLOCK') {
        syntax.accDescription = text.slice(text.indexOf('{') + 1, -1).trim();
      } else if (kind === 'DIRECTION') {
        syntax.direction = normalizeDirection(walk.expectOneOf(['TD', 'TB', 'BT', 'LR', 'RL']));
        walk.take();
      } else if (kind === 'NOTE') {
        walk.expect('FOR');
        syntax.notes.push({ target: this.readTarget(), label: readLabel(walk) });
      } else this.readPaint(kind);
    }
  }

  /** What statements say of classes and styles; their keyword is passed. */
  private readPaint(keyword: TokenKind) {
    const { walk, syntax } = this;
    if (keyword === 'CLASS_DEF') {
      syntax.classDefs.push({ names: readNames(walk), styles: readStyles(walk) });
    } else if (keyword === 'STYLE') {
      syntax.styles.push({ target: this.readTarget(), styles: readStyles(walk) });
    } else if (keyword === 'CLASS') {
      const targets = [this.readTarget()];
      while (walk.accept('COMMA')) targets.push(this.readTarget());
      syntax.classes.push({ targets, names: readNames(walk) });
    }
  }

  private readTarget(): NamedPlace {
    const { span } = this.walk;
    return { id: this.walk.expect('IDENTIFIER'), span };
  }

  /** One actor with an arrow, or a list of them. */
  private readActors(parent?: BoundaryStatement) {
    const { walk } = this;
    walk.take();
    const actor = readReference(walk, true);
    this.declare('actor', actor, parent);
    if (!parent && relationshipStarts.has(walk.kind)) {
      this.readRelationship({ ...actor, declares: true, classed: actor.classes.length > 0 });
      return;
    }
    while (walk.accept('COMMA')) this.declare('actor', readReference(walk, true), parent);
  }

  private declare(
    kind: ElementStatement['kind'],
    reference: NodeReference,
    parent?: BoundaryStatement,
  ) {
    this.syntax.elements.push({ ...reference, kind, parent });
  }

  private readBoundary() {
    const { walk, syntax } = this;
    walk.take();
    const { shape: _, ...head } = readHead(walk);
    if (walk.kind === 'METADATA_START') {
      syntax.metadata.push({ target: head, pairs: readMetadata(walk) });
    }
    const boundary = { ...head, classes: readClasses(walk) };
    syntax.boundaries.push(boundary);
    walk.endStatement();
    while (memberStarts.has(walk.kind)) {
      if (walk.accept('NEWLINE')) continue;
      if (walk.kind === 'ACTOR') this.readActors(boundary);
      else if (!walk.accept('COMMENT')) this.declare('usecase', readReference(walk), boundary);
      walk.endStatement();
    }
    walk.expect('END');
  }

  private readJson() {
    const { walk, syntax } = this;
    const [start] = walk.span;
    const [begin = '', id = ''] = /^json[ \t]+(\w+)/.exec(walk.take()) ?? [];
    const end = start + begin.length;
    const literal = walk.span;
    walk.expect('JSON_OBJECT_LITERAL');
    syntax.jsons.push({ id, span: [end - id.length, end], literal, classes: readClasses(walk) });
  }

  /** A statement that begins with a name: what is known of something, a use case or a relationship. */
  private readNamed() {
    const { walk, syntax } = this;
    const isIdentifier = walk.kind === 'IDENTIFIER';
    if (walk.peek(1) === 'METADATA_START') {
      if (!inMetadata.some((kind) => kind === walk.peek(2))) throw walk.noneOf(statementSequences);
      const { shape: _, ...target } = readHead(walk);
      syntax.metadata.push({ target, pairs: readMetadata(walk) });
      return;
    }
    const mayFollow = isIdentifier ? afterIdentifier : afterAnyName;
    const isForeign = isIdentifier && foreignWords.has(walk.text.toLowerCase());
    if (!mayFollow.has(walk.peek(1)) || isForeign) throw walk.noneOf(statementSequences);
    const reference = readReference(walk);
    if (!relationshipStarts.has(walk.kind)) {
      this.declare('usecase', reference);
      return;
    }
    this.readRelationship(this.readEnd(reference));
  }

  /** An end of a relationship declares its use case only when it says more than a name. */
  private readEnd(reference: NodeReference): RelationshipEnd {
    const declares = reference.isExplicit;
    if (declares) this.declare('usecase', reference);
    return { ...reference, declares, classed: reference.classes.length > 0 };
  }

  private readRelationship(source: RelationshipEnd) {
    const { walk, syntax } = this;
    const [start] = walk.span;
    let name: NamedPlace | undefined;
    if (walk.kind === 'IDENTIFIER' && walk.peek(1) === 'AT') {
      name = this.readTarget();
      walk.take();
    }
    const arrow = readArrow(walk);
    const target = this.readEnd(readReference(walk));
    syntax.relationships.push({ ...arrow, source, target, name, span: [start, walk.passedEnd] });
  }
}

const isName = (kind: TokenKind) => nameKinds.some((name) => name === kind);

const afterColon = (text: string) => text.slice(text.indexOf(':') + 1).trim();
