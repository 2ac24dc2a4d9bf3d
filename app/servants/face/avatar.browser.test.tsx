import { afterEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession } from '~/vault/session';

import { ServantAvatar } from './avatar';

afterEach(() => {
  clearPage();
  endSession();
});

it('shows a picture as long as the servant has it, and a drawn face without one', async () => {
  beginSession(makeMemoryVault({ key: 'faces', files: { 'a.png': 'a' } }));
  const servant = { id: 'ari', name: '아리' };
  const picture = page.getByRole('presentation', { includeHidden: true });
  drawPage(<ServantAvatar servant={{ ...servant, avatar: 'a.png' }} />);
  await expect.element(picture).toBeInTheDocument();
  drawPage(<ServantAvatar servant={servant} />);
  expect(document.querySelector('.vk-face')?.textContent).toBe('아');
  expect(picture.elements()).toEqual([]);
});
