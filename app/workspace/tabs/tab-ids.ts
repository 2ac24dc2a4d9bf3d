const ownPrefix = 'vesk:';

/** What a tab shows: a scroll of the vault, a stage or a module. */
export type TabSubject =
  | { readonly kind: 'file'; readonly path: string }
  | { readonly kind: 'stage'; readonly id: string }
  | { readonly kind: 'module'; readonly id: string };

/** A tab id is a vault path, unless it is the name of one of Vesk's own screens. */
export const isFileTab = (id: string): boolean => !id.startsWith(ownPrefix);

export const stageTabId = (stage: string): string => `${ownPrefix}stage/${stage}`;

/** Whether the tab is a page of the stage. The scrolls have many: each of them, and home, which is no tab. */
export const isPageOf = (stage: string, tab: string | null): boolean =>
  stage === 'scroll' ? tab === null || isFileTab(tab) : tab === stageTabId(stage);

export const moduleTabId = (module: string): string => `${ownPrefix}module/${module}`;

export function parseTabId(id: string): TabSubject {
  if (isFileTab(id)) return { kind: 'file', path: id };
  const [kind, ...rest] = id.slice(ownPrefix.length).split('/');
  return { kind: kind === 'module' ? 'module' : 'stage', id: rest.join('/') };
}
