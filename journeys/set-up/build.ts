import { fileURLToPath } from 'node:url';

/** The folder of the built application that the journeys are made in. */
export const build =
  process.env.VESK_BUILD ?? fileURLToPath(new URL('../../build', import.meta.url));
