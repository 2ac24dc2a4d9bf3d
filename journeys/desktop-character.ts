import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from '@playwright/test';

import '~/base/desktop-door';
import { fieldsOf } from '~/base/fields';

import { startDesktopShell, type DesktopShell } from './set-up/desktop-shell';
import { expect, test as base } from './set-up/journey';
import { smallVrm } from './set-up/small-vrm';
import { openVault } from './set-up/workspace';

const servant = { id: 'servant_first', name: '아리' };

interface Desktop {
  /** The folder of the user's character models. */
  readonly models: string;
  readonly shell: DesktopShell;
}

const test = base.extend<{ readonly desktop: Desktop }>({
  desktop: async ({ page }, lend) => {
    const models = await mkdtemp(join(tmpdir(), 'vesk-models-'));
    const shell = await startDesktopShell({ VESK_MODELS: models });
    const folder = shell.makeFolder('내 볼트');
    await folder.write('일기.md', '문장.\n');
    await openVault(page, shell, folder);
    await lend({ models, shell });
    await page.goto('about:blank');
    await shell.close();
    await rm(models, { recursive: true });
  },
});

/** Puts the servant on the desktop. Its window is see-through, as some shells can make it. */
async function standUp(page: Page, shell: DesktopShell): Promise<Page> {
  const opened = shell.nextWindow();
  await page.evaluate((who) => veskDesktop?.setMascotVisible?.(who, true), servant);
  const figure = await page.context().newPage();
  await figure.addInitScript(() => {
    let desktop: typeof globalThis.veskDesktop;
    Object.defineProperty(globalThis, 'veskDesktop', {
      get: () => desktop,
      set(shell: typeof desktop) {
        desktop = shell && { ...shell, mascotMouse: () => Promise.resolve() };
      },
    });
  });
  await figure.setViewportSize({ width: 1_280, height: 720 });
  await figure.goto(await opened);
  return figure;
}

/** Tells the desktop's windows something, as the voice does. */
const tell = (page: Page, topic: string, value: object) =>
  page.evaluate(([name, told]) => veskDesktop?.publish?.(name, told), [topic, value] as const);

/** The figure's own place in its window. */
const boxOf = async (figure: Page) =>
  (await figure.locator('.vk-mascot-figure').boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };

/** Counts what is drawn around a place of the figure's box, given in shares of it, and how much of it is dark. */
const look = (figure: Page, left: number, top: number, size: number) =>
  figure.evaluate(
    ([x, y, side]) => {
      const box = document.querySelector('.vk-mascot-figure')?.getBoundingClientRect();
      const canvas = document.querySelector('canvas');
      const pen = new OffscreenCanvas(side, side).getContext('2d');
      if (!box || !canvas || !pen) return { drawn: 0, dark: 0 };
      const { left: canvasLeft, top: canvasTop, width } = canvas.getBoundingClientRect();
      const scale = canvas.width / width;
      const at = [box.left - canvasLeft + x * box.width, box.top - canvasTop + y * box.height];
      const [fromX = 0, fromY = 0] = at.map((place) => (place - side / 2) * scale);
      pen.drawImage(canvas, fromX, fromY, side * scale, side * scale, 0, 0, side, side);
      const { data } = pen.getImageData(0, 0, side, side);
      const pixels = Array.from({ length: side * side }, (_, each) => 4 * each);
      const drawn = pixels.filter((pixel) => (data[pixel + 3] ?? 0) > 200);
      return {
        drawn: drawn.length / pixels.length,
        dark: drawn.filter((pixel) => (data[pixel] ?? 0) < 120).length,
      };
    },
    [left, top, size] as const,
  );

test('a servant stands on the desktop, speaks there, and stays where it was put', async ({
  page,
  desktop: { models, shell },
}) => {
  await writeFile(join(models, '상자.vrm'), smallVrm());
  const figure = await standUp(page, shell);
  await expect(figure).toHaveTitle('아리');
  await expect.poll(async () => (await look(figure, 0.5, 0.28, 20)).drawn).toBe(1);
  expect((await look(figure, 0.02, 0.1, 10)).drawn).toBe(0);

  const { dark } = await look(figure, 0.5, 0.12, 80);
  const line = { at: Date.now(), servant: servant.id, name: '아리', text: '창문 닫고 와.' };
  await tell(page, 'servant-speech', { ...line, speaking: true, lipsync: 'level' });
  // The model has no shape but that of an "a".
  const vowel = { aa: 0.1, ih: 0.9, ou: 0, ee: 0, oh: 0 };
  await tell(page, 'servant-mouth', { servant: servant.id, level: 1, vowel });
  await expect(figure.getByText('창문 닫고 와.')).toBeVisible();
  await expect
    .poll(async () => (await look(figure, 0.5, 0.12, 80)).dark)
    .toBeGreaterThan(dark + 60);
  await tell(page, 'servant-speech', { ...line, speaking: false, lipsync: 'none', hide: true });
  await expect(figure.getByText('창문 닫고 와.')).toBeHidden();

  const before = await boxOf(figure);
  const chest = [before.x + before.width * 0.5, before.y + before.height * 0.28] as const;
  await figure.mouse.move(...chest);
  await figure.mouse.down();
  await figure.mouse.move(chest[0] - 400, chest[1] - 100, { steps: 5 });
  await figure.mouse.up();
  const after = await boxOf(figure);
  expect([after.x - before.x, after.y - before.y]).toEqual([-400, -100]);
  await figure.reload();
  await expect.poll(async () => (await look(figure, 0.5, 0.28, 20)).drawn).toBe(1);
  expect(await boxOf(figure)).toEqual(after);

  // Its head has become the servant's face, once.
  const faces = join(shell.home, '내 볼트/.vesk/data/servant-avatars');
  await expect.poll(() => readdir(faces).catch(() => [])).toHaveLength(1);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  await expect(page.locator('.vk-face.is-photo').first()).toBeVisible();
  expect(await readdir(faces)).toHaveLength(1);

  // It comes back with the next start.
  await shell.breakDown();
  await figure.close();
  await shell.startAgain();
  const opened = shell.nextWindow();
  await page.reload();
  expect(await opened).toContain('/workspace/mascot/servant_first?token=');
});

test('a character says what it misses', async ({ page, desktop: { models, shell } }) => {
  const figure = await standUp(page, shell);
  const told: string[] = [];
  figure.on('console', (message) => told.push(message.text()));
  const note = figure.locator('.vk-mascot-note');
  await expect(note).toHaveText('문서/Servant 폴더에 .vrm 이나 Live2D 모델을 넣어 주세요.');

  const puppet = join(models, '인형.model3.json');
  await writeFile(puppet, '{"FileReferences":{"Moc":"인형.moc3"}}');
  await figure.reload();
  await expect(note).toContainText('live2dcubismcore.min.js를 문서/Servant 폴더에 넣어 주세요.');
  expect(told).toEqual([]);

  await rm(puppet);
  await writeFile(join(models, '상자.vrm'), smallVrm({ texture: 'https://example.com/skin.png' }));
  await figure.reload();
  await expect(note).toHaveText('모델 파일이 바깥 주소를 부릅니다.');

  // It comes back with the next start, though nobody has changed the vault's first servants yet.
  await shell.breakDown();
  await figure.close();
  await shell.startAgain();
  const opened = shell.nextWindow();
  await page.reload();
  expect(await opened).toContain('/workspace/mascot/servant_first?token=');
});

test('a character leaves when it is told to, there or in the main window', async ({
  page,
  desktop: { shell },
}) => {
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  await page.getByRole('button', { name: '서번트 설정' }).click();
  const onDesktop = page.getByRole('switch', { name: '바탕화면' });
  /** Only a window that never showed anything else may close itself. */
  const open = async () => {
    const opened = shell.nextWindow();
    await onDesktop.click();
    const address = await opened;
    const [figure] = await Promise.all([
      page.context().waitForEvent('page'),
      page.evaluate((url) => void window.open(url, '_blank', 'popup'), address),
    ]);
    await expect(figure.locator('.vk-mascot-note')).toBeVisible();
    return figure;
  };
  const first = await open();
  await first.getByRole('button', { name: /바탕화면 캐릭터/ }).click({ button: 'right' });
  await first.getByRole('menuitem', { name: '바탕화면에서 내리기' }).click();
  await expect.poll(() => first.isClosed()).toBe(true);
  await expect(onDesktop).not.toBeChecked();

  const second = await open();
  await onDesktop.click();
  await expect.poll(() => second.isClosed()).toBe(true);
});

test('a character moves to music, and the main window hears how fast it is', async ({
  page,
  desktop: { models, shell },
}) => {
  await writeFile(join(models, '상자.vrm'), smallVrm());
  const figure = await standUp(page, shell);
  await expect.poll(async () => (await look(figure, 0.5, 0.28, 20)).drawn).toBe(1);
  await page.evaluate(() => {
    const beats: unknown[] = [];
    Object.assign(globalThis, { beats });
    veskServant?.onEvent(({ event, payload }) => event === 'avatar.beat' && beats.push(payload));
  });
  // The browser's own question can't be answered here: what the user shares is a click track.
  await figure.evaluate(() => {
    navigator.mediaDevices.getDisplayMedia = async () => {
      const context = new AudioContext();
      const { sampleRate } = context;
      const buffer = context.createBuffer(1, sampleRate / 2, sampleRate);
      const samples = buffer.getChannelData(0);
      for (let at = 0; at < sampleRate / 50; at++) samples[at] = Math.random() - 0.5;
      const clicks = new AudioBufferSourceNode(context, { buffer, loop: true });
      const shared = context.createMediaStreamDestination();
      clicks.connect(shared);
      clicks.start();
      Object.assign(globalThis, { heard: shared.stream });
      return shared.stream;
    };
  });
  await figure.getByRole('button', { name: /바탕화면 캐릭터/ }).press('Enter');
  await figure.getByRole('menuitem', { name: '음악에 리듬 타기' }).click();
  const lastBeat = () => page.evaluate((): unknown => Reflect.get(globalThis, 'beats').at(-1));
  // On a busy computer the clicks are heard a little late, now and then.
  const tempo = async () => Math.round(Number(fieldsOf(await lastBeat()).bpm) / 10) * 10;
  await expect.poll(tempo).toBe(120);
  await figure.getByRole('button', { name: /바탕화면 캐릭터/ }).press('Enter');
  await figure.getByRole('menuitem', { name: '음악에 리듬 타기 끄기' }).click();
  await expect.poll(lastBeat).toMatchObject({ active: false });
  expect(await figure.evaluate((): unknown => Reflect.get(globalThis, 'heard').active)).toBe(false);
  await figure.close();
});
