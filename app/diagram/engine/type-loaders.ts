import type { TypeLoaders } from './type-registry';

/** The diagram types, each fetched when a diagram first needs it. */
export const typeLoaders: TypeLoaders = new Map();
