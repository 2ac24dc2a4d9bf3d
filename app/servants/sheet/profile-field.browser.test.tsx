import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { saveProfile } from '~/guild/people/servant-edits';
import { servantById, useServants } from '~/guild/people/servants-file';
import { clearPage, drawPage } from '~/styles/test-page';
import { seeOtherWindow } from '~/ui/test-other-window';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { startJsonFiles } from '~/vault/files/json-file';
import { beginSession, endSession, vaultState } from '~/vault/session';

import { useProfileField } from './profile-field';

function Fields() {
  const [servant] = useServants();
  if (!servant) throw new Error('There are no first servants.');
  const name = useProfileField(servant, 'name', () => undefined);
  const epithet = useProfileField(servant, 'epithet', () => undefined);
  return (
    <>
      <input aria-label="이름" {...name.field} />
      <input aria-label="별칭" {...epithet.field} />
    </>
  );
}

beforeEach(() => {
  const stop = startJsonFiles();
  beginSession(makeMemoryVault({ key: crypto.randomUUID(), files: {} }));
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  drawPage(<Fields />);
  return () => {
    clearPage();
    stop();
    endSession();
  };
});

const id = 'servant_first';
const field = (name: string) => page.getByRole('textbox', { name });

it('takes half a name for none while the user looks at another window', async () => {
  await userEvent.fill(field('이름'), '등대');
  seeOtherWindow();
  await userEvent.keyboard('섬');
  expect(servantById(id)?.name).toBe('아리');
  await userEvent.tab();
  await expect.poll(() => servantById(id)?.name).toBe('등대섬');
});

it('leaves what another device wrote since the user paused', async () => {
  await userEvent.fill(field('별칭'), '기술자');
  await expect.poll(() => servantById(id)?.epithet).toBe('기술자');
  await saveProfile(id, { epithet: '파수꾼' });
  await expect.element(field('별칭')).toHaveValue('파수꾼');
  await userEvent.click(field('이름'));
  await expect.element(field('별칭')).toHaveValue('파수꾼');
  expect(servantById(id)?.epithet).toBe('파수꾼');
});
