import { history, undo } from '@codemirror/commands';
import { EditorState, Transaction, type TransactionSpec } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { expect, test } from 'vitest';

import { mergeText } from '~/base/line-merge';
import { mulberry32 } from '~/base/seeded-draws';
import type { VaultSession } from '~/vault/session';

import { moveLinesDown, moveLinesUp } from './lists/line-moves';
import { listNumbers } from './lists/list-numbers';
import { scrollMarkdown } from './markdown';
import { paneSync, reloadBody, writtenText } from './shared-typing';
import { mendUndone } from './undo-beside-others';

// `STORM_RUNS=20000 npx vitest run undo-storm` goes on longer, and says how many texts were wrong.
const runs = Number(process.env.STORM_RUNS ?? 200);

/** Somebody with an editor that has no page. */
class Person {
  state: EditorState;
  readonly composing = false;
  readonly hasFocus = true;
  #time = 0;

  constructor(doc: string) {
    const typing = paneSync({} as VaultSession, '글.md');
    const extensions = [history(), scrollMarkdown, listNumbers, typing];
    this.state = EditorState.create({ doc, extensions });
  }

  // It has all that taking in and undoing need.
  readonly view = this as unknown as EditorView;

  get text(): string {
    return writtenText(this.view).toString();
  }

  readonly dispatch = (spec: Transaction | TransactionSpec): void => {
    const tr = spec instanceof Transaction ? spec : this.state.update(spec);
    this.state = tr.state;
    if (tr.isUserEvent('undo')) mendUndone(this.view, tr);
  };

  /** Each is a step of its own. */
  edit(spec: TransactionSpec): void {
    this.#time += 10_000;
    this.dispatch({ ...spec, annotations: Transaction.time.of(this.#time) });
  }
}

const wordsOf = (text: string): readonly string[] => text.match(/[가-힣]+\d+/g) ?? [];

/**
 * Returns the words that aren't there as they should be once I undid all that I did. Null where the texts of both had some
 * twice before that.
 */
function undoAll(seed: number): readonly string[] | null {
  const draw = mulberry32(seed);
  const below = (end: number) => Math.floor(draw() * end);
  let count = 0;
  const newWord = (name = '') =>
    `${'가다라마바사'[below(6)]?.repeat(1 + below(3))}${name}${++count}`;
  const mark = ['', '- ', '- [ ] ', '> '][below(4)] ?? '';
  const newLine = (name = '') => `${mark}${newWord(name)} ${newWord(name)}`;
  const begin = Array.from({ length: 3 + below(3) }, () => newLine()).join('\n');
  const people = [new Person(begin), new Person(begin)] as const;
  const [me, other] = people;

  const gestures: readonly ((person: Person, name: string) => void)[] = [
    (person, name) => {
      const { to } = lineOf(person);
      person.edit({ changes: { from: to, insert: ` ${newWord(name)}` }, userEvent: 'input.type' });
    },
    (person, name) => {
      const { to } = lineOf(person);
      person.edit({ changes: { from: to, insert: `\n${newLine(name)}` }, userEvent: 'input.type' });
    },
    (person) => {
      person.dispatch({ selection: { anchor: lineOf(person).from } });
      const move = below(2) === 0 ? moveLinesUp : moveLinesDown;
      const dispatch = ({ changes }: Transaction) =>
        person.edit({ changes, userEvent: 'move.line' });
      move({ state: person.state, dispatch });
    },
    (person) => {
      const { from, to } = lineOf(person);
      const text = `${person.state.sliceDoc(from, to)}\n`;
      if (to === person.state.doc.length) return;
      person.edit({ changes: { from, to: to + 1 }, userEvent: 'delete.cut' });
      if (person === me && below(2) === 0) return;
      person.edit({
        changes: { from: lineOf(person).from, insert: text },
        userEvent: 'input.paste',
      });
    },
  ];
  const lineOf = ({ state: { doc } }: Person) => doc.line(1 + below(doc.lines));

  let site = begin;
  const known = new Map<Person, string>(people.map((person) => [person, begin]));
  const sync = (person: Person) => {
    site = mergeText(known.get(person) ?? '', person.text, site) ?? site;
    known.set(person, site);
    if (site !== person.text) reloadBody(person.view, site);
  };
  for (let round = 0; round < 8; round++) {
    const person = people[below(2)] ?? me;
    if (below(3) === 0) sync(person);
    else gestures[below(gestures.length)]?.(person, person === me ? '나' : '너');
  }
  for (const person of [me, other, me]) sync(person);
  const all = wordsOf(me.text);
  if (new Set(all).size < all.length) return null;
  while (undo(me));
  const left = wordsOf(me.text);
  const others = wordsOf(other.text).filter((word) => word.includes('너'));
  return [...new Set([...wordsOf(begin), ...others, ...left])].filter((word) => {
    const times = left.filter((each) => each === word).length;
    return times !== (word.includes('나') ? 0 : 1);
  });
}

test('who undoes all that he did has what was there and what others wrote, each word once', () => {
  const faults: string[] = [];
  for (let seed = 1; seed <= runs; seed++) {
    const wrong = undoAll(seed);
    if (wrong && wrong.length > 0) faults.push(`${seed}: ${wrong.join(' ')}`);
  }
  if (process.env.STORM_RUNS) console.warn(`${faults.length} of ${runs} texts are wrong`);
  expect(faults.slice(0, 5)).toEqual([]);
});
