import { useState, type ReactNode } from 'react';

import { hasMarketBridge } from '~/base/market-door';
import { RailIcon } from '~/ui/icon';
import { useKeptFocus } from '~/ui/kept-focus';

import { disconnectMarket } from '../market-account';
import { useMarketFeed } from '../market-feed';
import { marketLiveStore, marketPrefsStore, portfolioStore } from '../market-stores';
import { changeClass, formatGain, formatPrice } from '../market-text';
import { AccountTables, accountTabs, type AccountTab } from './account-tables';
import { CandleChart } from './candle-chart';
import { CommandBar } from './command-bar';
import { ConnectForm } from './connect-form';
import { MarketPanel, MarketTabs } from './market-panel';
import { NewsList } from './news-list';
import { QuoteStrip } from './quote-strip';
import { OrderTicketForm } from './ticket-form';
import { TradeTape } from './trade-tape';

import './market-view.css';
import './price-colours.css';

/** The market stage: a symbol live, and the paper account that trades it. */
export function MarketView() {
  useMarketFeed();
  // The form and the market take each other's place.
  const place = useKeptFocus<HTMLDivElement>('input, button');
  return (
    <div ref={place} className="vk-market">
      <MarketScreen />
    </div>
  );
}

function MarketScreen() {
  const { connected, error } = marketLiveStore.use();
  if (!hasMarketBridge()) return <StillScreen>시세는 데스크톱 앱에서 볼 수 있어요.</StillScreen>;
  if (connected === null) return error && <StillScreen>{error}</StillScreen>;
  return connected ? <TradingScreen /> : <ConnectForm />;
}

const StillScreen = ({ children }: { readonly children: ReactNode }) => (
  <div className="vk-market-still">
    <RailIcon id="market" size={40} />
    <h2>시세</h2>
    <p>{children}</p>
  </div>
);

function TradingScreen() {
  const { active, frame } = marketPrefsStore.use();
  const quote = marketLiveStore.use(({ quotes }) => quotes.get(active));
  const [tab, setTab] = useState<AccountTab>('positions');
  return (
    <div className="vk-market-grid">
      <CommandBar active={active} />
      {active ? (
        <>
          <QuoteStrip symbol={active} quote={quote} frame={frame} />
          <MarketPanel className="is-chart" title="차트">
            <CandleChart symbol={active} frame={frame} quote={quote} />
          </MarketPanel>
          <MarketPanel className="is-tape" title="체결" side={<small>15분 지연</small>} isText>
            <TradeTape />
          </MarketPanel>
          <MarketPanel className="is-ticket" title="모의 주문" side={<small>{active}</small>}>
            <OrderTicketForm symbol={active} quote={quote} />
          </MarketPanel>
          <MarketPanel className="is-news" title="소식" side={<small>{active}</small>} isText>
            <NewsList />
          </MarketPanel>
          <MarketPanel
            className="is-account"
            title="계좌"
            side={
              <>
                <AccountSum />
                <MarketTabs
                  label="계좌 보기"
                  className="vk-words"
                  options={accountTabs}
                  value={tab}
                  onPick={setTab}
                />
              </>
            }
          >
            <AccountTables tab={tab} />
          </MarketPanel>
        </>
      ) : (
        <p className="vk-empty vk-market-none">
          왼쪽에서 종목을 고르거나 위 명령줄에 종목 기호를 치세요.
        </p>
      )}
      <button
        type="button"
        className="vk-button is-quiet vk-market-off"
        // A failure leaves everything as it is, and the button is still there.
        onClick={() => void disconnectMarket().catch(() => undefined)}
      >
        Alpaca 연결 끊기
      </button>
    </div>
  );
}

function AccountSum() {
  const portfolio = portfolioStore.use();
  if (!portfolio) return null;
  const { equity, lastEquity, cash } = portfolio;
  const change = equity - lastEquity;
  return (
    <small>
      자산 {formatPrice(equity)} <span className={changeClass(change)}>{formatGain(change)}</span> ·
      현금 {formatPrice(cash)}
    </small>
  );
}
