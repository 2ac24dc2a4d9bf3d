import { afterEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';

import { startHeldKeys } from './held-keys';
import { clearPage, drawPage } from '../styles/test-page';

const stop = startHeldKeys();
afterEach(() => {
  stop();
  clearPage();
});

it('lets a held key write only where it went down', async () => {
  drawPage(
    <>
      <button
        type="button"
        onKeyDown={(event) => {
          event.preventDefault();
          document.querySelector('textarea')?.focus();
        }}
      />
      <textarea />
    </>,
  );
  document.querySelector('button')?.focus();
  const scroll = document.querySelector('textarea');
  await userEvent.keyboard('{Enter>4/}');
  expect(document.activeElement).toBe(scroll);
  expect(scroll?.value).toBe('');
  await userEvent.keyboard('{Enter>4/}');
  expect(scroll?.value).toBe('\n\n\n\n');
});
