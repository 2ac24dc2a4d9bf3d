import { fileURLToPath } from 'node:url';
import { resolve } from 'node:path';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** The folder of the built application that the journeys are made in. */
export const build = resolve(root, process.env.VESK_BUILD ?? 'build');
