import { afterEach, expect, test, vi } from 'vitest';

import { adoptOlderChoices, dialStore, pickStore } from './device-choices';

afterEach(() => localStorage.clear());

test('choices of older versions are taken over, but for those that nothing offers', async () => {
  const dials = { vary: 'core', key: 'fix', bpm: 'flow' };
  localStorage.setItem('vesk-flow-pick-v1', JSON.stringify({ mood: 'cozy', char: 'Rain' }));
  localStorage.setItem('vesk-flow-dial-v1', JSON.stringify(dials));
  adoptOlderChoices();
  expect(pickStore.get()).toEqual({ style: 'dream', mood: 'Rain', count: 12 });
  expect(dialStore.get()).toMatchObject({ vary: 'style', key: 'fix', bpm: 'song', prog: 'flow' });
  await vi.waitFor(() => {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith('vesk-flow-'));
    expect(keys.toSorted()).toEqual(['vesk-flow-dial-v2', 'vesk-flow-pick-v3']);
  });
});
