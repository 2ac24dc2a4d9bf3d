import { useMemo } from 'react';

import { projectFolder } from '~/grammar/places';
import type { ProjectInfo } from '~/grammar/projects';
import { applyUserOrder, scrollOrderStore } from '~/vault/scrolls/scroll-order';

/** As many patterns of a thread as the style sheet knows. */
const patterns = 6;

/** A project's name → its thread, for the attribute `data-thread`. */
export type ProjectThreads = ReadonlyMap<string | null, number>;

/** For screens: the projects as the user arranged their folders, archived ones included. */
export function useProjectOrder(projects: readonly ProjectInfo[]): readonly ProjectInfo[] {
  const order = scrollOrderStore.use();
  return useMemo(
    () => applyUserOrder(order, projectFolder, projects, ({ name }) => `${name}/`),
    [order, projects],
  );
}

/** For screens: the threads that tell ordered projects apart. */
export const useProjectThreads = (ordered: readonly ProjectInfo[]): ProjectThreads =>
  useMemo(() => new Map(ordered.map(({ name }, at) => [name, (at % patterns) + 1])), [ordered]);
