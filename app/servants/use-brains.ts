import { useSyncExternalStore } from 'react';

import { onBrainsChanged } from '~/guild/brains/brains';

/** For screens: what `read` says of the brains, which come and go with the user's connections. */
export const useBrains = <Answer extends string | boolean>(read: () => Answer): Answer =>
  useSyncExternalStore(onBrainsChanged, read, read);
