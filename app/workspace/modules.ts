import type { RailIconId, UiIconId } from '~/ui/icon-drawings';

import type { ModeView } from './mode-registry';

/** Which drawing stands for a module: one of the rail's, one of the interface's, or a plug-in's own. */
type ModuleIconSpec =
  | { readonly rail: RailIconId }
  | { readonly ui: UiIconId }
  | { readonly svg: string | undefined };

interface SideModuleShape {
  readonly id: string;
  readonly name: string;
  readonly icon: ModuleIconSpec;
}

// A module is a row here and a page in the shell's table of module pages.
const modules = [
  { id: 'chat', name: '대화', icon: { rail: 'servants' } },
  { id: 'today', name: '오늘', icon: { ui: 'calendar' } },
  { id: 'page', name: '이 글', icon: { ui: 'outline' } },
  { id: 'poems', name: '시집', icon: { ui: 'quote' } },
] as const satisfies readonly SideModuleShape[];

export type SideModuleId = (typeof modules)[number]['id'];

interface SideModule extends SideModuleShape {
  readonly id: SideModuleId;
}

export type ModuleId = (SideModule | ModeView)['id'];

interface ModuleInfo {
  readonly id: ModuleId;
  readonly name: string;
  readonly icon: ModuleIconSpec;
  /** Uses the whole width of a pane. */
  readonly wide: boolean;
}

/** The built-in modules: small screens that live as tabs, mostly in the right sidebar. */
export const sideModules: readonly SideModule[] = modules;

/** What the right sidebar holds at first. */
export const defaultDockModules: readonly SideModuleId[] = ['chat', 'today', 'page'];

/** Whether the id is a plug-in's view, be the plug-in running or not. */
export const isModeModule = (id: unknown): id is ModeView['id'] =>
  typeof id === 'string' && id.startsWith('mode:');

export const isModuleId = (id: unknown): id is ModuleId =>
  isModeModule(id) || sideModules.some((module) => module.id === id);

/** How a module presents itself, or nothing for an id that names none. */
export function moduleInfo(id: string, views: readonly ModeView[]): ModuleInfo | undefined {
  if (!isModeModule(id)) {
    const module = sideModules.find((side) => side.id === id);
    return module && { ...module, wide: false };
  }
  const view = views.find((registered) => registered.id === id);
  return {
    id,
    name: view?.name ?? id.slice(id.lastIndexOf('/') + 1),
    icon: { svg: view?.icon },
    wide: view?.wide ?? false,
  };
}
