import type { Vault } from '../back-ends/back-end';
import { onLeaving } from '../changes';
import {
  closeDoc,
  editDoc,
  giveUpUnsaved,
  onDocReplaced,
  openDoc,
  startDocuments,
  unsavedDocs,
  type DocView,
} from '../documents/documents';
import { startMoves } from '../files/moves';
import { openVault } from '../opening/open-vault';
import { renameScroll } from '../scrolls/scroll-actions';
import { currentSession, vaultState, type VaultSession } from '../session';

/** A scroll as a person sees it. */
export interface TypingEditor {
  path: string;
  text: string;
  readonly session: VaultSession;
  readonly stop: () => void;
}

/** The application in one page. Every page loads these modules anew, and so has a state of its own. */
export class TypingPage {
  #editors: readonly TypingEditor[] = [];

  constructor() {
    startDocuments();
    startMoves();
    onLeaving(async (session) => unsavedDocs(session).length === 0);
  }

  get editors(): readonly TypingEditor[] {
    return this.#editors.filter(({ session }) => session.isOpen);
  }

  get scrolls(): readonly string[] {
    return vaultState.get().files.filter((path) => !path.includes('충돌'));
  }

  /** The vault that is open by now. */
  get letter(): 'a' | 'b' | null {
    const session = currentSession();
    return session && (session.key.endsWith('b') ? 'b' : 'a');
  }

  get unsaved(): readonly string[] {
    return unsavedDocs();
  }

  open(vault: Vault): Promise<void> {
    return openVault(vault);
  }

  async show(path: string): Promise<void> {
    const session = currentSession();
    if (!session || this.editors.some((editor) => editor.path === path)) return;
    const view = await openDoc(path, {}, session);
    if (view.readOnly || this.editors.some((editor) => editor.path === view.path)) return;
    const follow = (text: string, { path: place }: DocView) => {
      // Two tabs of one scroll become one.
      const isShown = this.editors.some((other) => other !== editor && other.path === place);
      if (isShown) this.#editors = this.#editors.filter((other) => other !== editor);
      Object.assign(editor, { text, path: place });
    };
    const stop = onDocReplaced(view.path, follow, session);
    const editor: TypingEditor = { path: view.path, text: view.body, session, stop };
    this.#editors = [...this.#editors, editor];
  }

  write(editor: TypingEditor, text: string): void {
    editor.text = text;
    editDoc(editor.path, text, editor.session);
  }

  async close(editor: TypingEditor): Promise<void> {
    this.#editors = this.#editors.filter((other) => other !== editor);
    editor.stop();
    await closeDoc(editor.path, editor.session);
  }

  /** The user leaves although this can't be saved. */
  giveUp(): void {
    giveUpUnsaved();
  }

  async rename(path: string, name: string): Promise<void> {
    await renameScroll(path, name);
  }
}
