import type { DataMap } from '../../engine/config';
import { StyleCopies } from '../../kit/keeping/style-classes';
import { cleanAccDescription } from '../../kit/reading/document-texts';
import { Declarations, type Draft } from './declarations';
import { semanticFailure, type Place } from './messages';
import type { MetadataValues, NamedKind } from './metadata';
import type {
  UseCase,
  UseCaseActor,
  UseCaseBoundary,
  UseCaseJson,
  UseCaseModel,
  UseCaseNote,
  UseCaseRelationship,
} from './model';
import {
  arrowTypes,
  type NamedPlace,
  type RelationshipStatement,
  type UseCaseSyntax,
} from './syntax';

/** Puts together what the statements say; fails at the first that contradicts another. `tables` belong to the JSON statements. */
export const buildUseCaseModel = (
  body: string,
  syntax: UseCaseSyntax,
  tables: readonly DataMap[],
  title: string | undefined,
): UseCaseModel => new ModelBuilder(body, syntax).build(tables, title);

class ModelBuilder {
  private readonly copies = new StyleCopies('usecase', 'Use-case diagram');
  private readonly declarations: Declarations;

  constructor(
    private readonly body: string,
    private readonly syntax: UseCaseSyntax,
  ) {
    this.declarations = new Declarations(body, this.copies);
  }

  build(tables: readonly DataMap[], title: string | undefined): UseCaseModel {
    const { syntax, declarations } = this;
    declarations.declareAll(syntax);
    const relationships = this.joinAll();
    for (const { target, pairs } of syntax.metadata) declarations.addMetadata(target, pairs);
    declarations.checkElements();

    const order = this.firstMentions();
    const inOrder = <Named extends { readonly id: string }>(all: Iterable<Named>) =>
      Array.from(all).sort((one, other) => (order.get(one.id) ?? 0) - (order.get(other.id) ?? 0));
    const actors = new Map<string, UseCaseActor>();
    const useCases = new Map<string, UseCase>();
    const systemBoundaries = new Map<string, UseCaseBoundary>();
    for (const draft of inOrder(declarations.drafts.values())) {
      if (draft.kind === 'actor') actors.set(draft.id, toActor(draft));
      else if (draft.kind === 'usecase') useCases.set(draft.id, toUseCase(draft));
      else systemBoundaries.set(draft.id, toBoundary(draft));
    }
    const jsonNodes = syntax.jsons.map(({ id, classes }, index): UseCaseJson => ({
      id,
      classes: [...classes],
      styles: [],
      value: tables[index] ?? new Map(),
    }));
    const model: UseCaseModel = {
      actors,
      useCases,
      systemBoundaries,
      jsonNodes: new Map(inOrder(jsonNodes).map((node) => [node.id, node])),
      notes: this.notes(),
      relationships: relationships.map((relationship) => this.withAnimation(relationship)),
      classDefs: new Map(
        syntax.classDefs.flatMap(({ names, styles }) => names.map((name) => [name, styles])),
      ),
      direction: syntax.direction ?? 'LR',
      title,
      accTitle: syntax.accTitle,
      accDescr: cleanAccDescription(syntax.accDescription),
    };
    this.applyStyles(model);
    return model;
  }

  private fail(message: string, place: Place, previous?: Place): never {
    throw semanticFailure(this.body, message, place, previous);
  }

  private joinAll(): readonly UseCaseRelationship[] {
    let unnamed = 0;
    return this.syntax.relationships.map((statement): UseCaseRelationship => {
      const { source, target, name, type, arrowType, minlen, label } = statement;
      const kinds = [source, target].map((end, index) =>
        this.declarations.joinedKind(end, index === 0 ? 'source' : 'target'),
      );
      this.checkRelationship(statement, kinds);
      return {
        id: name?.id ?? `edge-${unnamed++}`,
        source: source.id,
        target: target.id,
        type,
        arrowType,
        minlen,
        label,
        classes: [],
        styles: [],
      };
    });
  }

  private checkRelationship(
    { type, arrowType, source, target, span }: RelationshipStatement,
    kinds: readonly NamedKind[],
  ) {
    const [sourceKind, targetKind] = kinds;
    const hasTable = kinds.includes('json');
    if ((type === 'include' || type === 'extend') && kinds.some((kind) => kind !== 'usecase')) {
      this.fail(`${type} relationship requires use-case endpoints`, { span });
    }
    if (type === 'generalization' && (sourceKind !== targetKind || hasTable)) {
      const message = 'Generalization requires actor-to-actor or use-case-to-use-case endpoints';
      this.fail(message, { span });
    }
    if (type === 'association' && hasTable && arrowType > arrowTypes.none) {
      const message =
        `JSON relationship '${source.id}' to '${target.id}' permits only point, reversed-point,` +
        ' or markerless solid association';
      this.fail(message, { span });
    }
  }

  /** Where each id is first written as that of a node. */
  private firstMentions(): ReadonlyMap<string, number> {
    const { elements, boundaries, jsons, relationships } = this.syntax;
    const ends = relationships.flatMap(({ source, target }) => [source, target]);
    const mentions = new Map<string, number>();
    for (const { id, span } of [...elements, ...boundaries, ...jsons, ...ends]) {
      mentions.set(id, Math.min(span[0], mentions.get(id) ?? Infinity));
    }
    return mentions;
  }

  private notes(): readonly UseCaseNote[] {
    return this.syntax.notes.map(({ target: { id, span }, label }, index) => {
      const known = this.declarations.get(id);
      if (!known) return this.fail(`Note target '${id}' is unresolved`, { span });
      if (known.kind !== 'actor' && known.kind !== 'usecase') {
        const message = `Note target '${id}' must be an actor or use case, not ${known.kind}`;
        this.fail(message, { span }, { span: known.span });
      }
      return { id: `note-${index}`, target: id, label };
    });
  }

  private withAnimation(relationship: UseCaseRelationship): UseCaseRelationship {
    const metadata = this.declarations.valuesOf(relationship.id);
    const way = metadata.get('animation');
    if (way === undefined && metadata.get('animate') !== true) return relationship;
    return { ...relationship, animation: way === 'slow' ? 'slow' : 'fast' };
  }

  private applyStyles(model: UseCaseModel) {
    const { actors, useCases, systemBoundaries, jsonNodes, relationships } = model;
    const names = new Map(relationships.map((relationship) => [relationship.id, relationship]));
    const find = ({ id, span }: NamedPlace) =>
      actors.get(id) ??
      useCases.get(id) ??
      systemBoundaries.get(id) ??
      jsonNodes.get(id) ??
      names.get(id) ??
      this.fail(`Class/style target '${id}' is unresolved or anonymous`, { span });
    for (const { targets, names: classes } of this.syntax.classes) {
      for (const target of targets) this.copies.copy(find(target).classes, classes);
    }
    for (const { target, styles } of this.syntax.styles) {
      this.copies.copy(find(target).styles, styles);
    }
  }
}

const elementOf = ({ id, label, classes, metadata, stereotype, parent }: Draft) => ({
  id,
  label,
  classes,
  styles: [],
  business: metadata.get('business') === true,
  stereotype: stereotype?.text,
  parentId: parent?.id,
});

function toActor(draft: Draft): UseCaseActor {
  const icon = metadataText(draft.metadata, 'icon');
  const type = metadataText(draft.metadata, 'type');
  const figure = type === 'hollow' || type === 'awesome' ? type : 'normal';
  return { ...elementOf(draft), type: icon === undefined ? figure : 'icon', icon };
}

const toUseCase = (draft: Draft): UseCase => ({
  ...elementOf(draft),
  shape: draft.shape ?? 'ellipse',
});

const toBoundary = ({ id, label, classes, metadata }: Draft): UseCaseBoundary => ({
  id,
  label,
  classes,
  styles: [],
  type: metadata.get('type') === 'package' ? 'package' : 'rect',
});

function metadataText(metadata: MetadataValues, key: string): string | undefined {
  const value = metadata.get(key);
  return typeof value === 'string' ? value : undefined;
}
