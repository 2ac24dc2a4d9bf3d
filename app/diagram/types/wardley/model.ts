import type { DocumentTexts } from '../../kit/reading/document-texts';

/** A place on the map: evolution to the right and visibility upwards, both from 0 to 100. */
export interface MapPoint {
  readonly x: number;
  readonly y: number;
}

export type Strategy = 'build' | 'buy' | 'outsource' | 'market';

export interface WardleyNode extends MapPoint {
  readonly id: string;
  readonly label: string;
  readonly kind: 'anchor' | 'component' | 'pipeline-component';
  /** Where the author wants the label, from the node; px. */
  readonly labelOffset?: MapPoint | undefined;
  readonly inertia?: boolean;
  readonly strategy?: Strategy | undefined;
}

export type Flow = 'forward' | 'backward' | 'bidirectional';

export interface WardleyLink {
  /** Ids of nodes, as far as there are such nodes. */
  readonly source: string;
  readonly target: string;
  readonly dashed: boolean;
  readonly label: string;
  readonly flow?: Flow | undefined;
}

/** A component will evolve to there. */
export interface WardleyTrend {
  readonly nodeId: string;
  readonly target: MapPoint;
}

interface WardleyPipeline {
  readonly nodeId: string;
  readonly componentIds: readonly string[];
}

export interface WardleyNote extends MapPoint {
  readonly text: string;
}

export interface WardleyAnnotation extends WardleyNote {
  readonly number: number;
}

export interface Accelerator extends MapPoint {
  readonly name: string;
  /** It slows down. */
  readonly isBrake: boolean;
}

export interface WardleyAxes {
  readonly stages: readonly string[];
  /** Where stages end, from 0 to 1. */
  readonly boundaries: readonly number[];
}

export interface WardleyMap extends DocumentTexts {
  readonly size: { readonly width?: number; readonly height?: number };
  readonly axes: WardleyAxes;
  /** In the order in which their ids first appear. */
  readonly nodes: ReadonlyMap<string, WardleyNode>;
  readonly links: readonly WardleyLink[];
  readonly trends: readonly WardleyTrend[];
  readonly pipelines: readonly WardleyPipeline[];
  readonly notes: readonly WardleyNote[];
  readonly annotations: readonly WardleyAnnotation[];
  /** The upper left corner of the list of annotations. */
  readonly annotationsBox?: MapPoint | undefined;
  readonly accelerators: readonly Accelerator[];
}
