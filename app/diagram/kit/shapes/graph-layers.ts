import { layer } from '../drawing/drawing-frame';
import { wrapCasings } from '../../layout/casings';
import { edgesLayerAttrs } from './edge-element';

/** The parts of a graph as SVG. */
export interface GraphLayers {
  groups: string;
  /** What `drawEdgeOnGround` gives beside the edges. */
  casings: string;
  edges: string;
  /** Titles of groups that edges run through. */
  titles: string;
  labels: string;
  nodes: string;
}

export const newGraphLayers = (): GraphLayers => ({
  groups: '',
  casings: '',
  edges: '',
  titles: '',
  labels: '',
  nodes: '',
});

/** Lays the parts on each other. `labelAttrs` begin with a blank and give labels their size. */
export const stackGraphLayers = (layers: GraphLayers, labelAttrs: string): string =>
  layer('dravik-clusters', layers.groups) +
  wrapCasings(layers.casings) +
  layer('dravik-edges', layers.edges, edgesLayerAttrs) +
  layer('dravik-cluster-titles', layers.titles) +
  layer('dravik-edge-labels', layers.labels, labelAttrs) +
  `<g class="dravik-nodes">${layers.nodes}</g>`;
