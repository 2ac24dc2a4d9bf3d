import { fieldsOf } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { createStore } from '~/base/store';

/** The typography of scrolls, in the order in which its sliders are shown. */
export const editorSliders = [
  {
    key: 'size',
    label: '크기',
    min: 12,
    max: 28,
    step: 1,
    variable: '--vk-scroll-size',
    unit: 'px',
  },
  {
    key: 'width',
    label: '너비',
    min: 0,
    max: 1600,
    step: 20,
    variable: '--vk-scroll-width',
    unit: 'px',
  },
  {
    key: 'leading',
    label: '줄 간격',
    min: 1.1,
    max: 2.6,
    step: 0.05,
    variable: '--vk-scroll-leading',
    unit: '',
  },
  {
    key: 'gap',
    label: '문단 간격',
    min: 0,
    max: 40,
    step: 1,
    variable: '--vk-scroll-gap',
    unit: 'px',
  },
  {
    key: 'tracking',
    label: '글자 간격',
    min: -2,
    max: 10,
    step: 0.5,
    variable: '--vk-scroll-tracking',
    unit: 'px',
  },
  {
    key: 'indent',
    label: '들여쓰기',
    min: 0,
    max: 80,
    step: 2,
    variable: '--vk-scroll-indent',
    unit: 'px',
  },
] as const;

export interface EditorPrefs {
  readonly size: number;
  /** 0 uses the whole width of the pane. */
  readonly width: number;
  readonly leading: number;
  readonly gap: number;
  readonly tracking: number;
  readonly indent: number;
  readonly lineNumbers: boolean;
  /** Bars beside the lines that changed since the last version. */
  readonly changeMarks: boolean;
  /** Keeps the line being written at one height of the pane. */
  readonly typewriter: boolean;
  /** That height, in percent from the top. */
  readonly typewriterAt: number;
  /** A faint band on the line being written. */
  readonly activeLine: boolean;
  /** Dims every line but the one being written. */
  readonly focus: boolean;
}

/** The typography is drawn by `styles/tokens.css`, which has the same figures: change both. */
export const editorPrefDefaults: EditorPrefs = {
  size: 16,
  width: 648,
  leading: 1.75,
  gap: 0,
  tracking: 0,
  indent: 0,
  lineNumbers: false,
  changeMarks: true,
  typewriter: false,
  typewriterAt: 50,
  activeLine: false,
  focus: false,
};

/** How the scroll editor looks and behaves on this device. */
export const editorPrefs = createStore(editorPrefDefaults, {
  key: 'vesk-scroll-editor-v1',
  restore: restoreEditorPrefs,
});

/** Reads a saved record field by field: numbers are brought into their range, nonsense takes its default. */
export function restoreEditorPrefs(saved: unknown): EditorPrefs {
  const record = fieldsOf(saved);
  const within = (
    key: 'typewriterAt' | (typeof editorSliders)[number]['key'],
    min: number,
    max: number,
  ) => {
    const value = record[key];
    return typeof value === 'number' && Number.isFinite(value)
      ? clamp(value, min, max)
      : editorPrefDefaults[key];
  };
  const switched = (key: EditorSwitch) => {
    const value = record[key];
    return typeof value === 'boolean' ? value : editorPrefDefaults[key];
  };
  const restored = {
    ...editorPrefDefaults,
    typewriterAt: within('typewriterAt', 10, 90),
    lineNumbers: switched('lineNumbers'),
    changeMarks: switched('changeMarks'),
    typewriter: switched('typewriter'),
    activeLine: switched('activeLine'),
    focus: switched('focus'),
  };
  for (const { key, min, max } of editorSliders) restored[key] = within(key, min, max);
  return restored;
}

type EditorSwitch = 'lineNumbers' | 'changeMarks' | 'typewriter' | 'activeLine' | 'focus';

export function setEditorPref<Key extends keyof EditorPrefs>(
  key: Key,
  value: EditorPrefs[Key],
): void {
  editorPrefs.set((prefs) => restoreEditorPrefs({ ...prefs, [key]: value }));
}

export function resetEditorSliders(): void {
  const { size, width, leading, gap, tracking, indent } = editorPrefDefaults;
  editorPrefs.set((prefs) => ({ ...prefs, size, width, leading, gap, tracking, indent }));
}

const toggle = (key: EditorSwitch) => () => setEditorPref(key, !editorPrefs.get()[key]);

export const toggleLineNumbers = toggle('lineNumbers');
export const toggleChangeMarks = toggle('changeMarks');
export const toggleTypewriter = toggle('typewriter');
export const toggleActiveLine = toggle('activeLine');
export const toggleFocus = toggle('focus');
