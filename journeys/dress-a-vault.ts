import { expect, test } from './set-up/journey';
import { openVault, runCommand } from './set-up/workspace';

const elsewhere = 'https://elsewhere.example';

/** Also tells a server which words are on the page, and what is typed. */
const theme = `
  @import url('${elsewhere}/more.css');
  @font-face { font-family: '먼 글꼴'; src: url('${elsewhere}/letters.woff2'); }
  body { font-family: '먼 글꼴'; }
  .vk-rail {
    --line: 1px /* thin */ solid;
    background: var(--none, rgb(1, 2, 3) url("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>"));
  }
  input[value*='비'] { background: url('${elsewhere}/typed'); }
  @property --sky { syntax: '*'; inherits: true; initial-value: url('${elsewhere}/sky'); }
  html { --pay: none; }
  @media screen {
    html:has([title*='일기']) {
      --pay: url('https:\\/\\/elsewhere.example/pay');
      & main { cursor: image-set('${elsewhere}/diary' 1x), auto; }
    }
  }
  body { background: var(--pay); }
  main { background: var(--sky) !important; }
  .vk-rail { border-image: url('${elsewhere}/frame') 1; }
  @function --sun(--light: url('${elsewhere}/sun')) { result: var(--light); }
  header { background: --sun(); }
  footer { background: var(--none, url('${elsewhere}/end'), url('')) !important; --last: 'data:`;

test('a vault dresses the page, but its style sheets neither load more nor read along', async ({
  page,
  vesk,
}) => {
  const asked: string[] = [];
  await page.route(`${elsewhere}/**`, (route) => {
    asked.push(route.request().url());
    return route.abort();
  });
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '첫 문장.\n');
  await folder.write('.vesk/appearance.json', '{"theme": "먼 밤"}');
  await folder.write('.vesk/themes/먼 밤/theme.css', theme);
  await openVault(page, vesk, folder);
  const rail = page.getByRole('navigation', { name: '단계' });
  await expect(rail).toHaveCSS('background-color', 'rgb(1, 2, 3)');

  await runCommand(page, '출력 보기');
  for (const file of [
    'more.css',
    'letters.woff2',
    'diary',
    'pay',
    'frame',
    'sky',
    'typed',
    'sun',
    'end',
  ]) {
    await expect(page.getByText(`${elsewhere}/${file}`)).toBeVisible();
  }
  await page.keyboard.press('Control+k');
  await page.keyboard.type('비밀');
  await expect(page.getByText('찾는 것이 없어요')).toBeVisible();
  expect(asked).toEqual([]);
});
