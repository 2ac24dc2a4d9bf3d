import './line-numbers.css';

import { syntaxTree } from '@codemirror/language';
import type { EditorState, Extension, Line } from '@codemirror/state';
import { gutter, GutterMarker } from '@codemirror/view';

import { element } from './elements';
import { readItem } from './lists/list-items';
import { prefToggle } from './preference-slot';

class LineNumber extends GutterMarker {
  constructor(
    readonly number: number,
    override readonly elementClass: string,
  ) {
    super();
  }

  override eq(other: LineNumber): boolean {
    return other.number === this.number && other.elementClass === this.elementClass;
  }

  override toDOM(): HTMLElement {
    return element('span', '', String(this.number));
  }
}

/** What the line's text is set in, on whose baseline the number stands. */
function lineFace(state: EditorState, { from, text }: Line): string {
  const start = from + text.search(/\S|$/);
  for (let node = syntaxTree(state).resolveInner(start, 1); node.parent; node = node.parent) {
    const level = /^ATXHeading(\d)$/.exec(node.name)?.[1];
    if (level && /^ {0,3}#{1,6}[ \t]/.test(text)) return `vk-g-h${level}`;
    if (node.name === 'FencedCode') return node.from >= from ? 'vk-g-code is-opening' : 'vk-g-code';
  }
  return /^\s*>/.test(text) || readItem(text)?.status ? 'vk-g-item' : '';
}

/** Numbers beside the lines. */
export const lineNumbers = (): Extension =>
  prefToggle('lineNumbers', (on) =>
    on
      ? [
          gutter({
            class: 'vk-ln-gutter',
            lineMarker({ state }, { from }) {
              const line = state.doc.lineAt(from);
              return new LineNumber(line.number, lineFace(state, line));
            },
            lineMarkerChange: ({ startState, state }) =>
              syntaxTree(startState) !== syntaxTree(state),
          }),
        ]
      : [],
  );
