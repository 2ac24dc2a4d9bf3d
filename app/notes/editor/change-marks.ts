import './change-marks.css';

import type { Extension } from '@codemirror/state';
import { EditorView, gutter, GutterMarker, gutters, ViewPlugin } from '@codemirror/view';

import type { LineMark } from '~/base/line-diff';
import { parseFrontMatter } from '~/grammar/front-matter';
import { readVaultText } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';
import { versionsStore } from '~/vault/versions/version-log';
import { readVersionText } from '~/vault/versions/version-texts';
import { hashBefore } from '~/vault/versions/working-changes';
import { editorPrefs } from '~/workspace/editor-prefs';

import { changePeek } from './change-peek';
import { changeState, hunkAt, setChangeBase, setPeek } from './change-state';
import { element } from './elements';
import { prefToggle } from './preference-slot';

/** What the last version has of a scroll, without its front matter. */
async function readBase(path: string, session: VaultSession): Promise<string | null> {
  const hash = hashBefore(path);
  const text =
    hash === undefined
      ? (await readVaultText(path, session))?.text
      : await readVersionText(hash, path, session);
  return text === undefined ? null : parseFrontMatter(text).body;
}

/** Compares the text with the last version, and anew when what it is compared with changes. */
const followBase = (path: string, session: VaultSession): Extension =>
  ViewPlugin.define((view) => {
    let latest = 0;
    const load = async () => {
      const own = ++latest;
      const base = await readBase(path, session).catch(() => null);
      if (own !== latest || base === view.state.field(changeState).base) return;
      view.dispatch({ effects: setChangeBase.of(base) });
    };
    let { log } = versionsStore.get();
    let hash = hashBefore(path);
    const stop = versionsStore.subscribe(() => {
      const before = { log, hash };
      ({ log } = versionsStore.get());
      hash = hashBefore(path);
      if (log !== before.log || hash !== before.hash) void load();
    });
    void load();
    return {
      destroy() {
        latest++;
        stop();
      },
    };
  });

class ChangeMarker extends GutterMarker {
  constructor(readonly kind: LineMark) {
    super();
  }

  override toDOM(): HTMLElement {
    return element('span', `vk-qd vk-qd-${this.kind}`);
  }
}

const markers: Readonly<Record<LineMark, GutterMarker>> = {
  add: new ChangeMarker('add'),
  mod: new ChangeMarker('mod'),
  del: new ChangeMarker('del'),
  delTop: new ChangeMarker('delTop'),
};

const markGutter = gutter({
  class: 'vk-qd-gutter',
  lineMarker({ state }, { from }) {
    const kind = state.field(changeState).kinds.get(state.doc.lineAt(from).number);
    return kind ? markers[kind] : null;
  },
  lineMarkerChange: ({ startState, state }) =>
    startState.field(changeState).kinds !== state.field(changeState).kinds,
  domEventHandlers: {
    mousedown(view, { from }) {
      const changes = view.state.field(changeState);
      const hunk = hunkAt(changes, view.state.doc.lineAt(from).number);
      if (hunk === null || !editorPrefs.get().changeMarks) return false;
      view.dispatch({ effects: setPeek.of(hunk === changes.peek ? null : hunk) });
      return true;
    },
  },
});

/** The kit's columns stand beside the text and take no room from it. */
const besideText = EditorView.theme({
  '.cm-gutters': { position: 'absolute', background: 'none', border: 'none' },
  '.cm-gutters-before': { insetInline: 'auto 100%' },
});

/** Marks the lines that differ from the scroll's last version, and shows what stood there. */
export const changeMarks = (path: string, session: VaultSession): Extension => [
  changeState,
  followBase(path, session),
  gutters({ fixed: false }),
  besideText,
  prefToggle('changeMarks', (on) =>
    on ? changePeek(path) : EditorView.editorAttributes.of({ class: 'vk-qd-off' }),
  ),
  markGutter,
];
