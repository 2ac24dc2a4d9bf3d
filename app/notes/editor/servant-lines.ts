import './servant-lines.css';

import type { Line, Range, Text } from '@codemirror/state';
import { Decoration } from '@codemirror/view';

import { isBlank, lineIndent } from '~/grammar/lines';
import { noteMarkAt } from '~/grammar/note-lines';
import { railIconElement } from '~/ui/icon-element';

import { drawnLines } from './drawn-lines';
import { element } from './elements';
import { isInCode } from './markdown';
import { TextWidget } from './preview-widgets';

/** Stands in the margin beside a line that calls a servant. */
class ServantGlyph extends TextWidget {
  override eq(): boolean {
    return true;
  }

  toDOM(): HTMLElement {
    const glyph = element('span', 'vk-vesk-glyph');
    glyph.title = '서번트를 부르는 줄';
    glyph.setAttribute('aria-hidden', 'true');
    glyph.append(railIconElement('servants', 18));
    return glyph;
  }
}

class CastButton extends TextWidget {
  override eq(): boolean {
    return true;
  }

  toDOM(): HTMLElement {
    const button = element('button', 'vk-cast', '▶ 시전');
    button.type = 'button';
    button.disabled = true;
    button.title = '서번트 단계가 들어오면 시전할 수 있어요';
    return button;
  }
}

const callLine = Decoration.line({ class: 'vk-vesk' });
const glyph = Decoration.widget({ widget: new ServantGlyph(), side: -1 });
const castButton = Decoration.widget({ widget: new CastButton(), side: 1 });
const mark = (className: string) => Decoration.mark({ class: className });

/** Whether a fact stands among the lines that belong to a question. */
function isAnswered(text: Text, question: Line): boolean {
  const indent = lineIndent(question.text);
  for (let number = question.number + 1; number <= text.lines; number++) {
    const line = text.line(number).text;
    if (isBlank(line)) continue;
    if (lineIndent(line) <= indent) return false;
    if (line[noteMarkAt(line) ?? -1] === '=') return true;
  }
  return false;
}

function drawNote(text: Text, line: Line): Range<Decoration>[] {
  const at = noteMarkAt(line.text);
  if (at === null) return [];
  const asks = line.text[at] === '?';
  const kind = asks ? 'vk-vesk-ask' : 'vk-vesk-fact';
  const answered = asks && isAnswered(text, line) ? ' vk-vesk-done' : '';
  return [mark(`vk-vesk-head ${kind}${answered}`).range(line.from + at, line.from + at + 1)];
}

function drawCall({ from, to, text }: Line): Range<Decoration>[] {
  const name = /^@\S+(?=[ \t]+\S)/.exec(text)?.[0];
  const summon = /^소환(?=\(.*\)[ \t]*$)/.exec(text)?.[0];
  const called = name ?? summon;
  if (called === undefined) return [];
  return [
    callLine.range(from),
    glyph.range(from),
    mark(name ? 'vk-sv' : 'vk-fn').range(from, from + called.length),
    castButton.range(to),
  ];
}

/** Sets off the lines that speak to servants: questions, facts, and those that call one. */
export const servantLines = drawnLines(({ state, visibleRanges }) => {
  const drawn: Range<Decoration>[] = [];
  for (const { from, to } of visibleRanges) {
    for (let at = from; at <= to;) {
      const line = state.doc.lineAt(at);
      const found = [...drawNote(state.doc, line), ...drawCall(line)];
      if (found.length > 0 && !isInCode(state, line.to)) drawn.push(...found);
      at = line.to + 1;
    }
  }
  return Decoration.set(drawn, true);
});
