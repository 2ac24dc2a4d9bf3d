import { EditorState, type TransactionSpec } from '@codemirror/state';
import { expect, test } from 'vitest';

import { diffHunks } from '~/base/line-diff';

import { changeState, setChangeBase } from './change-state';

test.each(['', '하나', '하나\n둘\n셋\n넷\n다섯\n여섯'])(
  'what is typed into %j is compared as if the whole text were',
  (base) => {
    let state = EditorState.create({ doc: base, extensions: changeState });
    const edit = (spec: TransactionSpec) => {
      ({ state } = state.update(spec));
      expect(state.field(changeState).hunks).toEqual(diffHunks(base, state.doc.toString()));
    };
    edit({ effects: setChangeBase.of(base) });
    const type = (line: number, insert: string) => {
      const { from, to, text } = state.doc.line(((line - 1) % state.doc.lines) + 1);
      edit({ changes: { from, to, insert: text } });
      edit({ changes: { from: to, insert } });
      edit({ changes: { from: to, insert: `${insert}!` } });
      edit({ changes: { from: to, to: to + 2 * insert.length + 1 } });
      edit({ changes: { from, to, insert } });
    };
    for (const line of [4, 2, 6, 1, 3, 5, 2]) type(line, `글${line}`);
    edit({ changes: { from: 0, to: state.doc.line(Math.min(2, state.doc.lines)).to } });
    for (const line of [1, 2, 3]) type(line, `말${line}`);
    edit({ changes: { from: 0, to: state.doc.length, insert: base } });
    expect(state.field(changeState).hunks).toEqual([]);
  },
);
