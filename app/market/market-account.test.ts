import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Fields } from '~/base/fields';

import { brokerAddresses } from '../../hosts/desktop/market/broker-requests';
import { makeMarketBridge } from '../../hosts/desktop/market/market-bridge';
import {
  startBroker,
  type BrokerTrouble,
  type ScriptedBroker,
} from '../../journeys/set-up/scripted-broker';
import { placeOrder } from './market-account';
import { noSentOrder, sentOrderStore } from './market-stores';

let home: string;
let broker: ScriptedBroker;

/** Puts the market of a shell that has just been started before the page. */
async function startShell(keys: ScriptedBroker['keys']): Promise<void> {
  const market = makeMarketBridge({
    addresses: brokerAddresses(broker.address),
    keyFile: join(home, 'keys.json'),
    orderFile: join(home, 'orders.json'),
    folders: [],
  });
  const page = {
    id: '1',
    tell: () => undefined,
    tellAll: () => undefined,
    signal: new AbortController().signal,
    onGone: () => undefined,
    whenDone: async () => undefined,
  };
  const ask = (operation: string, input: Fields = {}) => market.answer(operation, input, page);
  vi.stubGlobal('veskDesktop', { market: ask });
  await ask('connect', { ...keys });
}

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'vesk-orders-'));
  broker = await startBroker();
});

afterEach(async () => {
  vi.unstubAllGlobals();
  sentOrderStore.set(noSentOrder);
  await broker.close();
  await rm(home, { recursive: true });
});

/** An order in the same words, once more: what is wrong by then, and what the ticket tells of it. */
interface Press {
  readonly told: string;
  readonly trouble?: BrokerTrouble;
  /** What happened to the order before meanwhile. */
  readonly meanwhile?: Fields;
  readonly isOtherAccount?: boolean;
}

const placed = { told: '넣었어요 — NVDA 3주 시장가 매수(접수됨).' };
const unheard = {
  trouble: { orders: 'cut', lookUps: 'cut' },
  told: '주문이 들어갔는지 알 수 없어요. 같은 주문을 다시 넣어도 한 번만 들어가니, 잠시 뒤에 다시 넣어 주세요.',
} as const;
const there = (state: string) => ({
  told: `아까 보낸 주문이 이미 들어가 있어요${state}. 새로 넣지 않았어요.`,
});
const refused = {
  trouble: { orders: 'refused' },
  told: '돈이나 주식이 모자라거나 안 끝난 주문이 있어 들어가지 않았어요: insufficient buying power',
} as const;

test.each<[what: string, presses: readonly Press[], orders: number]>([
  ['whose answer breaks off', [{ ...placed, trouble: { orders: 'cut' } }, placed], 2],
  ['of which nothing can be heard', [unheard, unheard, there('(접수됨)'), placed], 2],
  ['that never arrived', [{ ...unheard, trouble: { orders: 'lost' } }, placed], 1],
  [
    'that is found late',
    [
      { ...unheard, trouble: { orders: 'cut', lookUps: 'late' } },
      { ...there(''), trouble: { lookUps: 'late' } },
      placed,
    ],
    2,
  ],
  ['that was filled', [unheard, { ...there('(체결됨)'), meanwhile: { status: 'filled' } }], 1],
  ['that was taken back', [unheard, { ...placed, meanwhile: { status: 'canceled' } }], 2],
  [
    'that was taken back when a part was filled',
    [
      unheard,
      { ...there('(거둠 · 1주 체결)'), meanwhile: { status: 'canceled', filled_qty: '1' } },
    ],
    1,
  ],
  ['answered without content', [{ ...placed, trouble: { orders: 'empty' } }], 1],
  [
    'answered without content, like the question for it',
    [{ ...unheard, trouble: { orders: 'empty', lookUps: 'empty' } }, there('(접수됨)')],
    1,
  ],
  [
    'that is rejected',
    [{ trouble: { orders: 'rejected' }, told: '주문이 들어가지 않았어요(거절됨).' }, placed],
    2,
  ],
  ['that is refused', [{ ...refused, trouble: { orders: 'refused', lookUps: 'cut' } }, placed], 1],
  [
    'that another account refuses meanwhile',
    [unheard, { ...refused, isOtherAccount: true }, there('(접수됨)')],
    1,
  ],
])('the ticket tells of an order %s', async (_what, presses, orders) => {
  const told: string[] = [];
  for (const { trouble, meanwhile, isOtherAccount } of presses) {
    broker.behave();
    if (meanwhile) broker.amendOrder(meanwhile);
    await startShell(isOtherAccount ? broker.otherKeys : broker.keys);
    broker.behave(trouble);
    await placeOrder(
      { symbol: 'NVDA', side: 'buy', qty: 3, type: 'market', limitPrice: null },
      false,
    );
    const { done, error } = sentOrderStore.get();
    told.push(done + error);
  }
  expect(told).toEqual(presses.map((press) => press.told));
  expect(broker.orders).toHaveLength(orders);
});
