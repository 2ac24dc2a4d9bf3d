import type { Extension } from '@codemirror/state';

import { createStore } from '~/base/store';
import type { SlotRender } from '~/ui/mode-slot';

interface Entry {
  /** The plug-in that registered it. */
  readonly owner: string;
  readonly id: string;
}

export interface ModeCommand extends Entry {
  readonly name: string;
  readonly hint?: string;
  run(): unknown;
}

export interface ModeView extends Entry {
  /** "mode:", the owner, "/" and the plug-in's own name for the view: also the module's id. */
  readonly id: `mode:${string}`;
  readonly name: string;
  /** An SVG drawing as markup. */
  readonly icon?: string;
  readonly wide: boolean;
  readonly render: SlotRender;
}

export interface ModeRibbonButton extends Entry {
  readonly name: string;
  readonly icon?: string;
  run(): unknown;
}

export interface ModePanel extends Entry {
  readonly render: SlotRender;
}

export interface ModeEditorExtension extends Entry {
  readonly extension: Extension;
}

export interface ModeEntries {
  readonly commands: ModeCommand;
  readonly views: ModeView;
  readonly ribbon: ModeRibbonButton;
  readonly status: ModePanel;
  readonly settings: ModePanel;
  readonly editor: ModeEditorExtension;
}

export type ModeRegistry = { readonly [List in keyof ModeEntries]: readonly ModeEntries[List][] };

/** What running plug-ins add to the application. */
export const modeRegistry = createStore<ModeRegistry>({
  commands: [],
  views: [],
  ribbon: [],
  status: [],
  settings: [],
  editor: [],
});

type Unnumbered<Of extends Entry> = Omit<Of, 'id'> & Partial<Pick<Of, 'id'>>;

let lastNumber = 0;

/**
 * Adds an entry in place of the owner's earlier one with the same id, and returns what removes it
 * again; an entry that took its place meanwhile stays.
 */
export function registerModeEntry<List extends keyof ModeEntries>(
  list: List,
  entry: Unnumbered<ModeEntries[List]>,
): () => void {
  const added = { ...entry, id: entry.id ?? `${entry.owner}#${++lastNumber}` };
  const change = (next: (entries: readonly Entry[]) => readonly Entry[]) =>
    modeRegistry.set((registry) => ({ ...registry, [list]: next(registry[list]) }));
  change((entries) => [
    ...entries.filter(({ owner, id }) => owner !== added.owner || id !== added.id),
    added,
  ]);
  return () => change((entries) => entries.filter((other) => other !== added));
}

/** Removes whatever a plug-in has registered. */
export function dropModeEntries(owner: string): void {
  const keep = <Of extends Entry>(entries: readonly Of[]) =>
    entries.some((entry) => entry.owner === owner)
      ? entries.filter((entry) => entry.owner !== owner)
      : entries;
  modeRegistry.set((registry) => ({
    commands: keep(registry.commands),
    views: keep(registry.views),
    ribbon: keep(registry.ribbon),
    status: keep(registry.status),
    settings: keep(registry.settings),
    editor: keep(registry.editor),
  }));
}
