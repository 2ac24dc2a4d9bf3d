import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { LayerHost } from '~/ui/layer-host';

import { openSessionCard } from './work-cards';
import { workList } from './work-link';

afterEach(() => {
  clearPage();
  workList.set([]);
});

test('half a task is there again when the card was closed by mistake', async () => {
  const session = { session: 'one', title: '등대', prompt: '', cwd: '', from: 'cli' } as const;
  const rest = { state: 'waiting', unseen: false, updatedAt: 0, listening: true, queued: 0 };
  workList.set([{ ...session, ...rest }]);
  drawPage(<LayerHost />);
  openSessionCard('one');
  const field = page.getByRole('textbox', { name: '등대에 이어서 시킬 말' });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('저장 슬롯을{Escape}');
  await expect.element(field).not.toBeInTheDocument();
  openSessionCard('one');
  await expect.element(field).toHaveValue('저장 슬롯을');
  await userEvent.keyboard('{Escape}');
});
