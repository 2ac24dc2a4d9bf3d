import { afterEach, beforeEach, expect, test } from 'vitest';

import { marketLiveStore, orderTicketStore, unknownMarket } from '~/market/market-stores';
import { ticketOf } from '~/market/order-ticket';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession, openSession } from '~/vault/session';

import { defaultServants } from '../people/servant-record';
import { setSense } from '../senses/sense-switches';
import { commandContext } from './command-context';

beforeEach(() => {
  beginSession(makeMemoryVault({ key: crypto.randomUUID() }));
  marketLiveStore.set({ ...unknownMarket, connected: true, quotesAt: Date.now() });
});
afterEach(() => {
  endSession();
  marketLiveStore.set(unknownMarket);
  orderTicketStore.set(new Map());
  setSense('market', true);
});

function order(message: string, more: { via?: 'phone'; game?: string } = {}) {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  const turn = { session: openSession(), servant, message, history: [], now: Date.now(), ...more };
  return commandContext(turn)({});
}

test('a servant fills in the order ticket, where it may', async () => {
  const text = '엔비디아 3주 사줘';
  expect(await order(text, { via: 'phone' })).toEqual({});
  expect(await order(text, { game: '체스' })).toEqual({});
  setSense('market', false);
  expect(await order(text)).toEqual({});
  setSense('market', true);
  expect(await order('회의록 정리해 줘')).toEqual({});
  expect(orderTicketStore.get().size).toBe(0);

  expect(await order(text)).toEqual({ did: expect.stringContaining('"NVDA 3주 시장가 매수"') });
  expect(ticketOf('NVDA')).toMatchObject({ qty: '3', by: defaultServants(0)[0]?.name });

  marketLiveStore.set((live) => ({ ...live, quotesAt: Date.now() - 91_000 }));
  expect(await order(text)).toEqual({
    workFailed: { task: '주문서에 적기', why: expect.stringContaining('열려 있지 않다') },
  });
});
