import { createElement, type ReactNode } from 'react';

import { confirm, prompt } from '~/ui/dialogs';
import { modal, pick, type ModalSpec, type PickItem, type PickSpec } from '~/ui/layers';
import { ModeSlot } from '~/ui/mode-slot';
import { runAction } from '~/ui/run-action';

/** What a plug-in gives as a name, a hint or a question, as a text. Nothing stays nothing. */
export function shownText(value: unknown): string | undefined {
  const text = String(value);
  return value === undefined || value === null ? undefined : text;
}

/** The same options with all their texts made texts. */
const asTexts = <Options extends object>(
  options: Options,
  ...names: readonly (keyof Options)[]
) => ({
  ...options,
  ...Object.fromEntries(names.map((name) => [name, shownText(options[name])])),
});

type Close = () => void;

interface ModeModalSpec extends Omit<ModalSpec, 'body' | 'owner'> {
  /** An element or a text, or a function that makes one. */
  readonly body?: unknown;
}

type Run = () => unknown;

/** Does what a button of a dialog is there for. If that fails, the user can try again. */
async function runIn(run: Run, label: string): Promise<unknown> {
  let result: unknown = false;
  await runAction(label, async () => {
    result = await run();
  });
  return result;
}

/**
 * The dialogs and lists that a plug-in opens. They close when it ends. Elements of the page are put in as they are,
 * everything else as text. `placed` adds the place in the script to what a function throws.
 */
export function modeDialogs(owner: string, placed: (run: Run) => Run) {
  /** A piece of the dialog that holds what the plug-in made. */
  const slot = (make: () => unknown, tag?: 'span'): ReactNode => {
    const render = (element: HTMLElement) => {
      const made = make();
      element.append(made instanceof Node ? made : (shownText(made) ?? ''));
    };
    return createElement(ModeSlot, { render, owner, tag, className: tag ? undefined : 'vk-drawn' });
  };
  const item = (each: PickItem): PickItem => {
    const icon: unknown = each.icon;
    return {
      ...asTexts(each, 'label', 'hint', 'group'),
      label: String(each.label),
      value: each.value,
      icon: icon instanceof Node ? slot(() => icon.cloneNode(true), 'span') : shownText(icon),
    };
  };

  return {
    modal({ body, actions = [], ...spec }: ModeModalSpec): { close: Close } {
      const isDrawn = typeof body === 'function' || body instanceof Node;
      const make = () => (typeof body === 'function' ? body(() => dialog.close()) : body);
      const dialog = modal({
        ...spec,
        title: shownText(spec.title),
        body: isDrawn ? slot(make) : shownText(body),
        actions: actions.map((action) => ({
          ...action,
          label: String(action.label),
          run: () =>
            runIn(
              placed(() => action.run?.()),
              String(action.label),
            ),
        })),
        owner,
      });
      return dialog;
    },
    pick({ items, ...spec }: PickSpec) {
      return pick({
        ...asTexts(spec, 'placeholder', 'empty'),
        items: typeof items === 'function' ? (query) => items(query).map(item) : items.map(item),
        owner,
      });
    },
    confirm: (text: unknown, options: Parameters<typeof confirm>[1] = {}) =>
      confirm(String(text), { ...asTexts(options, 'title', 'ok', 'cancel'), owner }),
    prompt: (title: unknown, options: Parameters<typeof prompt>[1] = {}) =>
      prompt(String(title), { ...asTexts(options, 'value', 'placeholder', 'ok'), owner }),
  };
}
