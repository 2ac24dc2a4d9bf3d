import { useState, type ReactNode } from 'react';

import { marketErrorText, type BrokerOrder, type MarketPosition } from '~/base/market-door';
import { useKeptFocus } from '~/ui/kept-focus';

import { cancelOrder } from '../market-account';
import { portfolioStore } from '../market-stores';
import {
  changeClass,
  formatChange,
  formatGain,
  formatOrderState,
  formatPrice,
  formatStamp,
} from '../market-text';
import { selectSymbol } from '../watch-list';

import './account-tables.css';

export const accountTabs = [
  { id: 'positions', name: '보유' },
  { id: 'orders', name: '안 끝난 주문' },
  { id: 'recent', name: '끝난 주문' },
] as const;

export type AccountTab = (typeof accountTabs)[number]['id'];

/** What the paper account holds, or its orders. */
export function AccountTables({ tab }: { readonly tab: AccountTab }) {
  const portfolio = portfolioStore.use();
  if (!portfolio) return <p className="vk-empty">계좌를 읽는 중…</p>;
  if (tab === 'positions') return <Positions positions={portfolio.positions} />;
  if (tab === 'orders') return <OpenOrders orders={portfolio.orders} />;
  return <FinishedOrders orders={portfolio.recent} />;
}

function Positions({ positions }: { readonly positions: readonly MarketPosition[] }) {
  if (positions.length === 0) return <p className="vk-empty">보유한 종목이 없어요.</p>;
  return (
    <AccountTable columns={['종목', '수량', '평단', '현재가', '평가액', '손익']}>
      {positions.map(({ symbol, qty, entry, price, value, gain, gainRate }) => (
        <SymbolRow key={symbol} symbol={symbol}>
          <SymbolCell symbol={symbol} />
          <td>{qty}</td>
          <td>{formatPrice(entry)}</td>
          <td>{formatPrice(price)}</td>
          <td>{formatPrice(value)}</td>
          <td className={changeClass(gain)}>
            {formatGain(gain)} ({formatChange(gainRate)})
          </td>
        </SymbolRow>
      ))}
    </AccountTable>
  );
}

interface OrdersProps {
  readonly orders: readonly BrokerOrder[];
}

function OpenOrders({ orders }: OrdersProps) {
  const [error, setError] = useState('');
  const cancel = async (id: string) => {
    setError('');
    try {
      await cancelOrder(id);
    } catch (failure) {
      setError(marketErrorText(failure));
    }
  };
  return (
    <>
      {orders.length === 0 ? (
        <p className="vk-empty">안 끝난 주문이 없어요.</p>
      ) : (
        <AccountTable className="is-orders" columns={[...orderColumns, '상태', '']}>
          {orders.map((order) => (
            <SymbolRow key={order.id} symbol={order.symbol}>
              <OrderCells order={order} />
              <td>{formatOrderState(order)}</td>
              <td>
                <button
                  type="button"
                  className="vk-button"
                  onClick={(event) => {
                    event.stopPropagation();
                    // By the second click of two, the next order may stand here.
                    if (event.detail < 2) void cancel(order.id);
                  }}
                >
                  거두기
                </button>
              </td>
            </SymbolRow>
          ))}
        </AccountTable>
      )}
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
    </>
  );
}

function FinishedOrders({ orders }: OrdersProps) {
  if (orders.length === 0) return <p className="vk-empty">끝난 주문이 없어요.</p>;
  return (
    <AccountTable className="is-orders" columns={[...orderColumns, '체결가', '']}>
      {orders.map((order) => (
        <SymbolRow key={order.id} symbol={order.symbol}>
          <OrderCells order={order} />
          <td>
            {order.filledPrice
              ? `${formatPrice(order.filledPrice)} × ${order.filled}`
              : formatOrderState(order)}
          </td>
          <td />
        </SymbolRow>
      ))}
    </AccountTable>
  );
}

const orderColumns = ['때', '종목', '구분', '주문'];

const OrderCells = ({ order }: { readonly order: BrokerOrder }) => (
  <>
    <td>{formatStamp(order.at)}</td>
    <SymbolCell symbol={order.symbol} />
    <td className={order.side === 'buy' ? 'is-up' : 'is-down'}>
      {order.side === 'buy' ? '매수' : '매도'}
    </td>
    <td>
      {order.qty}주{' '}
      {order.type === 'limit' && order.limitPrice ? formatPrice(order.limitPrice) : '시장가'}
    </td>
  </>
);

interface AccountTableProps {
  readonly className?: string;
  readonly columns: readonly string[];
  readonly children: ReactNode;
}

/** From a row that goes, the focus goes to the symbol of another one. Its button would take back that order, too. */
const AccountTable = ({ className = '', columns, children }: AccountTableProps) => (
  <table
    ref={useKeptFocus<HTMLTableElement>('td > button:not(.vk-button)')}
    className={`vk-account-table ${className}`}
  >
    <thead>
      <tr>
        {columns.map((column) => (
          <th key={column}>{column}</th>
        ))}
      </tr>
    </thead>
    <tbody>{children}</tbody>
  </table>
);

interface SymbolRowProps {
  readonly symbol: string;
  readonly children: ReactNode;
}

/** Shows its symbol wherever it is pressed. The keys do that by the button in its `SymbolCell`. */
const SymbolRow = ({ symbol, children }: SymbolRowProps) => (
  <tr onClick={() => selectSymbol(symbol)}>{children}</tr>
);

const SymbolCell = ({ symbol }: { readonly symbol: string }) => (
  <td>
    <button type="button">
      <b>{symbol}</b>
    </button>
  </td>
);
