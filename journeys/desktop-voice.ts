import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from '@playwright/test';

import '~/base/desktop-door';

import { startDesktopShell, type DesktopShell } from './set-up/desktop-shell';
import { expect, test as base } from './set-up/journey';
import { installScriptedEngine } from './set-up/scripted-engine';
import { startScriptedModel, type ScriptedModel } from './set-up/scripted-model';
import { startScriptedVoice, type ScriptedVoice } from './set-up/scripted-voice';
import { openVault } from './set-up/workspace';

interface Voices {
  readonly model: ScriptedModel;
  readonly voice: ScriptedVoice;
  /** What the engine with the Japanese voices was asked. */
  readonly engineLog: () => Promise<readonly string[]>;
  readonly shell: DesktopShell;
  readonly say: (text: string) => Promise<void>;
}

const servant = {
  id: 'ari',
  name: '아리',
  agentId: 'ollama',
  gist: false,
  voice: { voice: 'system', styleId: null, speed: 1, autoSpeak: true },
};

/** The user is with a servant who reads its answers aloud. */
const test = base.extend<{ readonly voices: Voices }>({
  voices: async ({ page }, lend) => {
    const model = await startScriptedModel();
    const voice = await startScriptedVoice();
    const programs = await mkdtemp(join(tmpdir(), 'vesk-engine-'));
    const engine = join(programs, 'engine');
    const engineLog = await installScriptedEngine(engine);
    const shell = await startDesktopShell({
      VESK_MODEL_SERVER: model.address,
      VESK_SPEECH_SERVER: voice.address,
      VESK_AIVIS: engine,
    });
    const folder = shell.makeFolder('내 볼트');
    await folder.write('일기.md', '문장.\n');
    await folder.write(
      '.vesk/settings/vesk-servants-v1.json',
      JSON.stringify({ data: { v: [servant] } }),
    );
    await openVault(page, shell, folder);
    await page.getByRole('button', { name: '서번트', exact: true }).click();
    const field = stage(page).getByRole('textbox', { name: '아리에게 말하기' });
    const say = async (text: string) => {
      await field.fill(text);
      await field.press('Enter');
    };
    await lend({ model, voice, engineLog, shell, say });
    await page.goto('about:blank');
    await shell.close();
    await Promise.all([model.close(), voice.close(), rm(programs, { recursive: true })]);
  },
});

/** The same talk also stands beside the scrolls. */
const stage = (page: Page) => page.getByRole('tabpanel', { name: '서번트' });
const talk = (page: Page) => stage(page).getByRole('log', { name: '대화' });

test('a reply is read aloud: its words, the mouth and the captions follow the voice', async ({
  page,
  voices: { model, voice, shell, say },
}) => {
  const opened = shell.nextWindow();
  await page.evaluate(() => veskDesktop?.captionWindow?.(true));
  const captions = await page.context().newPage();
  await captions.goto(await opened);
  await captions.evaluate(() => {
    const mouths: { readonly at: number; readonly level: number }[] = [];
    Object.assign(globalThis, { mouths });
    veskDesktop?.onState?.(({ topic, value }) => {
      if (topic !== 'servant-mouth') return;
      mouths.push({ at: performance.now(), level: Number(Reflect.get(Object(value), 'level')) });
    });
  });

  const first = '창문을 닫고 와야 하는데 아직 아무도 그러지 않았어.';
  const second = '비가 들이치기 전에 누군가 한 번은 일어나야 하지 않을까 싶은데 말이야.';
  model.answer('방금 한 말]\n비 와?', `[기분:happy] ${first} ${second}`);
  await say('비 와?');
  const reading = stage(page).getByText('읽는 중');
  await expect(reading).toBeVisible();
  await expect(talk(page)).toContainText('창문을 닫고');
  await expect(talk(page)).not.toContainText('그러지 않았어.');
  await expect(captions.getByRole('status')).toContainText('창문을');
  await expect(talk(page)).toContainText('그러지 않았어.');
  expect(voice.texts).toEqual([first, second]);

  // A busy machine leaves out some beats of the mouth, and as many of another clock.
  const beating = page.evaluate(async () => {
    let beats = 0;
    const clock = setInterval(() => beats++, 1000 / 24);
    await new Promise((resolve) => setTimeout(resolve, 2_000));
    clearInterval(clock);
    return beats / 2;
  });
  const perSecond = await captions.evaluate(async () => {
    const mouths: { readonly at: number; readonly level: number }[] = Reflect.get(
      globalThis,
      'mouths',
    );
    mouths.length = 0;
    await new Promise((resolve) => setTimeout(resolve, 2_000));
    return mouths.filter(({ level }) => level > 0.3).length / 2;
  });
  expect(perSecond).toBeGreaterThan(0.85 * (await beating));
  expect(perSecond).toBeLessThan(28);

  await stage(page).getByRole('button', { name: '그만 읽기' }).last().click();
  await expect(reading).toBeHidden();
  await expect(talk(page)).toContainText(second);
  const lastLevel = () =>
    captions.evaluate((): unknown => Reflect.get(globalThis, 'mouths').at(-1).level);
  await expect.poll(lastLevel).toBe(0);
  await captions.close();
});

test('a voice that never answers hides no text, and the next line is heard', async ({
  page,
  voices: { model, voice, say },
}) => {
  voice.hang(true);
  model.answer('방금 한 말]\n들려?', '[기분:shy] 아무 소리도 나지 않아.');
  await say('들려?');
  await expect.poll(() => voice.texts).toEqual(['아무 소리도 나지 않아.']);
  await expect(talk(page)).not.toContainText('아무 소리도');
  await expect(talk(page)).toContainText('아무 소리도 나지 않아.');

  voice.hang(false);
  model.answer('방금 한 말]\n지금은?', '[기분:happy] 이제는 아주 잘 들려, 정말이야.');
  await say('지금은?');
  await expect(stage(page).getByText('읽는 중')).toBeVisible();
});

test('a servant gets a Japanese voice, and its answers are put into Japanese for it', async ({
  page,
  voices: { model, engineLog, shell, say },
}) => {
  await stage(page).getByRole('button', { name: '서번트 설정' }).click();
  await stage(page).getByRole('tab', { name: '목소리' }).click();
  await stage(page)
    .getByRole('button', { name: /^목소리 — / })
    .click();
  await page.getByRole('option', { name: /^일본어 목소리/ }).click();
  const sea = stage(page).getByRole('article').filter({ hasText: '밤바다 낭독회 · 하루카' });
  await sea.getByRole('button', { name: '차분' }).click();
  await sea.getByRole('button', { name: '이 목소리로' }).click();
  await expect(sea).toContainText('사용 중 · 차분');
  await expect(sea.getByRole('button', { name: '차분' })).toBeFocused();

  await stage(page).getByRole('slider', { name: '음 높이' }).press('ArrowRight');
  await stage(page).getByRole('button', { name: '들어 보기' }).click();
  await expect(stage(page).getByRole('button', { name: '멈추기' })).toBeVisible();
  await stage(page).getByRole('button', { name: '대화하기' }).click();

  model.answer('방금 한 말]\n잘 자', '[기분:sad] 벌써 가?');
  model.answer('natural spoken Japanese', ({ prompt }) =>
    prompt.includes('"벌써 가?"') ? '{"speech":"もう行くの？"}' : '',
  );
  await say('잘 자');
  await expect(talk(page)).toContainText('벌써 가?');
  const spoken = async () => (await engineLog()).filter((line) => line.includes('もう行くの'));
  await expect.poll(spoken).toEqual(['POST /audio_query 21 もう行くの？ ']);
  expect((await engineLog()).at(-1)).toContain('"pitchScale":0.01');

  // The engine doesn't outlive Vesk, however that ends.
  await shell.breakDown();
  await expect.poll(async () => (await engineLog()).at(-1)).toBe('ended');
});
