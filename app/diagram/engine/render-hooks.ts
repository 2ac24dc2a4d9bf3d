import { createScope } from './scope';
import type { IconHook, MathDrawing, MathHook } from './type-module';

/** A hook of the host with the answers that it gave during one render. */
interface Remembered<Hook, Answer> {
  readonly hook: Hook | undefined;
  readonly answers: Map<string, Answer>;
}

const noHook = { hook: undefined, answers: new Map<string, never>() };

const mathScope = createScope<Remembered<MathHook, MathDrawing | undefined>>(noHook);
const iconScope = createScope<Remembered<IconHook, string>>(noHook);

/** Labels laid out in the step may hold math when there is a hook. */
export const withMath = <Result>(hook: MathHook | undefined, step: () => Result): Result =>
  mathScope.run({ hook, answers: new Map() }, step);

/** For texts in which "$$" is no math, such as titles. */
export const withoutMath = <Result>(step: () => Result): Result => mathScope.run(noHook, step);

export const mathEnabled = (): boolean => mathScope.value.hook !== undefined;

/** The formula as the host draws it; nothing without a hook, or when it refuses the text. */
export function renderMath(tex: string, size: number): MathDrawing | undefined {
  const { hook, answers } = mathScope.value;
  if (!hook) return undefined;
  const key = `${size}\n${tex}`;
  if (!answers.has(key)) answers.set(key, checkedDrawing(hook(tex, size)));
  return answers.get(key);
}

function checkedDrawing(drawing: MathDrawing | null | undefined): MathDrawing | undefined {
  if (!drawing || !isSize(drawing.width) || !isSize(drawing.height)) return undefined;
  return typeof (drawing.svg ?? drawing.html) === 'string' ? drawing : undefined;
}

const isSize = (length: number) => Number.isFinite(length) && length > 0;

export const withIcons = <Result>(hook: IconHook | undefined, step: () => Result): Result =>
  iconScope.run({ hook, answers: new Map() }, step);

/** The inside of the icon's drawing; empty when the host has none of that name. */
export function iconMarkup(name: string): string {
  const { hook, answers } = iconScope.value;
  if (!hook) return '';
  const known = answers.get(name);
  if (known !== undefined) return known;
  const markup = hook(name) ?? '';
  answers.set(name, markup);
  return markup;
}
