import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault } from './set-up/workspace';

test('no key and no file opens a window of the browser that shows Vesk', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '문장.\n');
  await openVault(page, vesk, folder);
  await openScroll(page, '일기');

  // Without a display the browser opens none, so the events tell whether it would.
  const isWithheld = (press: Record<string, string | boolean>) =>
    page.evaluate(
      (keys) =>
        !document.body.dispatchEvent(
          new KeyboardEvent('keydown', { ...keys, bubbles: true, cancelable: true }),
        ),
      press,
    );
  const inHangul = { key: 'ㅜ', code: 'KeyN' };
  expect(await isWithheld({ ...inHangul, ctrlKey: true })).toBe(true);
  expect(await isWithheld({ key: 'T', code: 'KeyT', ctrlKey: true, shiftKey: true })).toBe(true);
  expect(await isWithheld({ key: 'F1', code: 'F1' })).toBe(true);
  expect(await isWithheld(inHangul)).toBe(false);
  expect(await isWithheld({ key: 'c', code: 'KeyC', ctrlKey: true })).toBe(false);

  const takesFile = (target: Element) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['그림'], '그림.txt'));
    const over = { dataTransfer, bubbles: true, cancelable: true };
    return target.dispatchEvent(new DragEvent('dragover', over));
  };
  expect(await page.getByRole('navigation', { name: '단계' }).evaluate(takesFile)).toBe(false);
  expect(await editor(page).evaluate(takesFile)).toBe(true);
});
