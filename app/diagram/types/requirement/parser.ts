import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader } from '../../kit/reading/token-reader';
import { lexRequirementDiagram } from './lexer';
import type { RequirementModel } from './model';
import { token, tokenNames } from './tokens';

type Words = ReadonlyMap<number, string>;

const directions: Words = new Map([
  [token.direction_tb, 'TB'],
  [token.direction_bt, 'BT'],
  [token.direction_rl, 'RL'],
  [token.direction_lr, 'LR'],
]);

const requirementKinds: Words = new Map([
  [token.REQUIREMENT, 'Requirement'],
  [token.FUNCTIONAL_REQUIREMENT, 'Functional Requirement'],
  [token.INTERFACE_REQUIREMENT, 'Interface Requirement'],
  [token.PERFORMANCE_REQUIREMENT, 'Performance Requirement'],
  [token.PHYSICAL_REQUIREMENT, 'Physical Requirement'],
  [token.DESIGN_CONSTRAINT, 'Design Constraint'],
]);

const risks: Words = new Map([
  [token.LOW_RISK, 'Low'],
  [token.MED_RISK, 'Medium'],
  [token.HIGH_RISK, 'High'],
]);

const verificationMethods: Words = new Map([
  [token.VERIFY_ANALYSIS, 'Analysis'],
  [token.VERIFY_DEMONSTRATION, 'Demonstration'],
  [token.VERIFY_INSPECTION, 'Inspection'],
  [token.VERIFY_TEST, 'Test'],
]);

const relationKinds: Words = new Map(
  (['CONTAINS', 'COPIES', 'DERIVES', 'SATISFIES', 'VERIFIES', 'REFINES', 'TRACES'] as const).map(
    (name) => [token[name], name.toLowerCase()],
  ),
);

/** A line in a body: what it begins with, what the drawing calls it, and the words that it may hold. */
interface Field {
  readonly kind: number;
  readonly key: string;
  readonly words?: Words;
}

/** In the order in which they are drawn. */
const requirementFields: readonly Field[] = [
  { kind: token.ID, key: 'ID' },
  { kind: token.TEXT, key: 'Text' },
  { kind: token.RISK, key: 'Risk', words: risks },
  { kind: token.VERIFYMTHD, key: 'Verification', words: verificationMethods },
];
const elementFields: readonly Field[] = [
  { kind: token.TYPE, key: 'Type' },
  { kind: token.DOCREF, key: 'Doc Ref' },
];

const names = new Set<number>([token.qString, token.unqString]);
const listedNames = new Set<number>([...names, token.ALPHA]);
const stylePieces = new Set<number>([
  token.ALPHA,
  token.COLON,
  token.SEMICOLON,
  token.MINUS,
  token.BRKT,
]);

const namesOf = (kinds: Iterable<number>) => Array.from(kinds, (kind) => tokenNames[kind] ?? '');

const accNames = ['acc_title', 'acc_descr', 'acc_descr_multiline_value'];
const expected = {
  header: ['RD', ...accNames],
  statement: [
    'NEWLINE',
    'EOF',
    ...accNames,
    ...namesOf(directions.keys()),
    ...namesOf(requirementKinds.keys()),
    'ELEMENT',
    'CLASSDEF',
    'CLASS',
    'STYLE',
    'unqString',
    'qString',
  ],
  afterName: ['STYLE_SEPARATOR', 'END_ARROW_L', 'LINE'],
  name: ['qString', 'unqString'],
  listedName: ['qString', 'unqString', 'ALPHA'],
  declaration: ['ALPHA', 'COLON', 'SEMICOLON', 'MINUS', 'BRKT'],
  afterBoxName: ['STRUCT_START', 'STYLE_SEPARATOR'],
};

/** Reads a requirement diagram's text into the model. */
export function parseRequirementDiagram(text: string, model: RequirementModel): void {
  const language = { type: 'requirement', names: tokenNames, invalid: token.INVALID };
  const tokens = new TokenReader(lexRequirementDiagram(text), language, text);
  new RequirementReader(tokens, model).readDocument();
}

class RequirementReader {
  constructor(
    private readonly tokens: TokenReader,
    private readonly model: RequirementModel,
  ) {}

  readDocument(): void {
    const { tokens, model } = this;
    while (readAccStatement(tokens, model, token.acc_title)) tokens.accept(token.NEWLINE);
    if (!tokens.accept(token.RD)) tokens.fail(expected.header);
    tokens.expect(token.NEWLINE);
    while (!tokens.accept(token.EOF)) this.readStatement();
  }

  /** Statements follow each other without a sign between them; line breaks are passed. */
  private readStatement(): void {
    const { tokens, model } = this;
    if (tokens.accept(token.NEWLINE) || readAccStatement(tokens, model, token.acc_title)) return;
    const direction = directions.get(tokens.kind);
    const requirementKind = requirementKinds.get(tokens.kind);
    if (direction !== undefined) {
      tokens.take();
      model.direction = direction;
    } else if (requirementKind !== undefined) {
      tokens.take();
      this.readBox(requirementKind, requirementFields, false);
    } else if (tokens.accept(token.ELEMENT)) {
      this.readBox('Element', elementFields, true);
    } else if (tokens.accept(token.STYLE)) {
      model.setStyle(this.readNames(), this.readDeclarations());
    } else if (tokens.accept(token.CLASSDEF)) {
      model.defineStyle(this.readNames(), this.readDeclarations());
    } else if (tokens.accept(token.CLASS)) {
      model.setCssClasses(this.readNames(), this.readNames());
    } else if (names.has(tokens.kind)) {
      this.readRelation();
    } else {
      tokens.fail(expected.statement);
    }
  }

  private readBox(kind: string, fields: readonly Field[], isElement: boolean): void {
    const { tokens, model } = this;
    const name = this.readName();
    const cssClasses = tokens.accept(token.STYLE_SEPARATOR) ? this.readNames() : undefined;
    if (!tokens.accept(token.STRUCT_START)) {
      tokens.fail(cssClasses ? ['STRUCT_START'] : expected.afterBoxName);
    }
    tokens.expect(token.NEWLINE);
    model.addBox(name, kind, this.readFields(fields), isElement);
    model.setCssClasses([name], cssClasses ?? []);
  }

  /** A field that is written twice keeps its first value. */
  private readFields(fields: readonly Field[]) {
    const { tokens } = this;
    const values = new Map<Field, string>();
    while (!tokens.accept(token.STRUCT_STOP)) {
      if (tokens.accept(token.NEWLINE)) continue;
      const field = fields.find(({ kind }) => kind === tokens.kind);
      if (!field) {
        return tokens.fail([...namesOf(fields.map(({ kind }) => kind)), 'NEWLINE', 'STRUCT_STOP']);
      }
      tokens.take();
      tokens.expect(token.COLONSEP);
      const value = field.words ? this.readWord(field.words) : this.readName();
      if (!values.has(field)) values.set(field, value);
      tokens.expect(token.NEWLINE);
    }
    return fields.map((field) => [field.key, values.get(field) ?? ''] as const);
  }

  private readWord(words: Words): string {
    const word = words.get(this.tokens.kind) ?? this.tokens.fail(namesOf(words.keys()));
    this.tokens.take();
    return word;
  }

  private readName(): string {
    return this.tokens.expectAny(names, expected.name);
  }

  /** Names of classes, or of what gets them. */
  private readNames(): readonly string[] {
    const { tokens } = this;
    return tokens.readList(token.COMMA, () => tokens.expectAny(listedNames, expected.listedName));
  }

  private readDeclarations(): readonly string[] {
    const { tokens } = this;
    return tokens.readList(token.COMMA, () => tokens.expectRun(stylePieces, expected.declaration));
  }

  /** "A - satisfies -> B", "B <- satisfies - A", or "A:::important". */
  private readRelation(): void {
    const { tokens, model } = this;
    const first = tokens.take();
    if (tokens.accept(token.STYLE_SEPARATOR)) {
      model.setCssClasses([first], this.readNames());
      return;
    }
    const isBackward = tokens.accept(token.END_ARROW_L);
    if (!isBackward && !tokens.accept(token.LINE)) tokens.fail(expected.afterName);
    const kind = this.readWord(relationKinds);
    tokens.expect(isBackward ? token.LINE : token.END_ARROW_R);
    const second = this.readName();
    const [start, end] = isBackward ? [second, first] : [first, second];
    model.relations.push({ kind, start, end });
  }
}
