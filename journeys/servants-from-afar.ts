import { expect, test } from './set-up/journey';
import { openVault } from './set-up/workspace';

// The desktop has what is missing here.
test.skip(({ place }) => place === 'desktop');

test('without the desktop’s window, the servants’ screens say what is missing', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('볼트');
  const poem = 'Archive/Servant/아리/Poem/밤비.md';
  await folder.write(poem, '비가 온다.\n');
  await openVault(page, vesk, folder);
  const troubles: string[] = [];
  page.on('console', (message) => {
    if (['error', 'warning'].includes(message.type())) troubles.push(message.text());
  });
  page.on('pageerror', (error) => troubles.push(error.message));
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  const stage = page.getByRole('tabpanel', { name: '서번트' });
  const beside = page.getByRole('complementary', { name: '오른쪽 사이드바' });
  for (const room of [stage, beside]) {
    await expect(room).toContainText('로그인하면 PC 의 서번트와 이야기할 수 있어요.');
  }

  // Who the servant is can be written all the same.
  await stage.getByRole('button', { name: '서번트 설정' }).click();
  const name = stage.getByRole('textbox', { name: '이름', exact: true });
  await name.fill('codex');
  await name.press('Enter');
  await expect(stage.getByRole('alert')).toHaveText('‘codex’ 이름을 다른 서번트가 쓰고 있어요.');
  await name.fill('미나');
  await name.press('Enter');
  await expect(stage.getByRole('alert')).toBeHidden();
  // What it wrote goes by its name.
  await expect.poll(() => folder.read(poem.replace('아리', '미나'))).toBe('비가 온다.\n');
  expect(await folder.read(poem)).toBeUndefined();
  // A field that goes while one is writing in it keeps what was written.
  await stage.getByRole('textbox', { name: '캐릭터', exact: true }).fill('안개를 세며 산다.');
  await page.getByRole('button', { name: /^Codex/ }).click();
  await page.getByRole('button', { name: /^미나/ }).click();
  await stage.getByRole('button', { name: '서번트 설정' }).click();
  await expect(stage.getByRole('textbox', { name: '캐릭터', exact: true })).toHaveValue(
    '안개를 세며 산다.',
  );

  // A new one is named at once, and not again when one looks at it later.
  await page.getByRole('button', { name: '새 서번트' }).click();
  await expect(name).toBeFocused();
  await page.keyboard.type('보라');
  await stage.getByRole('button', { name: '대화하기' }).click();
  await expect(stage.getByRole('heading', { name: '보라' })).toBeVisible();
  await stage.getByRole('button', { name: '서번트 설정' }).click();
  await expect(stage.getByRole('button', { name: '대화하기' })).toBeFocused();

  await stage.getByRole('tab', { name: '기억' }).click();
  const memory = stage.getByRole('textbox', { name: '기억 직접 적기' });
  await memory.fill('밤에 집중이 잘 된다');
  await memory.press('Enter');
  await expect(stage.getByRole('textbox', { name: '기억', exact: true })).toHaveValue(
    '밤에 집중이 잘 된다',
  );
  await expect(stage.getByText('뜻 0(데스크톱에서)')).toBeVisible();
  await stage.getByRole('tab', { name: '두뇌' }).click();
  await expect(stage.getByText('두뇌는 데스크톱 앱에서 고를 수 있어요.')).toBeVisible();
  expect(troubles).toEqual([]);
});
