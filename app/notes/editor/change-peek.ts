import './change-peek.css';

import { type EditorState, type Extension, Prec } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView, keymap, WidgetType } from '@codemirror/view';

import { hunkRevertChange, type DiffHunk } from '~/base/line-diff';
import { clamp } from '~/base/numbers';
import type { UiIconId } from '~/ui/icon-drawings';
import { openHistoryDialog } from '~/workspace/history-request';

import { changeState, setPeek } from './change-state';
import { element, iconButton } from './elements';

interface PeekAction {
  readonly icon: UiIconId;
  readonly title: string;
  readonly run: (view: EditorView, path: string) => void;
  readonly changesText?: boolean;
}

const actions: readonly PeekAction[] = [
  { icon: 'chevronDown', title: '이전 변경', run: (view) => step(view, -1) },
  { icon: 'chevronDown', title: '다음 변경', run: (view) => step(view, 1) },
  { icon: 'undo', title: '이 변경만 되돌리기', run: revert, changesText: true },
  { icon: 'columns', title: '파일 전체 견주기', run: (_, path) => openHistoryDialog(path) },
  { icon: 'x', title: '닫기 (Esc)', run: closePeek },
];

function step(view: EditorView, by: 1 | -1): void {
  const { hunks, peek } = view.state.field(changeState);
  if (peek === null) return;
  const next = (peek + by + hunks.length) % hunks.length;
  const { from = 1, count = 0 } = hunks[next] ?? {};
  const line = clamp(count > 0 ? from : from - 1, 1, view.state.doc.lines);
  const place = EditorView.scrollIntoView(view.state.doc.line(line).from, { y: 'center' });
  view.dispatch({ effects: [setPeek.of(next), place] });
}

function revert(view: EditorView): void {
  const { hunks, peek } = view.state.field(changeState);
  const hunk = peek === null ? undefined : hunks[peek];
  if (!hunk || view.state.readOnly) return;
  const changes = hunkRevertChange(view.state.doc.toString(), hunk);
  view.dispatch({ changes, userEvent: 'revert.hunk' });
  view.focus();
}

function closePeek(view: EditorView): boolean {
  if (view.state.field(changeState).peek === null) return false;
  view.dispatch({ effects: setPeek.of(null) });
  return true;
}

class PeekWidget extends WidgetType {
  constructor(
    readonly path: string,
    readonly hunk: DiffHunk,
    readonly added: readonly string[],
    readonly place: string,
  ) {
    super();
  }

  override eq({ hunk, added, place }: PeekWidget): boolean {
    const isSame = (one: readonly string[], other: readonly string[]) =>
      one.length === other.length && one.every((line, index) => line === other[index]);
    return (
      place === this.place && isSame(hunk.removed, this.hunk.removed) && isSame(added, this.added)
    );
  }

  toDOM(view: EditorView): HTMLElement {
    const { removed } = this.hunk;
    const kind = this.added.length === 0 ? 'del' : removed.length === 0 ? 'add' : 'mod';
    const title = { mod: '바꿈', add: '더함', del: '지움' }[kind];
    const peek = element('div', `vk-peek is-${kind}`);
    const head = element('header', '', title);
    head.append(
      element('small', '', this.place),
      ...actions.map((action) => this.#button(action, view)),
    );
    peek.append(
      head,
      ...removed.map((line) => element('div', 'is-del', line || ' ')),
      ...this.added.map((line) => element('div', 'is-add', line || ' ')),
    );
    return peek;
  }

  #button({ icon, title, run, changesText = false }: PeekAction, view: EditorView): HTMLElement {
    const button = iconButton(icon, title, () => run(view, this.path));
    button.disabled = changesText && view.state.readOnly;
    return button;
  }
}

function drawPeek(state: EditorState, path: string): DecorationSet {
  const { hunks, peek } = state.field(changeState);
  const hunk = peek === null ? undefined : hunks[peek];
  if (!hunk || peek === null) return Decoration.none;
  const { doc } = state;
  const added = Array.from({ length: hunk.count }, (_, index) => doc.line(hunk.from + index).text);
  const widget = new PeekWidget(path, hunk, added, `${peek + 1} / ${hunks.length}`);
  // Behind a line it would keep the kit from reading the line break there: what is typed would join
  // that line with the next.
  const next = hunk.from + hunk.count;
  const place =
    next <= doc.lines ? { at: doc.line(next).from, side: -1 } : { at: doc.length, side: 1 };
  return Decoration.set(
    Decoration.widget({ widget, block: true, side: place.side }).range(place.at),
  );
}

/** The words of the peek can be selected and copied. Whoever types then means the text, not the peek. */
const typeIntoText = EditorView.domEventObservers({
  keydown({ ctrlKey, metaKey }, view) {
    const place = document.getSelection()?.focusNode ?? null;
    const isInPeek = view.contentDOM.querySelector('.vk-peek')?.contains(place) === true;
    if (isInPeek && !ctrlKey && !metaKey) view.focus();
  },
});

/** Shows the chosen change of a scroll below its lines: what stood there, and what can be done. */
export const changePeek = (path: string): Extension => [
  EditorView.decorations.compute([changeState], (state) => drawPeek(state, path)),
  Prec.high(keymap.of([{ key: 'Escape', run: closePeek }])),
  typeIntoText,
];
