import { useState } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { LineField } from './line-field';
import { seeOtherWindow } from './test-other-window';
import { clearPage, drawPage } from '../styles/test-page';

const submitted = vi.fn((text: string) => {
  if (text.includes('/')) throw new Error('이름에 / 는 쓸 수 없어요');
});

/** A field that goes once its text was taken or given up, as that of a tree's row does. */
function RenamedRow() {
  const [naming, setNaming] = useState(true);
  if (!naming) return <p>이름을 바꿨어요</p>;
  return (
    <LineField
      label="이름"
      value="등대섬"
      focused
      submitOnLeave
      onSubmit={(text) => {
        submitted(text);
        setNaming(false);
      }}
      onCancel={() => setNaming(false)}
    />
  );
}

beforeEach(() =>
  drawPage(
    <>
      <RenamedRow />
      <button type="button">다른 곳</button>
    </>,
  ),
);
afterEach(() => {
  submitted.mockClear();
  clearPage();
});

const leave = () => userEvent.click(page.getByRole('button', { name: '다른 곳' }));

it.each([
  ['Enter', () => userEvent.keyboard('전투{Enter}'), [['전투']]],
  ['leaving it', () => userEvent.keyboard('전투').then(leave), [['전투']]],
  ['Escape', () => userEvent.keyboard('전투{Escape}').then(leave), []],
])('submits once, or not at all, after %s', async (_, finish, calls) => {
  await finish();
  await expect.element(page.getByText('이름을 바꿨어요')).toBeVisible();
  expect(submitted.mock.calls).toEqual(calls);
});

it('leaves Enter to the composition of a syllable', async () => {
  const init = { key: 'Enter', isComposing: true, bubbles: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', init));
  expect(submitted).not.toHaveBeenCalled();
});

it('keeps half a name when another window comes to the front for a while', async () => {
  await userEvent.keyboard('전투');
  seeOtherWindow();
  await userEvent.keyboard('기록{Enter}');
  expect(submitted.mock.calls).toEqual([['전투기록']]);
});

it('shows why a text was refused, keeps the focus, and forgets it with the next letter', async () => {
  const field = page.getByLabelText('이름');
  await userEvent.keyboard('등대/섬{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('이름에 / 는 쓸 수 없어요');
  await expect.element(field).toBeInvalid();
  await leave();
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{End}!');
  await expect.element(field).toBeValid();
  await expect.element(field).toHaveValue('등대/섬!');
});
