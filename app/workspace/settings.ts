import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';

/** An entry of the rail: a stage, or a separator whose id begins with "sep:". */
export interface RailSlot {
  readonly id: string;
  readonly on: boolean;
}

const paneStyles = ['vesk', 'terminal', 'lines'] as const;
const accents = ['ember', 'blue', 'green', 'purple', 'rose'] as const;

export type PaneStyle = (typeof paneStyles)[number];
export type Accent = (typeof accents)[number];

interface SettingsRecord {
  /** The editor offers statuses, priorities, tags and servants as their signs are typed. */
  readonly triggers: boolean;
  /** Font families; empty for the built-in ones. */
  readonly font: string;
  readonly scrollFont: string;
  readonly mono: string;
  /** Characters that a scroll should reach; 0 for no goal. */
  readonly goal: number;
  readonly panes: PaneStyle;
  readonly accent: Accent;
  /** Plug-ins of the vault may run on this device. */
  readonly modes: boolean;
  /** The rail as the user arranged it; empty for the default. */
  readonly rail: readonly RailSlot[];
}

const initial: SettingsRecord = {
  triggers: true,
  font: '',
  scrollFont: '',
  mono: '',
  goal: 0,
  panes: 'vesk',
  accent: 'ember',
  modes: false,
  rail: [],
};

/** Reads a saved record field by field; what is missing or makes no sense takes its default. */
export function restoreSettings(saved: unknown): SettingsRecord {
  const record = fieldsOf(saved);
  return {
    triggers: typeof record.triggers === 'boolean' ? record.triggers : initial.triggers,
    font: fontName(record.font),
    scrollFont: fontName(record.scrollFont),
    mono: fontName(record.mono),
    goal: characterGoal(record.goal),
    panes: paneStyles.find((style) => style === record.panes) ?? initial.panes,
    accent: accents.find((accent) => accent === record.accent) ?? initial.accent,
    modes: record.modes === true,
    rail: Array.isArray(record.rail) ? record.rail.filter(isRailSlot).slice(0, 64) : initial.rail,
  };
}

const fontName = (saved: unknown): string =>
  typeof saved === 'string' ? saved.trim().slice(0, 120) : '';

const characterGoal = (saved: unknown): number =>
  typeof saved === 'number' && saved > 0 ? Math.min(Math.round(saved), 1_000_000) : 0;

function isRailSlot(saved: unknown): saved is RailSlot {
  const { id, on } = fieldsOf(saved);
  return typeof id === 'string' && typeof on === 'boolean';
}

/** What the user chose in the settings of this device. */
export const appSettings = createStore(initial, {
  key: 'vesk-settings-v1',
  restore: restoreSettings,
});
