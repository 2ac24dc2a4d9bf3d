import { StyleCopies } from '../../kit/keeping/style-classes';
import { flattenJsonRows, type JsonRow } from './json-table';
import type { UseCaseActor, UseCaseModel, UseCaseRelationship } from './model';
import { arrowTypes, type SourceLabel } from './syntax';

export interface UseCaseNode {
  readonly id: string;
  readonly kind: 'actor' | 'ellipse' | 'rect' | 'note' | 'json' | 'boundary';
  readonly label: SourceLabel;
  /** Class names for whoever styles the page. */
  readonly cssClasses: readonly string[];
  /** Declarations of its classes and its own ones. */
  readonly styles: readonly string[];
  /** The index of the boundary around it; -1 for none. */
  readonly parent: number;
  readonly business?: boolean;
  readonly stereotype?: string | undefined;
  readonly actor?: UseCaseActor;
  readonly rows?: readonly JsonRow[];
  readonly isPackage?: boolean;
}

export interface UseCaseEdge {
  readonly id: string;
  readonly src: number;
  readonly dst: number;
  readonly type: UseCaseRelationship['type'] | 'note';
  readonly startKind: string;
  readonly endKind: string;
  readonly label?: SourceLabel | undefined;
  readonly cssClasses: readonly string[];
  readonly styles: readonly string[];
  readonly isAnimated: boolean;
  readonly minlen: number;
}

/** Include and extend have their own name as a label. */
export const isDependency = ({ type }: UseCaseEdge): boolean =>
  type === 'include' || type === 'extend';

export interface UseCaseGraph {
  readonly nodes: readonly UseCaseNode[];
  readonly edges: readonly UseCaseEdge[];
}

/** The markers of an association at its start and its end. */
const associationMarkers = new Map<number, readonly [start: string, end: string]>([
  [arrowTypes.point, ['none', 'arrow_point']],
  [arrowTypes.pointBack, ['arrow_point', 'none']],
  [arrowTypes.circle, ['none', 'arrow_circle']],
  [arrowTypes.cross, ['none', 'arrow_cross']],
  [arrowTypes.circleBack, ['arrow_circle', 'none']],
  [arrowTypes.crossBack, ['arrow_cross', 'none']],
]);
const noMarkers = ['none', 'none'] as const;

export function toUseCaseGraph(model: UseCaseModel): UseCaseGraph {
  const { actors, useCases, notes, jsonNodes, systemBoundaries, relationships, classDefs } = model;
  const copies = new StyleCopies('usecase', 'Use-case diagram');
  /** Every node and line has the class "default". */
  const declarations = (names: readonly string[], own: readonly string[]) => {
    const styles: string[] = [];
    for (const name of new Set(['default', ...names])) {
      copies.copy(styles, classDefs.get(name) ?? []);
    }
    copies.copy(styles, own);
    return styles;
  };

  const firstBoundary = actors.size + useCases.size + notes.length + jsonNodes.size;
  const boundaryPlaces = new Map(
    [...systemBoundaries.keys()].map((id, index) => [id, firstBoundary + index]),
  );
  const parentOf = (id = '') => boundaryPlaces.get(id) ?? -1;
  const nodes: readonly UseCaseNode[] = [
    ...Array.from(actors.values(), (actor): UseCaseNode => {
      const { id, label, type, business, classes, styles, stereotype, parentId } = actor;
      return {
        id,
        kind: 'actor',
        label,
        cssClasses: ['usecase-actor', `usecase-actor-${type}`, ...marked(business), ...classes],
        styles: declarations(classes, styles),
        parent: parentOf(parentId),
        business,
        stereotype,
        actor,
      };
    }),
    ...Array.from(useCases.values(), (useCase): UseCaseNode => {
      const { id, label, shape, business, classes, styles, stereotype, parentId } = useCase;
      return {
        id,
        kind: shape,
        label,
        cssClasses: ['usecase-element', `usecase-${shape}`, ...marked(business), ...classes],
        styles: declarations(classes, styles),
        parent: parentOf(parentId),
        business,
        stereotype,
      };
    }),
    ...notes.map(({ id, label }): UseCaseNode => ({
      id,
      kind: 'note',
      label,
      cssClasses: ['usecase-note'],
      styles: declarations([], []),
      parent: -1,
    })),
    ...Array.from(jsonNodes.values(), ({ id, value, classes, styles }): UseCaseNode => ({
      id,
      kind: 'json',
      label: { text: id, type: 'text' },
      cssClasses: ['usecase-json-table', ...classes],
      styles: declarations(classes, styles),
      parent: -1,
      rows: flattenJsonRows(value),
    })),
    ...Array.from(
      systemBoundaries.values(),
      ({ id, label, type, classes, styles }): UseCaseNode => ({
        id,
        kind: 'boundary',
        label,
        cssClasses: ['system-boundary', `system-boundary-${type}`, ...classes],
        styles: declarations(classes, styles),
        parent: -1,
        isPackage: type === 'package',
      }),
    ),
  ];

  const places = new Map(nodes.map(({ id }, place) => [id, place]));
  const edges = [
    ...relationships.map((relationship): UseCaseEdge => {
      const { id, type, arrowType, label, animation, classes, styles, minlen } = relationship;
      const [startKind, endKind] =
        type === 'generalization'
          ? ['none', 'extension']
          : (associationMarkers.get(arrowType) ?? noMarkers);
      return {
        id,
        src: places.get(relationship.source) ?? -1,
        dst: places.get(relationship.target) ?? -1,
        type,
        startKind,
        endKind,
        label,
        cssClasses: [...classes, ...(animation ? [`edge-animation-${animation}`] : [])],
        styles: declarations(classes, styles),
        isAnimated: animation !== undefined,
        minlen,
      };
    }),
    ...notes.map(({ id, target }): UseCaseEdge => ({
      id: `${id}-edge`,
      src: places.get(id) ?? -1,
      dst: places.get(target) ?? -1,
      type: 'note',
      startKind: 'none',
      endKind: 'none',
      cssClasses: [],
      styles: declarations([], []),
      isAnimated: false,
      minlen: 1,
    })),
  ];
  return { nodes, edges };
}

const marked = (business: boolean) => (business ? ['usecase-business'] : []);
