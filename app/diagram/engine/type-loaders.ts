import type { TypeLoader, TypeLoaders } from './type-registry';

/** The diagram types, each fetched when a diagram first needs it. */
export const typeLoaders: TypeLoaders = new Map<string, TypeLoader>([
  ['flowchart', () => import('../types/flowchart')],
  ['info', () => import('../types/info')],
  ['pie', () => import('../types/pie')],
  ['swimlane', () => import('../types/swimlane')],
]);
