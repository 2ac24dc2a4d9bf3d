import { makeMemoryVault, type MemoryVault } from '../back-ends/memory-vault';
import { onLeaving, onRename, type Renames } from '../changes';
import { readVaultText, writeVaultText } from '../files/files';
import { startJsonFiles, vaultJsonStore } from '../files/json-file';
import { openVault } from '../opening/open-vault';
import {
  createScroll,
  deleteFolder,
  moveFolderInto,
  moveScrollInto,
  renameFolder,
  renameScroll,
  trashScroll,
} from '../scrolls/scroll-actions';
import { currentSession, endSession, openSession, vaultState, type VaultSession } from '../session';
import {
  changeDoc,
  closeDoc,
  editDoc,
  flushAll,
  onDocReplaced,
  openDoc,
  saveDoc,
  startDocuments,
  unsavedDocs,
} from './documents';
import { makeLuck, pass, vaultInWeather, wait, type Weather } from './storm-weather';
import { StormWords, type Letter } from './storm-words';

/** An editor on the screen. */
interface Editor {
  readonly path: string;
  readonly session: VaultSession;
  /** What it shows; null while the scroll opens. */
  text: string | null;
  stop(): void;
}

const dataPath = '.vesk/data/storm.json';
const dataFile = vaultJsonStore<readonly unknown[]>(
  dataPath,
  (json) => (Array.isArray(json) ? json : []),
  [],
);

const journal = 'Archive/Journal/2025/03/2025-03-05.md';
const folders = ['Notes', 'Area', 'Area/집'];
const names = ['하루', '읽을 것', '생각', '제목 없음'];

const firstFiles = (letter: Letter) => ({
  'Inbox.md': `# 받은 것\n- [ ] ${letter}1\n- [ ] ${letter}2\n`,
  'Notes/하루.md': `${letter}3\n\n${letter}4`,
  'Area/집/생각.md': `- [ ] ${letter}5\r\n${letter}6\r\n`,
});

/** Words that lie in more than one file. */
function doubles(storage: MemoryVault): string[] {
  const places = new Map<string, string>();
  return storage.paths().flatMap((path) =>
    [...new Set(storage.text(path)?.match(/[ab]\d+/g))].flatMap((word) => {
      const other = places.get(word);
      places.set(word, path);
      return other === undefined ? [] : [`${word} is in ${other} and in ${path}`];
    }),
  );
}

/**
 * A person, other programs and the application's own writers work on two vaults at once, in any
 * order, while the storage is slow and fails at times. Returns what is wrong once all is calm again;
 * `log` gets what happened.
 */
export async function runStorm(seed: number, steps: number, log: string[]): Promise<string[]> {
  const luck = makeLuck(seed);
  const words = new StormWords();
  const note = (text: string) => log.push(`${Date.now()} ${text}`);
  const ignore = (error: unknown) => note(`  ${error}`);

  const storages: Readonly<Record<Letter, MemoryVault>> = {
    a: makeMemoryVault({ name: 'a', files: firstFiles('a') }),
    b: makeMemoryVault({ name: 'b', files: firstFiles('b') }),
  };
  const letterOf = (session: VaultSession | null): Letter =>
    session?.key === storages.a.key ? 'a' : 'b';
  const stored = (letter: Letter): string =>
    storages[letter].paths().map(storages[letter].text).join('\n');
  words.keep(stored('a') + stored('b'));

  /** The text with a word more, somewhere. */
  const withWord = (text: string, word: string): string => {
    const lines = text.split('\n');
    const index = luck.below(lines.length);
    if (luck.chance(0.4)) lines[index] = `${lines[index]?.replace('\r', '')} ${word}`;
    else lines.splice(index, 0, luck.chance(0.5) ? `- [ ] ${word}` : word);
    return lines.join('\n');
  };

  // The screen, as editors come and go on it.

  let editors: readonly Editor[] = [];
  const anyEditor = () => luck.pick(editors);
  const anyScroll = () =>
    luck.pick(vaultState.get().files.filter((path) => path.endsWith('.md'))) ?? journal;

  const mount = async (path: string) => {
    const session = openSession();
    if (editors.some((editor) => editor.path === path && editor.session === session)) return;
    const editor: Editor = { path, session, text: null, stop: () => undefined };
    editors = [...editors, editor];
    const view = await openDoc(path, { draft: path === journal }, session).catch(ignore);
    // It takes a moment until the text is drawn and somebody can type.
    await wait(luck.below(20));
    if (!editors.includes(editor)) return;
    if (typeof view !== 'object' || view.readOnly) return unmount(editor);
    note(`shows ${path} ${JSON.stringify(view.body)}`);
    editor.text = view.body;
    const stop = onDocReplaced(path, (body) => (editor.text = body), session);
    editor.stop = stop;
  };
  const unmount = async (editor: Editor) => {
    editors = editors.filter((other) => other !== editor);
    editor.stop();
    await saveDoc(editor.path, editor.session);
  };
  const closeTab = async () => {
    const editor = anyEditor();
    if (!editor) return;
    note(`close ${editor.path}`);
    const closed = closeDoc(editor.path, editor.session);
    if (luck.chance(0.5)) await closed;
    await unmount(editor);
  };
  const type = async () => {
    const editor = anyEditor();
    if (!editor || editor.text === null) return;
    const { path, session } = editor;
    const word = words.next(letterOf(session));
    note(`type ${word} in ${path}`);
    editor.text = withWord(editor.text, word);
    // A vault that was left takes nothing any more, and the other one must not get it.
    if (session.isOpen) words.keep(word);
    if (luck.chance(0.1)) {
      const lines = editor.text.split('\n');
      words.release(lines.splice(luck.below(lines.length), 1).join());
      editor.text = lines.join('\n');
    }
    editDoc(path, editor.text, session);
  };
  const followRenames = (renames: Renames) => {
    for (const editor of editors) {
      const path = renames.get(editor.path);
      if (path === undefined || !editor.session.isOpen) continue;
      queueMicrotask(() => {
        unmount(editor).catch(ignore);
        if (!path.startsWith('.trash/')) mount(path).catch(ignore);
      });
    }
  };

  // Others who write.

  const tick = async () => {
    const path = anyScroll();
    let ticked = '';
    try {
      await changeDoc(path, (text) => {
        words.releaseTick(ticked);
        const quest = luck.pick(text?.match(/\[ \] [ab]\d+/g) ?? []);
        if (text === null || quest === undefined) return null;
        ticked = quest.replace('[ ]', '[x]');
        note(`tick ${ticked} in ${path}`);
        if (words.has(quest.slice(4))) words.keep(ticked);
        return text.replace(/\[ \] [ab]\d+/g, (found) => (found === quest ? ticked : found));
      });
    } catch (error) {
      words.releaseTick(ticked);
      throw error;
    }
  };
  /** A plug-in, for instance, that reads and writes a file by itself. */
  const writeDirectly = async () => {
    const path = anyScroll();
    const session = openSession();
    const found = await readVaultText(path, session);
    if (!found) return;
    const word = words.next(letterOf(session));
    words.keep(word);
    try {
      await writeVaultText(path, withWord(found.text, word), found.hash, session);
    } catch (error) {
      words.release(word);
      // The answer may have been lost; whoever watches the folder sees what is there.
      const storage = storages[letterOf(session)];
      storage.outside(path, storage.text(path) ?? null);
      throw error;
    }
  };
  const updateData = async () => {
    const word = words.next(letterOf(openSession()));
    words.keep(word);
    note(`data ${word}`);
    try {
      await dataFile.update((list) => [...list, word]);
    } catch (error) {
      words.release(word);
      throw error;
    }
  };
  /** Another device's change of the same file, for instance. */
  const updateDataOutside = async () => {
    const storage = storages[letterOf(openSession())];
    const word = words.next(letterOf(openSession()));
    words.keep(word);
    const list: unknown[] = JSON.parse(storage.text(dataPath) ?? '[]');
    storage.outside(dataPath, JSON.stringify([...list, word]));
    note(`outside data ${word}`);
  };
  const changeOutside = async () => {
    // A file that somebody changes on its way is left in both places.
    if (isFair && moves > 0) return;
    const letter = luck.pick<Letter>(['a', 'b']) ?? 'a';
    const storage = storages[letter];
    const path = luck.pick(storage.paths().filter((name) => !name.startsWith('.')));
    if (path === undefined) return;
    const text = storage.text(path) ?? '';
    if (luck.chance(0.1)) {
      note(`outside ${letter}:${path} deleted`);
      words.release(text);
      return storage.outside(path, null);
    }
    const word = words.next(letter);
    words.keep(word);
    storage.outside(path, withWord(text, word));
    note(`outside ${letter}:${path} = ${JSON.stringify(storage.text(path))}`);
  };

  // Scrolls and folders that move.

  let moves = 0;
  const rearrange = async () => {
    const path = anyScroll();
    const folder = luck.pick(folders) ?? '';
    const other = luck.pick(['', ...folders]) ?? '';
    const name = luck.pick(names) ?? '';
    note(`rearrange ${path} ${folder} ${other} ${name}`);
    const move = luck.pick<() => Promise<unknown>>([
      () => createScroll(folder),
      () => renameScroll(path, name),
      () => renameScroll(path, name),
      () => moveScrollInto(path, folder),
      () => trashScroll(path),
      () => renameFolder(folder, name),
      () => moveFolderInto(folder, other),
      async () => luck.chance(0.2) && deleteFolder(folder),
    ]);
    moves++;
    await move?.().finally(() => moves--);
  };

  // Vaults that are left, pages that end.

  // Without failures, and pages that end in the middle, no word may be found in two files either.
  const isFair = luck.chance(0.3);
  let weather: Weather = { slowness: 20, failures: 0, ended: false };
  const changeWeather = async () => {
    weather.slowness = luck.pick([0, 5, 50, 400]) ?? 0;
    weather.failures = isFair ? 0 : (luck.pick([0, 0, 0.05, 0.3]) ?? 0);
    note(`weather ${JSON.stringify(weather)}`);
  };
  const switchVault = async (letter = luck.pick<Letter>(['a', 'b']) ?? 'a') => {
    note(`open ${letter}`);
    await openVault(vaultInWeather(storages[letter], weather, luck, note));
    // Both vaults have tabs of the same paths.
    for (const path of ['Inbox.md', journal]) if (luck.chance(0.7)) mount(path).catch(ignore);
  };
  let letGo = false;
  const askToLeave = async (session: VaultSession) => {
    // A vault that is left in the middle of a move finishes it unheard.
    if (isFair && moves > 0) return false;
    const unsaved = unsavedDocs(session);
    if (unsaved.length > 0) {
      letGo = luck.chance(0.5);
      note(`${unsaved.join()} not saved: ${letGo ? 'let go' : 'stay'}`);
    }
    return unsaved.length === 0 || letGo;
  };
  let session = currentSession();
  const followSession = () => {
    if (session === currentSession()) return;
    if (letGo) words.releaseMissing(letterOf(session), stored(letterOf(session)));
    letGo = false;
    session = currentSession();
    // Editors go late, and may still type.
    for (const editor of editors) void wait(luck.below(1_000)).then(() => unmount(editor));
  };

  const beginPage = () => {
    const stops = [
      startDocuments(),
      startJsonFiles(),
      onRename(followRenames),
      onLeaving(askToLeave),
      vaultState.subscribe(followSession),
    ];
    return () => {
      for (const stop of [...stops, ...editors.map((editor) => editor.stop)]) stop();
      editors = [];
      endSession();
    };
  };
  let endPage = beginPage();
  const reload = async () => {
    note('the page ends');
    const letter = letterOf(currentSession());
    if (luck.chance(0.5)) void flushAll();
    await pass(luck.below(300));
    weather.ended = true;
    words.releaseMissing(letter, stored(letter));
    endPage();
    await pass(2_000);
    weather = { slowness: 20, failures: 0, ended: false };
    endPage = beginPage();
    void switchVault(letter);
    await pass(500);
  };

  const actions: readonly (readonly [share: number, action: () => Promise<void>])[] = [
    [40, type],
    [12, () => mount(luck.chance(0.2) ? journal : anyScroll())],
    [4, closeTab],
    [10, tick],
    [10, changeOutside],
    [4, writeDirectly],
    [4, updateData],
    [1, updateDataOutside],
    [10, rearrange],
    [4, changeWeather],
    [2, switchVault],
  ];
  const deck = actions.flatMap(([share, action]) => Array.from({ length: share }, () => action));

  void switchVault('a');
  await pass(500);
  for (let step = 0; step < steps; step++) {
    if (!isFair && luck.chance(0.006)) await reload();
    // The screen shows a vault once it has files; after a failure, the person opens one again.
    const { phase } = vaultState.get();
    const action = phase === 'ready' ? luck.pick(deck) : phase === 'none' ? switchVault : null;
    // Whoever asked is told of a failure. Here, only what is stored counts.
    action?.().catch(ignore);
    await pass(luck.chance(0.2) ? luck.below(2_000) : luck.below(50));
  }

  Object.assign(weather, { slowness: 0, failures: 0 });
  await pass(20_000);
  const open = storages[letterOf(currentSession())];
  const faults = [
    ...words.faults('a', stored('a')),
    ...words.faults('b', stored('b')),
    ...unsavedDocs().map((path) => `${path} is not saved`),
  ];
  if (isFair) {
    for (const storage of Object.values(storages)) faults.push(...doubles(storage));
    const data: unknown = JSON.parse(open.text(dataPath) ?? '[]');
    if (`${dataFile.store.get()}` !== `${data}`) faults.push('the data shown are not those stored');
  }
  for (const { path, text } of editors) {
    const file = open.text(path)?.replaceAll('\r\n', '\n');
    if (file === undefined || text === null || file === text) continue;
    faults.push(`${path} shows something else than it holds`);
    note(`${path} shows ${JSON.stringify(text)}`);
  }
  endPage();
  await pass(10_000);
  return faults;
}
