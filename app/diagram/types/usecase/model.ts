import type { DataMap } from '../../engine/config';
import type { DocumentTexts } from '../../kit/reading/document-texts';
import type { ArrowType, RelationshipType, SourceLabel } from './syntax';

/** What all parts of a diagram have that an author can style. */
interface Styled {
  readonly id: string;
  /** A name may stand there more than once. */
  readonly classes: string[];
  readonly styles: string[];
}

interface UseCaseElement extends Styled {
  readonly label: SourceLabel;
  readonly business: boolean;
  readonly stereotype?: string | undefined;
  /** The boundary in which it was declared. */
  readonly parentId?: string | undefined;
}

type ActorType = 'normal' | 'hollow' | 'awesome' | 'icon';

export interface UseCaseActor extends UseCaseElement {
  readonly type: ActorType;
  readonly icon?: string | undefined;
}

export interface UseCase extends UseCaseElement {
  readonly shape: 'ellipse' | 'rect';
}

export interface UseCaseBoundary extends Styled {
  readonly label: SourceLabel;
  readonly type: 'rect' | 'package';
}

export interface UseCaseNote {
  readonly id: string;
  readonly target: string;
  readonly label: SourceLabel;
}

export interface UseCaseJson extends Styled {
  readonly value: DataMap;
}

export interface UseCaseRelationship extends Styled {
  readonly source: string;
  readonly target: string;
  readonly type: RelationshipType;
  readonly arrowType: ArrowType;
  readonly minlen: number;
  readonly label?: SourceLabel | undefined;
  /** How it moves, if it does. */
  readonly animation?: 'fast' | 'slow' | undefined;
}

export interface UseCaseModel extends DocumentTexts {
  /** All by their ids, in the order in which the source first mentions them. */
  readonly actors: ReadonlyMap<string, UseCaseActor>;
  readonly useCases: ReadonlyMap<string, UseCase>;
  readonly systemBoundaries: ReadonlyMap<string, UseCaseBoundary>;
  readonly jsonNodes: ReadonlyMap<string, UseCaseJson>;
  readonly notes: readonly UseCaseNote[];
  readonly relationships: readonly UseCaseRelationship[];
  /** What each class declares. */
  readonly classDefs: ReadonlyMap<string, readonly string[]>;
  readonly direction: string;
}
