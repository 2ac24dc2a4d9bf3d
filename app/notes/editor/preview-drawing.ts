import type { EditorSelection, EditorState, Line, Range } from '@codemirror/state';
import { Decoration, type DecorationSet, type WidgetType } from '@codemirror/view';

import { HiddenWidget } from './preview-widgets';

interface Span {
  readonly from: number;
  readonly to: number;
}

const meets = (spans: readonly Span[], from: number, to: number): boolean =>
  spans.some((span) => span.from <= to && span.to >= from);

const hidden = Decoration.replace({ widget: new HiddenWidget() });

/**
 * Collects what the preview draws in a visible stretch. Lines that the selection touches are active:
 * they show the marks that are hidden elsewhere.
 */
export class PreviewDrawing {
  readonly #selected: readonly Span[];
  readonly #activeLines: readonly Span[];
  readonly #ranges: Range<Decoration>[] = [];

  /** Without a selection, since nobody writes here, no line is active. */
  constructor(
    readonly state: EditorState,
    readonly visible: Span,
    selection: EditorSelection | null,
  ) {
    this.#selected = selection?.ranges ?? [];
    this.#activeLines = this.#selected.map(({ from, to }) => ({
      from: state.doc.lineAt(from).from,
      to: state.doc.lineAt(to).to,
    }));
  }

  get decorations(): DecorationSet {
    return Decoration.set(this.#ranges, true);
  }

  text(from: number, to: number): string {
    return this.state.sliceDoc(from, to);
  }

  /** Whether a cursor stands or a selection reaches into the stretch or to one of its ends. */
  isTouched(from: number, to: number): boolean {
    return meets(this.#selected, from, to);
  }

  isActive(position: number): boolean {
    return meets(this.#activeLines, position, position);
  }

  /** Dresses the whole line. */
  line(position: number, className: string, attributes?: Record<string, string>): void {
    const { from } = this.state.doc.lineAt(position);
    // A line that is too long to be drawn whole is visible in several stretches.
    if (from >= this.visible.from)
      this.#add(Decoration.line({ class: className, attributes }), from);
  }

  /** The visible lines of a block. */
  *linesOf(block: Span): Iterable<Line> {
    const end = Math.min(block.to, this.visible.to);
    for (let at = Math.max(block.from, this.visible.from); at <= end;) {
      const line = this.state.doc.lineAt(at);
      yield line;
      at = line.to + 1;
    }
  }

  mark(from: number, to: number, className: string, attributes?: Record<string, string>): void {
    if (from < to) this.#add(Decoration.mark({ class: className, attributes }), from, to);
  }

  /** Markdown's own marks: not seen, but on the lines where the user writes. */
  markup(from: number, to: number): void {
    for (let at = from; at < to;) {
      const line = this.state.doc.lineAt(at);
      const end = Math.min(to, line.to);
      // Not the blank after a mark: what is composed right behind it would take on its colour.
      if (this.isActive(at)) this.mark(at, at + this.text(at, end).trimEnd().length, 'vk-raw');
      else if (at < end) this.#add(hidden, at, end);
      at = line.to + 1;
    }
  }

  /** Draws something else in place of a text that stands on one line. */
  replace(from: number, to: number, widget: WidgetType): void {
    this.#add(Decoration.replace({ widget }), from, to);
  }

  /** Draws something between two letters. */
  insert(position: number, widget: WidgetType): void {
    this.#add(Decoration.widget({ widget, side: -1 }), position);
  }

  #add(decoration: Decoration, from: number, to = from): void {
    this.#ranges.push(decoration.range(from, to));
  }
}
