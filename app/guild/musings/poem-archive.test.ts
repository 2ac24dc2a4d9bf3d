import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { hour } from '~/base/durations';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { showFileList } from '~/vault/files/file-list';
import { startJsonFiles } from '~/vault/files/json-file';
import { moveFile } from '~/vault/files/moves';
import { beginSession, endSession, openSession } from '~/vault/session';

import { legacyArchiveMoves, startPoemArchive } from './poem-archive';
import { pickPoemToRevise, revisePoem } from './poem-revision';
import { addPoem, listPoems, poemsFile, type Poem } from './poems';

const at = new Date(2026, 11, 16, 12).getTime();
const poem = (id: string, fields: Partial<Poem> = {}): Poem => ({
  id,
  servant: 'ari',
  name: '아리',
  at,
  title: '밤비',
  text: '비가 온다\n불을 끈다\n잔다',
  ...fields,
});
const folder = 'Archive/Servant/아리/Poem';

let vault: MemoryVault;
let stops: readonly (() => void)[];
beforeEach(() => {
  stops = [startJsonFiles(), startPoemArchive()];
});
afterEach(() => {
  for (const stop of stops) stop();
  endSession();
});

async function open(files: Readonly<Record<string, string>> = {}): Promise<void> {
  vault = makeMemoryVault({ key: crypto.randomUUID(), files });
  showFileList(beginSession(vault), await vault.list());
}
const save = (...poems: readonly Poem[]) => poemsFile.update((file) => poems.reduce(addPoem, file));
const kept = () =>
  Object.fromEntries(listPoems(poemsFile.store.get()).map((one) => [one.id, one.kept]));

const text = `---
servant: "아리"
date: 2026-12-16
seed: "비가 \\"많이\\" 왔다"
---

# 밤비

비가 온다
불을 끈다
잔다
`;

test('each poem gets a scroll of its own, which is followed where it goes', async () => {
  await open({ [`${folder}/2026-12-16 밤비.md`]: text });
  const seed = '비가 "많이" 왔다';
  await save(poem('known', { seed }), poem('twin'), poem('odd', { title: '?/', kind: 'aphorism' }));
  await vi.waitFor(() =>
    expect(kept()).toEqual({
      known: `${folder}/2026-12-16 밤비.md`,
      twin: `${folder}/2026-12-16 밤비 2.md`,
      odd: 'Archive/Servant/아리/Aphorism/2026-12-16 무제.md',
    }),
  );
  expect(vault.text(`${folder}/2026-12-16 밤비.md`)).toBe(text);
  await moveFile(`${folder}/2026-12-16 밤비 2.md`, '좋아하는 시.md');
  await vi.waitFor(() =>
    expect(vault.text('.vesk/data/servant-poems.json')).toContain('"kept": "좋아하는 시.md"'),
  );
});

test('what older versions kept elsewhere moves, but nothing of the user', async () => {
  const own = { 'Archive/코덱스/Poem/내 시.md': '---\ndate: 2026-12-16\n---\n내가 썼다' };
  await open({
    ...own,
    'Archive/아리/Poem/밤비.md': text,
    'Archive/아리/노트.md': '남는다',
  });
  await vi.waitFor(() => expect(vault.text(`${folder}/밤비.md`)).toBe(text));
  expect(vault.paths()).toContain('Archive/코덱스/Poem/내 시.md');
  expect(vault.paths()).toContain('Archive/아리/노트.md');
});

test.each([
  ['아리', ['Archive/아리/Aphorism/a.md', 'Archive/아리/Poem/a.md'], ['Archive/Servant/아리']],
  ['아리', ['Archive/Servant/아리/Poem/b.md', 'Archive/아리/Poem/a.md'], []],
  ['Journal', ['Archive/Journal/Poem/a.md'], []],
  ['..', ['Archive/Poem/a.md'], []],
])('the old folder of %j with %j goes to %j', (name, files, targets) => {
  expect(legacyArchiveMoves([name], files).map(({ to }) => to)).toEqual(targets);
});

test('an old poem is revised, unless the user has changed it', async () => {
  await open();
  await save(poem('old'));
  await vi.waitFor(() => expect(kept().old).toBeDefined());
  const path = kept().old ?? '';
  const revise = async (line: string, now: number) => {
    const old = pickPoemToRevise('ari', now, 0);
    const revised = `비가 온다\n${line}\n잔다`;
    const better = async () => [{ text: revised, what: '고쳤다' }];
    return old && (await revisePoem(openSession(), old, better, now))?.text;
  };
  expect(await revise('아직', at + 71 * hour)).toBeNull();
  // Without scores, what repeats the fewest names is the best: the old text names the user.
  let now = at;
  for (const line of ['하나', '둘', '셋', '넷']) {
    now += 73 * hour;
    const [last] = listPoems(poemsFile.store.get());
    const named = `${last?.text}\n사용자`;
    await poemsFile.update((file) => addPoem(file, { ...poem('old'), ...last, text: named }));
    vault.outside(path, (vault.text(path) ?? '').replace('\n잔다\n', '\n잔다\n사용자\n'));
    expect(await revise(line, now)).toBe(`비가 온다\n${line}\n잔다`);
  }
  expect(vault.text(path)).toBe(
    '---\nrevised: 4\nservant: "아리"\ndate: 2026-12-16\n---\n\n# 밤비\n\n비가 온다\n넷\n잔다\n',
  );
  const [revised] = listPoems(poemsFile.store.get());
  expect(revised).toMatchObject({ revised: 4, touched: now, text: '비가 온다\n넷\n잔다' });
  expect(revised?.before?.map((before) => before.split('\n')[1])).toEqual(['셋', '둘', '하나']);

  const theirs = (vault.text(path) ?? '').replace('넷', '내가 고친 줄');
  vault.outside(path, theirs);
  now += 73 * hour;
  expect(await revise('다섯', now)).toBeUndefined();
  expect(vault.text(path)).toBe(theirs);
  expect(pickPoemToRevise('ari', now + hour, 0)).toBeNull();
});
