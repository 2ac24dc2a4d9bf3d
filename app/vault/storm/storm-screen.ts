import type { Renames } from '../changes';
import { openSession, type VaultSession } from '../session';
import {
  closeDoc,
  editDoc,
  onDocReplaced,
  openDoc,
  saveDoc,
  type DocView,
} from '../documents/documents';
import { wait } from './storm-weather';
import { anyScroll, journal, letterOf, withWord, type StormWorld } from './storm-world';

interface Editor {
  readonly path: string;
  readonly session: VaultSession;
  /** What it shows; null while the scroll opens, and when it can't be written. */
  text: string | null;
  stop(): void;
}

/** The editors of one page, and the person who types in them. */
export class StormScreen {
  readonly #world: StormWorld;
  #editors: readonly Editor[] = [];

  constructor(world: StormWorld) {
    this.#world = world;
  }

  get editors(): readonly Pick<Editor, 'path' | 'text'>[] {
    return this.#editors;
  }

  readonly show = async (path = this.#anyPath()): Promise<void> => {
    const { luck, note, ignore } = this.#world;
    const session = openSession();
    if (this.#editors.some((shown) => shown.path === path && shown.session === session)) return;
    const editor: Editor = { path, session, text: null, stop: () => undefined };
    this.#editors = [...this.#editors, editor];
    const view = await openDoc(path, { draft: path === journal }, session).catch(ignore);
    // It takes a moment until the text is drawn and somebody can type.
    await wait(luck.below(20));
    if (!this.#editors.includes(editor)) return;
    if (!view || view.readOnly) return this.#remove(editor);
    note(`shows ${path} ${JSON.stringify(view.body)}`);
    editor.text = view.body;
    const follow = (body: string, { readOnly }: DocView) => (editor.text = readOnly ? null : body);
    editor.stop = onDocReplaced(path, follow, session);
  };

  readonly type = async (): Promise<void> => {
    const { luck, words, note } = this.#world;
    const editor = luck.pick(this.#editors);
    if (!editor || editor.text === null) return;
    const { path, session } = editor;
    const word = words.next(letterOf(session));
    note(`type ${word} in ${path}`);
    editor.text = withWord(this.#world, editor.text, word);
    // A vault that was left takes nothing any more, and the other one must not get it.
    if (session.isOpen) words.keep(word);
    if (luck.chance(0.1)) {
      const lines = editor.text.split('\n');
      words.release(lines.splice(luck.below(lines.length), 1).join());
      editor.text = lines.join('\n');
    }
    editDoc(path, editor.text, session);
  };

  readonly closeTab = async (): Promise<void> => {
    const { luck, note } = this.#world;
    const editor = luck.pick(this.#editors);
    if (!editor) return;
    note(`close ${editor.path}`);
    const closed = closeDoc(editor.path, editor.session);
    if (luck.chance(0.5)) await closed;
    await this.#remove(editor);
  };

  /** Tabs go with their files; what is in the trash has none. */
  readonly followRenames = (renames: Renames): void => {
    const { ignore } = this.#world;
    for (const editor of this.#editors) {
      const path = renames.get(editor.path);
      if (path === undefined || !editor.session.isOpen) continue;
      queueMicrotask(() => {
        this.#remove(editor).catch(ignore);
        if (!path.startsWith('.trash/')) this.show(path).catch(ignore);
      });
    }
  };

  /** The editors of a vault that was left go a little late, and may still type. */
  leaveVault(): void {
    const { luck, ignore } = this.#world;
    for (const editor of this.#editors) {
      wait(luck.below(1_000))
        .then(() => this.#remove(editor))
        .catch(ignore);
    }
  }

  /** The page is gone, and nobody has saved anything. */
  end(): void {
    for (const editor of this.#editors) editor.stop();
    this.#editors = [];
  }

  #anyPath(): string {
    return this.#world.luck.chance(0.2) ? journal : anyScroll(this.#world);
  }

  async #remove(editor: Editor): Promise<void> {
    this.#editors = this.#editors.filter((other) => other !== editor);
    editor.stop();
    await saveDoc(editor.path, editor.session);
  }
}
