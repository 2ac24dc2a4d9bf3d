import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { noAnswer } from '~/base/no-answer';

import {
  makeMemoryVault,
  type MemoryVault,
  type MemoryVaultOptions,
} from '../back-ends/test-memory-vault';
import { tellExternalChange } from '../changes';
import { moveFile } from '../files/moves';
import { beginSession, endSession } from '../session';
import {
  changeDoc,
  closeDoc,
  createDoc,
  editDoc,
  flushAll,
  moveDocs,
  onDocReplaced,
  openDoc,
  replaceDoc,
  saveDoc,
  saveState,
  startDocuments,
  unsavedDocs,
  type DocView,
} from './documents';

const path = 'Notes/하루.md';
let stop: () => void;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  stop = startDocuments();
});

afterEach(() => {
  stop();
  endSession();
  vi.useRealTimers();
});

async function openVault(
  files: MemoryVaultOptions['files'],
  before?: MemoryVaultOptions['before'],
): Promise<MemoryVault> {
  const vault = makeMemoryVault({ files, before });
  const session = beginSession(vault);
  await vault.watch?.((paths) => session.isOpen && tellExternalChange(paths));
  return vault;
}

describe('saving', () => {
  test('a second after the last key the file holds the text, and only what was typed changed', async () => {
    const vault = await openVault({
      [path]: '\uFEFF---\r\n상태: 진행\r\n---\r\n하나\r\n둘\n셋\r\n',
    });
    const view = await openDoc(path);
    expect(view).toMatchObject({
      body: '하나\n둘\n셋\n',
      props: [['상태', '진행']],
      frontLines: 3,
      readOnly: false,
    });

    editDoc(path, '하나\n둘\n셋\n넷', view.session);
    vi.advanceTimersByTime(999);
    expect(saveState.get()).toMatchObject({ pending: 1, saving: false });
    vi.advanceTimersByTime(1);
    await vi.waitFor(() => expect(saveState.get()).toMatchObject({ pending: 0, saving: false }));
    const bytes = await vault.read(path);
    expect(new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes ?? undefined)).toBe(
      '\uFEFF---\r\n상태: 진행\r\n---\r\n하나\r\n둘\n셋\r\n넷',
    );
  });

  test('typing below front matter that ends the file leaves it whole', async () => {
    const vault = await openVault({ [path]: '---\r\n상태: 진행\r\n---' });
    expect(await openDoc(path)).toMatchObject({ body: '', frontLines: 3 });
    editDoc(path, '글');
    await saveDoc(path);
    expect(vault.text(path)).toBe('---\r\n상태: 진행\r\n---\r\n글');
  });

  test('text that can not be saved is kept, told and tried again, even when its tab closed', async () => {
    let full = true;
    const vault = await openVault({ [path]: '하나' }, async (operation) => {
      if (full && operation === 'write') throw new Error('디스크가 가득 찼습니다');
    });
    await openDoc(path);
    editDoc(path, '하나 둘');
    expect(await closeDoc(path)).toBe(false);
    expect(saveState.get()).toMatchObject({ pending: 1, error: '디스크가 가득 찼습니다' });
    expect((await openDoc(path)).body).toBe('하나 둘');
    void closeDoc(path);

    full = false;
    vi.advanceTimersByTime(5_000);
    await vi.waitFor(() => expect(vault.text(path)).toBe('하나 둘'));
    await vi.waitFor(() => expect(saveState.get()).toMatchObject({ pending: 0, error: null }));
  });

  test('a write that reached the file before it failed is not taken for a change by others', async () => {
    let broken = true;
    const vault = await openVault({ [path]: '' });
    const { write } = vault;
    vault.write = async (...args) => {
      await write(...args);
      if (broken) throw noAnswer('연결이 끊겼습니다');
    };
    await openDoc(path);
    editDoc(path, '안녕');
    await saveDoc(path);
    editDoc(path, '');
    broken = false;
    await saveDoc(path);
    expect(vault.text(path)).toBe('');

    broken = true;
    editDoc(path, '안녕');
    await saveDoc(path);
    broken = false;
    editDoc(path, '안녕하세요');
    await saveDoc(path);
    expect(vault.text(path)).toBe('안녕하세요');
  });

  test('what is typed while everything is saved is saved too', async () => {
    const vault = await openVault({ 'a.md': '', 'b.md': '' }, async (operation, written) => {
      if (operation === 'write' && written === 'b.md') editDoc('a.md', 'a, 그리고 더');
    });
    await Promise.all([openDoc('a.md'), openDoc('b.md')]);
    editDoc('a.md', 'a');
    editDoc('b.md', 'b');
    await flushAll();
    expect(unsavedDocs()).toEqual([]);
    expect(vault.text('a.md')).toBe('a, 그리고 더');
  });
});

test('who waits for everything to be saved waits for changes and moves under way', async () => {
  const vault = await openVault({ 'a.md': 'a', 'b.md': 'b' });
  void changeDoc('a.md', (text) => `${text}!`);
  void moveDocs(['b.md'], () => moveFile('b.md', 'c.md'));
  await flushAll();
  endSession();
  expect(vault.paths().map((path) => [path, vault.text(path)])).toEqual([
    ['a.md', 'a!'],
    ['c.md', 'b'],
  ]);
});

describe('changes by others', () => {
  const lines = ['1', '2', '3', '4', '5', '6', '7', '8', '9', ''];

  test('typing and a change elsewhere in the file end up in both file and editor', async () => {
    const vault = await openVault({ [path]: lines.join('\n') });
    const { session } = await openDoc(path);
    const shown = vi.fn();
    onDocReplaced(path, shown, session);
    editDoc(path, lines.with(0, '1 내가').join('\n'));
    vault.outside(path, lines.with(8, '9 남이').join('\n'));
    const both = lines.with(0, '1 내가').with(8, '9 남이').join('\n');
    await vi.waitFor(() => expect(shown).toHaveBeenCalledWith(both, expect.anything(), false));
    await saveDoc(path);
    expect(vault.text(path)).toBe(both);
  });

  test.each([
    ['a sentence is unsaved', ['처음\n다음']],
    ['a word is being deleted', ['처']],
    ['a letter was typed and deleted again', ['처음\nㄷ', '처음\n']],
  ])('a file deleted while %s comes back with all the text', async (_, typed) => {
    const vault = await openVault({ [path]: '처음\n' });
    await openDoc(path);
    for (const text of typed) editDoc(path, text);
    vault.outside(path, null);
    void saveDoc(path);
    // It may be on its way to another name.
    await vi.waitFor(() => expect(vi.advanceTimersByTime(1_000) && vault.text(path)).toBeDefined());
    expect(vault.text(path)).toBe(typed.at(-1));
    expect(await saveDoc(path)).toBe(true);
  });

  test('an editor hears what changed between opening and listening', async () => {
    const vault = await openVault({ [path]: '처음' });
    const { session } = await openDoc(path);
    vault.outside(path, '다음');
    await vi.waitFor(async () => expect((await openDoc(path)).body).toBe('다음'));
    const shown = vi.fn();
    onDocReplaced(path, shown, session);
    await Promise.resolve();
    expect(shown).toHaveBeenCalledWith('다음', expect.objectContaining({ readOnly: false }), false);
  });

  test('a change whose answer was lost shows some seconds later', async () => {
    const vault = await openVault({ [path]: '처음' });
    await openDoc(path);
    const { write } = vault;
    vault.write = async (...args) => {
      await write(...args);
      throw new Error('연결이 끊겼습니다');
    };
    await expect(changeDoc(path, () => '다음')).rejects.toThrow('연결이 끊겼습니다');
    vi.advanceTimersByTime(5_000);
    await vi.waitFor(async () => expect((await openDoc(path)).body).toBe('다음'));
  });

  test('texts that are too different to be joined are both kept', async () => {
    const long = (word: string) =>
      Array.from({ length: 2_500 }, (_, line) => `${word} ${line}`).join('\n');
    const vault = await openVault({ [path]: long('처음') });
    await openDoc(path);
    editDoc(path, long('나'));
    vault.outside(path, long('남'));
    await saveDoc(path);
    expect(vault.text(path)).toBe(long('나'));
    const copy = vault.paths().find((other) => other.startsWith('Notes/하루 (충돌 '));
    expect(copy && vault.text(copy)).toBe(long('남'));
  });

  test('a file that is no UTF-8 opens read-only, and nobody writes over it', async () => {
    const korean = new Uint8Array([0xc7, 0xcf, 0xb7, 0xe7]);
    const vault = await openVault({ [path]: korean, 'b.md': '글' });
    expect(await openDoc(path)).toMatchObject({ readOnly: true, reason: 'not-utf8' });
    editDoc(path, '새 글');
    await saveDoc(path);
    await expect(changeDoc(path, (text) => `${text}!`)).rejects.toThrow('UTF-8');
    await expect(replaceDoc(path, '새 글')).rejects.toThrow('UTF-8');
    expect(await vault.read(path)).toEqual(korean);

    // Turning into one under unsaved typing sets the typing apart.
    await openDoc('b.md');
    editDoc('b.md', '글과 더');
    vault.outside('b.md', korean);
    await saveDoc('b.md');
    expect(await vault.read('b.md')).toEqual(korean);
    const copy = vault.paths().find((other) => other.startsWith('b (충돌 '));
    expect(copy && vault.text(copy)).toBe('글과 더');
  });
});

describe('writers', () => {
  const tick = (quest: string) => (text: string | null) =>
    text?.replace(`[ ] ${quest}`, `[x] ${quest}`) ?? null;

  test('two ticks at once, a change by another program and typing all stay', async () => {
    let disturb = true;
    const vault = await openVault(
      { [path]: '# 퀘스트\n- [ ] 하나\n- [ ] 둘\n\n끝\n' },
      async (operation) => {
        if (operation !== 'write' || !disturb) return;
        disturb = false;
        vault.outside(path, `${vault.text(path)}남이 쓴 줄\n`);
        editDoc(path, '# 퀘스트와 더\n- [ ] 하나\n- [ ] 둘\n\n끝\n');
      },
    );
    await openDoc(path);
    await Promise.all([changeDoc(path, tick('하나')), changeDoc(path, tick('둘'))]);
    await saveDoc(path);
    const all = '# 퀘스트와 더\n- [x] 하나\n- [x] 둘\n\n끝\n남이 쓴 줄\n';
    expect(vault.text(path)).toBe(all);
    expect((await openDoc(path)).body).toBe(all);
  });

  test('a change that finds nothing to do writes nothing', async () => {
    const vault = await openVault({ [path]: '글' });
    expect(await changeDoc(path, () => null)).toBe(false);
    expect(await changeDoc('없다.md', (text) => text)).toBe(false);
    expect(vault.paths()).toEqual([path]);
  });

  test('a new scroll never takes the place of a file, and joins a draft', async () => {
    const vault = await openVault({ [path]: '글' });
    await expect(createDoc(path, '새 글')).rejects.toThrow(`FILE_CHANGED: ${path}`);
    await openDoc('일지.md', { draft: true });
    editDoc('일지.md', '아침');
    await createDoc('일지.md', '## 일정\n');
    await saveDoc('일지.md');
    expect(vault.text('일지.md')).toBe('## 일정\n아침');
  });
});

describe('which file', () => {
  test('a missing scroll can not be typed in, unless it was asked for as a draft', async () => {
    const vault = await openVault({});
    expect(await openDoc(path)).toMatchObject({ missing: true, readOnly: true, body: '' });
    editDoc(path, '글');
    await saveDoc(path);
    expect(vault.paths()).toEqual([]);
    expect(await openDoc(path, { draft: true })).toMatchObject({ missing: false, readOnly: false });
    editDoc(path, '글');
    await saveDoc(path);
    expect(vault.text(path)).toBe('글');
  });

  test('an editor of the vault before reaches nothing in the next one', async () => {
    const first = await openVault({ 'Inbox.md': '첫째' });
    const { session } = await openDoc('Inbox.md');
    editDoc('Inbox.md', '첫째에 쓴 글');
    await flushAll();
    const second = await openVault({ 'Inbox.md': '둘째' });
    expect((await openDoc('Inbox.md')).body).toBe('둘째');
    editDoc('Inbox.md', '늦게 온 글', session);
    await saveDoc('Inbox.md', session);
    await closeDoc('Inbox.md', session);
    await flushAll();
    expect([first.text('Inbox.md'), second.text('Inbox.md')]).toEqual(['첫째에 쓴 글', '둘째']);
  });

  test('typing follows a scroll that moves, and the old path is free for another', async () => {
    const vault = await openVault({ [path]: '글' });
    await openDoc(path);
    editDoc(path, '글, 옮기기 전');
    await moveDocs([path], async () => {
      editDoc(path, '글, 옮기는 동안');
      vi.advanceTimersByTime(1_000);
      await moveFile(path, '새 이름.md');
    });
    editDoc(path, '글, 옮긴 다음');
    await saveDoc('새 이름.md');
    expect(vault.text('새 이름.md')).toBe('글, 옮긴 다음');
    expect(vault.paths()).toEqual(['새 이름.md']);

    await createDoc(path);
    expect((await openDoc(path)).body).toBe('');
    editDoc(path, '다른 글');
    await flushAll();
    expect(vault.text('새 이름.md')).toBe('글, 옮긴 다음');
  });

  describe('while a scroll moves', () => {
    const next = '새 이름.md';

    /** Moves the scroll; `meanwhile` runs when its file is at the new place, and nobody knows yet. */
    async function moveSlowly(vault: MemoryVault, meanwhile: () => void): Promise<void> {
      const { remove } = vault;
      vault.remove = async (...args) => {
        await remove(...args);
        meanwhile();
        vi.advanceTimersByTime(1_000);
        await new Promise(setImmediate);
      };
      await moveDocs([path], () => moveFile(path, next));
    }

    test('nothing is written at the old place', async () => {
      const vault = await openVault({ [path]: '글' });
      await openDoc(path);
      await moveSlowly(vault, () => editDoc(path, '글과 더'));
      await flushAll();
      expect(vault.paths()).toEqual([next]);
      expect(vault.text(next)).toBe('글과 더');
    });

    test('who opens it at the old place gets it at the new one', async () => {
      const vault = await openVault({ [path]: '글' });
      let opening: Promise<DocView> | undefined;
      await moveSlowly(vault, () => {
        opening = openDoc(path);
      });
      expect(await opening).toMatchObject({ path: next, body: '글' });
    });

    test('who has opened it at the new place can type there', async () => {
      const vault = await openVault({ [path]: '글' }, async (operation) => {
        if (operation === 'remove') await openDoc(next);
      });
      await moveSlowly(vault, () => undefined);
      editDoc(next, '글과 더');
      await flushAll();
      expect(vault.text(next)).toBe('글과 더');
    });

    test.each(['open', 'closed', 'not open'])(
      'who is opening it at the new place can type there (%s before)',
      async (before) => {
        const vault = await openVault({ [path]: '글' });
        if (before !== 'not open') await openDoc(path);
        const { read } = vault;
        let answer: (() => void) | undefined;
        vault.read = async (asked) => {
          const bytes = await read(asked);
          if (asked === next && !answer) await new Promise<void>((resolve) => (answer = resolve));
          return bytes;
        };
        let opening: Promise<DocView> | undefined;
        await moveSlowly(vault, () => {
          opening = openDoc(next);
          editDoc(path, '글과 더');
          if (before === 'closed') void closeDoc(path);
        });
        const shown = vi.fn();
        onDocReplaced(next, shown);
        answer?.();
        const body = before === 'not open' ? '글' : '글과 더';
        expect(await opening).toMatchObject({ body });
        expect(shown).toHaveBeenLastCalledWith(body, expect.anything(), false);
        editDoc(next, `${body}, 끝`);
        await flushAll();
        expect(vault.text(next)).toBe(`${body}, 끝`);
      },
    );
  });

  test('a text without a file makes room for a scroll that moves to its path', async () => {
    const vault = await openVault({ [path]: '글' });
    await Promise.all([openDoc(path), openDoc('일지.md', { draft: true })]);
    await moveDocs([path], () => {
      editDoc('일지.md', '아침');
      return moveFile(path, '일지.md');
    });
    await flushAll();
    expect(vault.text('일지.md')).toBe('글');
    expect(new Set(vault.paths().map(vault.text))).toEqual(new Set(['글', '아침']));
  });
});
