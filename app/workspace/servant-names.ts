import { createStore } from '~/base/store';

/** The names of the vault's servants, in their order. The guild keeps them up to date. */
export const servantNames = createStore<readonly string[]>([]);
