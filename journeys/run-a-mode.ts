import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, pickVault, runCommand } from './set-up/workspace';

const clock = (time: string) => `
  export default ({ lib, commands, views, statusBar, editor, vault }) => {
    const { EditorView } = lib.codemirror.view;
    commands.add({ name: '시계 보기', run: () => views.open('face') });
    views.add({ id: 'face', name: '벽시계', render: (element) => element.append('지금 ${time}') });
    statusBar.add({ render: (element) => element.append('${time}') });
    editor.add(EditorView.contentAttributes.of({ 'data-time': '${time}' }));
    return () => vault.write('시계.md', '멈춤 ${time}');
  }`;

test('a plug-in runs once the user agrees, follows its files, and stays in its vault', async ({
  page,
  vesk,
}) => {
  const home = vesk.makeFolder('집');
  const work = vesk.makeFolder('일터');
  const script = '.vesk/modes/시계/main.js';
  await home.write('Inbox.md', '집안일\n');
  await home.write('.vesk/modes/시계/manifest.json', '{"name": "벽시계"}');
  await home.write(script, clock('12:00'));
  await work.write('Inbox.md', '업무\n');
  const status = page.getByRole('contentinfo', { name: '상태' });

  await openVault(page, vesk, home);
  await openScroll(page, 'Inbox');
  await page.getByRole('button', { name: '설정', exact: true }).click();
  await page.getByRole('navigation', { name: '설정 쪽' }).getByText('모드').click();
  await page.getByRole('switch', { name: '이 기기에서 모드 실행' }).click();
  await page.getByRole('switch', { name: '벽시계' }).click();
  await page.getByRole('button', { name: '돌리기' }).click();
  await expect(status).toContainText('12:00');
  await expect(editor(page)).toHaveAttribute('data-time', '12:00');

  await home.write(script, clock('13:00'));
  await page.getByRole('button', { name: '다시 읽기' }).click();
  await expect(status).toContainText('13:00');
  await page.keyboard.press('Escape');
  await runCommand(page, '시계 보기');
  await expect(page.getByRole('tabpanel', { name: '벽시계' })).toHaveText('지금 13:00');
  await page.reload();
  await expect(page.getByRole('tabpanel', { name: '벽시계' })).toHaveText('지금 13:00');

  await runCommand(page, '볼트 바꾸기');
  await pickVault(page, work);
  await openScroll(page, 'Inbox');
  await expect(editor(page)).not.toHaveAttribute('data-time');
  await expect(status).not.toContainText('13:00');
  expect(await home.read('시계.md')).toBe('멈춤 13:00');
  expect(await work.read('시계.md')).toBeUndefined();
});
