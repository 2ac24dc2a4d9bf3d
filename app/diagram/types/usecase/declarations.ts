import type { StyleCopies } from '../../kit/keeping/style-classes';
import { semanticFailure, type Place } from './messages';
import { inferMetadataKind, isAllowed, type NamedKind } from './metadata';
import type {
  BoundaryStatement,
  ElementStatement,
  MetadataPair,
  NamedPlace,
  NodeHead,
  RelationshipEnd,
  SourceLabel,
  UseCaseSyntax,
} from './syntax';
import type { Span } from './tokens';

interface Declaration extends Place {
  readonly kind: NamedKind;
  readonly id: string;
}

/** What the statements about one id have said so far. */
export interface Draft extends Declaration {
  readonly label: SourceLabel;
  readonly classes: string[];
  readonly metadata: Map<string, string | boolean>;
  shape?: ElementStatement['shape'];
  parent?: BoundaryStatement | undefined;
  stereotype?: { readonly text: string; readonly span: Span } | undefined;
}

/** An id that was made from a label means little to its author without it. */
const placeWithLabel = ({ span, generated, label }: NodeHead): Place => ({
  span,
  madeFrom: generated ? label.text : undefined,
});

/** All that has an id, and whether its statements agree. */
export class Declarations {
  private readonly declarations = new Map<string, Declaration>();
  readonly drafts = new Map<string, Draft>();
  private readonly metadata = new Map<string, Map<string, string | boolean>>();

  constructor(
    private readonly body: string,
    private readonly copies: StyleCopies,
  ) {}

  get(id: string): Declaration | undefined {
    return this.declarations.get(id);
  }

  /** Declares all that the statements name, in the order of the source. */
  declareAll({ elements, boundaries, jsons, relationships }: UseCaseSyntax): void {
    const named = [
      ...elements.map((element) => ({ at: element.span, declare: () => this.addElement(element) })),
      ...boundaries.map((boundary) => ({
        at: boundary.span,
        declare: () => this.addBoundary(boundary),
      })),
      ...jsons.map((json) => ({ at: json.span, declare: () => this.addOnce('json', json) })),
      ...relationships.flatMap(({ name }) =>
        name ? [{ at: name.span, declare: () => this.addOnce('edge', name) }] : [],
      ),
    ];
    for (const { declare } of named.sort((one, other) => one.at[0] - other.at[0])) declare();
  }

  /** The earlier draft of the same id and kind, when there is one. */
  private draftOf(kind: NamedKind, head: NodeHead): Draft | undefined {
    const { id } = head;
    const place = placeWithLabel(head);
    const known = this.declarations.get(id);
    if (!known) {
      this.declarations.set(id, { ...place, kind, id });
      return undefined;
    }
    if (known.kind !== kind) {
      this.fail(`ID '${id}' is declared as both ${known.kind} and ${kind}`, place, known);
    }
    if (head.generated || known.madeFrom !== undefined) {
      this.fail(`Generated ID '${id}' collides with another declaration`, place, known);
    }
    return this.drafts.get(id);
  }

  private addOnce(kind: NamedKind, { id, span }: NamedPlace) {
    const known = this.declarations.get(id);
    if (known) {
      this.fail(
        `ID '${id}' is declared more than once (${known.kind} and ${kind})`,
        { span },
        known,
      );
    }
    this.declarations.set(id, { kind, id, span });
  }

  private newDraft(kind: NamedKind, { id, span, label }: NodeHead, classes: readonly string[]) {
    const draft: Draft = {
      kind,
      id,
      span,
      label,
      classes: [...classes],
      metadata: this.valuesOf(id),
    };
    this.drafts.set(id, draft);
    return draft;
  }

  private addElement(statement: ElementStatement) {
    const { kind, id, span, label, shape, parent, stereotype, classes, metadata } = statement;
    const known = this.draftOf(kind, statement);
    const draft = known ?? this.newDraft(kind, statement, classes);
    if (known) {
      if (!isSameLabel(label, known.label)) {
        this.fail(`ID '${id}' has conflicting labels`, { span }, { span: known.span });
      }
      if (shape && known.shape && shape !== known.shape) {
        this.fail(`Use case '${id}' has conflicting shapes`, { span }, { span: known.span });
      }
      if (parent && known.parent && parent.id !== known.parent.id) {
        const message = `Element '${id}' belongs to more than one system boundary`;
        this.fail(message, { span: parent.span }, { span: known.parent.span });
      }
      if (stereotype !== undefined && known.stereotype && stereotype !== known.stereotype.text) {
        const message = `Element '${id}' has conflicting stereotypes`;
        this.fail(message, { span }, { span: known.stereotype.span });
      }
      this.copies.copy(known.classes, classes);
    }
    draft.shape ??= shape;
    draft.parent ??= parent;
    if (stereotype !== undefined) draft.stereotype ??= { text: stereotype, span };
    for (const pair of metadata) {
      this.checkPair(draft, pair);
      const before = draft.metadata.get(pair.key);
      if (before !== undefined && before !== pair.value) {
        const subject = kind === 'actor' ? 'Actor' : 'Use case';
        const message = `${subject} '${id}' has conflicting ${pair.key} metadata`;
        this.fail(message, { span: pair.keySpan }, { span: draft.span });
      }
      draft.metadata.set(pair.key, pair.value);
    }
  }

  private addBoundary(statement: BoundaryStatement) {
    const { id, span, label, classes } = statement;
    const known = this.draftOf('boundary', statement);
    if (!known) {
      this.newDraft('boundary', statement, classes);
      return;
    }
    if (!isSameLabel(label, known.label)) {
      this.fail(`Boundary '${id}' has conflicting titles`, { span }, { span: known.span });
    }
    this.copies.copy(known.classes, classes);
  }

  /** Fails when something was said that doesn't fit together. */
  checkElements(): void {
    for (const draft of this.drafts.values()) this.checkElement(draft);
  }

  private checkPair({ kind, id }: Pick<Declaration, 'kind' | 'id'>, pair: MetadataPair) {
    if (isAllowed(kind, pair)) return;
    const message = `Metadata property '${pair.key}' is invalid for ${kind} '${id}'`;
    this.fail(message, { span: pair.keySpan });
  }

  /** What metadata said of an id. */
  valuesOf(id: string): Map<string, string | boolean> {
    const values = this.metadata.get(id) ?? new Map<string, string | boolean>();
    this.metadata.set(id, values);
    return values;
  }

  /** The kind of what an end names; an unknown name becomes a use case. */
  joinedKind(end: RelationshipEnd, role: string): NamedKind {
    const { id, span } = end;
    if (end.classed && !end.declares) {
      const message = `Relationship endpoint '${id}' uses ::: without declaring the node`;
      this.fail(message, { span });
    }
    const known = this.declarations.get(id);
    if (!known) {
      this.declarations.set(id, { ...placeWithLabel(end), kind: 'usecase', id });
      this.newDraft('usecase', end, []);
      return 'usecase';
    }
    if (known.kind === 'boundary' || known.kind === 'edge') {
      const message = `Relationship ${role} '${id}' cannot be ${known.kind}`;
      this.fail(message, { span }, { span: known.span });
    }
    return known.kind;
  }

  addMetadata({ id, span }: NamedPlace, pairs: readonly MetadataPair[]): void {
    const known = this.declarations.get(id);
    if (!known) {
      const kind = inferMetadataKind(pairs);
      const hint = kind ? ` (metadata implies ${kind})` : '';
      this.fail(`Metadata target '${id}' is unresolved${hint}`, { span });
    }
    const values = this.valuesOf(id);
    for (const pair of pairs) {
      this.checkPair(known, pair);
      values.set(pair.key, pair.value);
    }
  }

  /** What an element may not be at once. */
  private checkElement({ kind, id, span, shape, metadata }: Draft) {
    const hasIcon = metadata.has('icon');
    const type = metadata.get('type') ?? 'normal';
    const isBusiness = metadata.get('business') === true;
    if (kind === 'actor' && hasIcon && type !== 'normal') {
      this.fail(`Actor '${id}' cannot combine icon with type '${type}'`, { span });
    }
    if (kind === 'actor' && isBusiness && (hasIcon || type === 'awesome')) {
      this.fail(`Business actor '${id}' must use normal or hollow geometry`, { span });
    }
    if (kind === 'usecase' && isBusiness && shape === 'rect') {
      this.fail(`Rectangular use case '${id}' cannot be a business use case`, { span });
    }
  }

  private fail(message: string, place: Place, previous?: Place): never {
    throw semanticFailure(this.body, message, place, previous);
  }
}

const isSameLabel = (one: SourceLabel, other: SourceLabel) =>
  one.text === other.text && one.type === other.type;
