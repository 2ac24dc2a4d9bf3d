import { type EditorView, WidgetType } from '@codemirror/view';

import { boxAt, boxLength, boxMarks, type QuestStatus } from '~/grammar/list-lines';
import { holdSecondPress } from '~/ui/second-press';

import { boxName, questBoxes } from '../quest-box';
import { element } from './elements';
import type { LinkHost } from './link-host';
import { onPicturesChange } from './pictures';

/** Drawn beside a text or in its place. Where it is pressed the cursor goes to that text. */
export abstract class TextWidget extends WidgetType {
  override ignoreEvent(): boolean {
    return false;
  }
}

/** Stands where Markdown's own marks are not shown. */
export class HiddenWidget extends TextWidget {
  override eq(): boolean {
    return true;
  }

  toDOM(): HTMLElement {
    return element('span', 'vk-hidden');
  }
}

/** A line across the page, with a label in its middle or without. */
export class RuleWidget extends TextWidget {
  constructor(readonly label = '') {
    super();
  }

  override eq(other: RuleWidget): boolean {
    return other.label === this.label;
  }

  toDOM(): HTMLElement {
    const rule = element('span', 'vk-rule');
    if (this.label !== '') rule.dataset['label'] = this.label;
    return rule;
  }
}

/** Sizes of pictures that were shown, by address: drawn again, they take their place at once. */
const knownSizes = new Map<string, readonly [width: number, height: number]>();
const stopFollowing = new WeakMap<HTMLElement, () => void>();

export class ImageWidget extends TextWidget {
  constructor(
    readonly source: string,
    readonly alt: string,
    readonly host: LinkHost,
  ) {
    super();
  }

  override eq(other: ImageWidget): boolean {
    return other.source === this.source && other.alt === this.alt;
  }

  toDOM(view: EditorView): HTMLElement {
    const frame = element('span', 'vk-img');
    // A finger sets no cursor in a picture by itself.
    frame.addEventListener('click', () => {
      holdSecondPress();
      const start = view.posAtDOM(frame);
      const { to } = view.state.doc.lineAt(start);
      const { head, empty } = view.state.selection.main;
      // Right before it Backspace would join its line to the one above.
      const isBefore = empty && head === start;
      if (view.hasFocus && head >= start && head <= to && !isBefore) return;
      view.dispatch({ selection: { anchor: to } });
      view.focus();
    });
    const image = document.createElement('img');
    image.alt = this.alt;

    let shown: string | null = null;
    let latest = 0;
    const showName = () => {
      shown = null;
      frame.classList.add('is-missing');
      frame.textContent = this.alt || this.source;
      view.requestMeasure();
    };
    const show = async () => {
      const own = ++latest;
      const url = await this.host.imageUrl(this.source);
      // The file changed while it was read, and is read anew.
      if (own !== latest) return;
      if (url === null) return showName();
      if (url === shown) return;
      shown = url;
      const size = knownSizes.get(url);
      if (size) [image.width, image.height] = size;
      image.src = url;
      frame.classList.remove('is-missing');
      frame.replaceChildren(image);
    };
    image.addEventListener('error', showName);
    image.addEventListener('load', () => {
      for (const side of ['width', 'height']) image.removeAttribute(side);
      // A drawing without a size of its own is as wide as the text, and not what the browser calls natural.
      const { width, height, naturalWidth, naturalHeight } = image;
      if (shown !== null) {
        const fills = width > naturalWidth;
        knownSizes.set(shown, fills ? [width, height] : [naturalWidth, naturalHeight]);
      }
      view.requestMeasure();
    });

    const stop = onPicturesChange(() => void show());
    stopFollowing.set(frame, stop);
    void show();
    return frame;
  }

  override destroy(frame: HTMLElement): void {
    stopFollowing.get(frame)?.();
  }
}

/** A quest's box. A press finishes the quest, or opens it again. */
export class TaskBoxWidget extends TextWidget {
  constructor(readonly status: QuestStatus) {
    super();
  }

  override eq(other: TaskBoxWidget): boolean {
    return other.status === this.status;
  }

  toDOM(view: EditorView): HTMLElement {
    const { className, checked } = questBoxes[this.status];
    const box = element('span', className);
    box.setAttribute('role', 'checkbox');
    box.setAttribute('aria-checked', checked);
    box.setAttribute('aria-label', boxName);
    if (view.state.readOnly) box.setAttribute('aria-disabled', 'true');
    box.addEventListener('mousedown', (event) => {
      event.preventDefault();
      if (event.button === 0) this.#toggle(view, view.posAtDOM(box) - boxLength);
    });
    return box;
  }

  #toggle(view: EditorView, from: number): void {
    const isBox = boxAt(view.state.sliceDoc(from, from + boxLength)) !== null;
    if (view.state.readOnly || !isBox) return;
    const next = this.status === 'done' ? 'todo' : 'done';
    view.dispatch({ changes: { from: from + 1, to: from + 2, insert: boxMarks[next] } });
    if (next === 'done') letInkDry(view, from);
  }
}

/** The style sheet draws the tick while the box is fresh. */
function letInkDry(view: EditorView, position: number): void {
  const boxes = view.contentDOM.querySelectorAll('.vk-check.is-on');
  const box = [...boxes].find((each) => view.posAtDOM(each) - boxLength === position);
  box?.classList.add('is-fresh');
  setTimeout(() => box?.classList.remove('is-fresh'), 1000);
}
