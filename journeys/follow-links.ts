import { expect, test } from './set-up/journey';
import { editor, openVault, treeItem } from './set-up/workspace';

const dot = (width: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="9"><path d="M0 0h99v9H0z"/></svg>`;

const files = {
  'README.md': '뿌리의 글\n',
  '점.svg': dot(20),
  'guide/LICENSE': 'MIT\n',
  'guide/README.md': `옆의 글\n${'\n줄\n'.repeat(200)}\n## 쓰는 법 (2판)\n`,
  'guide/code/main.ts': 'export {};\n',
  'guide/그림/점.svg': dot(30),
  'site/learn/시작.md': '사이트의 글\n',
  'guide/길잡이.md': `---

맨 위의 문단

---
![점](그림/%EC%A0%90.svg) ![점](/점.svg)

- [옆](./README.md)
- [뿌리](/README)
- [위](../README.md)
- [사이트](/learn/%EC%8B%9C%EC%9E%91)
- [허가](LICENSE)
- [코드](code/main.ts)
- [폴더](code)
- [주소](example.org/a?b=1)
- [저 절](README.md#쓰는-법-2판)
- [이 절](#마지막-절)
${'\n줄\n'.repeat(200)}
## 마지막 _절_
`,
};

test('links lead where they would in any other program, and leave the folder as it is', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('문서');
  for (const [path, text] of Object.entries(files)) await folder.write(path, text);
  await openVault(page, vesk, folder);
  for (const name of ['site', 'learn', 'guide']) await treeItem(page, name).click();
  const rows = page.getByRole('tree', { name: '폴더' }).getByRole('treeitem');
  await expect(treeItem(page, '길잡이')).toBeVisible();
  const before = await rows.allTextContents();

  const press = async (link: string) => {
    await treeItem(page, '길잡이').click();
    await editor(page).getByText(link, { exact: true }).click();
  };
  await treeItem(page, '길잡이').click();
  await expect(editor(page)).toContainText('맨 위의 문단');
  const widths = () =>
    editor(page)
      .getByRole('img', { name: '점' })
      .evaluateAll((dots) => dots.map((each) => each.clientWidth));
  await expect.poll(widths).toEqual([30, 20]);

  for (const [link, text] of [
    ['옆', '옆의 글'],
    ['뿌리', '뿌리의 글'],
    ['위', '뿌리의 글'],
    ['사이트', '사이트의 글'],
  ] as const) {
    await press(link);
    await expect(editor(page)).toContainText(text);
  }
  for (const [link, address] of [
    ['허가', 'LICENSE'],
    ['코드', 'code/main.ts'],
    ['폴더', 'code'],
    ['주소', 'example.org/a?b=1'],
  ] as const) {
    await press(link);
    await expect(
      page.getByText(`Vesk에서 열 수 없어요: ${address}`, { exact: true }),
    ).toBeVisible();
  }
  await press('저 절');
  await expect(editor(page).getByText('쓰는 법 (2판)')).toBeInViewport();
  await press('이 절');
  await expect(editor(page).getByText('마지막')).toBeInViewport();

  // A click on the scroll that is shown already leads back into its text.
  await treeItem(page, '길잡이').click();
  await expect(editor(page)).toBeFocused();

  expect(await rows.allTextContents()).toEqual(before);
  for (const [path, text] of Object.entries(files)) expect(await folder.read(path)).toBe(text);
});
