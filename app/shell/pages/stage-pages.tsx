import { createElement, type ReactNode } from 'react';

import { RailIcon } from '~/ui/icon';
import { expectedScreen, lazyScreen, type LazyScreen } from '~/ui/lazy-screen';
import { stageById, type StageId } from '~/workspace/stages';

import { useSidePhase } from '../frame/side-phase';
import { ScrollsSide } from '../home/scrolls-side';

import './stage-pages.css';

interface StageScreens {
  /** The left sidebar while the stage is current. Needs an open vault. */
  readonly side?: ReactNode;
  /** The stage's tab. The scrolls have none: their tabs are the files. */
  readonly page?: LazyScreen<object>;
  /** The page doesn't say where one is: those who listen hear it first. */
  readonly isUntitled?: true;
}

// Stages beside the scrolls are downloads of their own.
const QuestBook = expectedScreen(() =>
  import('~/notes/book/quest-book').then((file) => file.QuestBook),
);
const QuestBookSidebar = expectedScreen(() =>
  import('~/notes/book/book-side').then((file) => file.QuestBookSidebar),
);

const CalendarPage = expectedScreen(() =>
  import('~/notes/calendar/calendar-page').then((file) => file.CalendarPage),
);
const CalendarSidebar = expectedScreen(() =>
  import('~/notes/calendar/calendar-side').then((file) => file.CalendarSidebar),
);

const ServantRoomView = expectedScreen(() =>
  import('~/servants/room-view').then((file) => file.ServantRoomView),
);
const ServantsSidebar = expectedScreen(() =>
  import('~/servants/servants-side').then((file) => file.ServantsSidebar),
);

const MarketView = lazyScreen(() =>
  import('~/market/view/market-view').then((file) => file.MarketView),
);
const MarketSide = lazyScreen(() =>
  import('~/market/view/market-side').then((file) => file.MarketSide),
);

const FlowView = lazyScreen(() => import('~/flow/stage/flow-view').then((file) => file.FlowView));
const FlowSide = lazyScreen(() => import('~/flow/stage/flow-side').then((file) => file.FlowSide));

const WebView = lazyScreen(() => import('../web/web-view').then((file) => file.WebView));
const WebSide = lazyScreen(() => import('../web/web-side').then((file) => file.WebSide));

const stageScreens: Readonly<Record<StageId, StageScreens>> = {
  book: { side: <QuestBookSidebar />, page: QuestBook },
  calendar: { side: <CalendarSidebar />, page: CalendarPage },
  scroll: { side: <ScrollsSide /> },
  servants: { side: <ServantsSidebar />, page: ServantRoomView, isUntitled: true },
  market: { side: <MarketSide />, page: MarketView, isUntitled: true },
  flow: { side: <FlowSide />, page: FlowView, isUntitled: true },
  web: { side: <WebSide />, page: WebView, isUntitled: true },
};

/** What the left sidebar holds for a stage. */
export function StageSide({ id }: { readonly id: StageId }) {
  const phase = useSidePhase();
  if (phase === 'ready') return stageScreens[id].side;
  const name = stageById(id)?.name ?? '';
  return (
    <>
      <header className="vk-side-head">
        <h2>{name}</h2>
      </header>
      {phase === 'opening' ? (
        <p className="vk-wait vk-side-note">볼트를 여는 중…</p>
      ) : (
        <p className="vk-empty vk-side-note">볼트를 열면 {name} 목록이 여기에 보여요.</p>
      )}
    </>
  );
}

/** Fetches the body of a stage's tab ahead of need. */
export function preloadStage(id: string): void {
  const stage = stageById(id);
  if (stage) void stageScreens[stage.id].page?.preload();
}

/** The body of a stage's tab. */
export function StagePage({ id }: { readonly id: string }) {
  const stage = stageById(id);
  const { page, isUntitled } = stage ? stageScreens[stage.id] : {};
  if (page) {
    return (
      <>
        {isUntitled && <h1 className="vk-unseen">{stage?.name}</h1>}
        {createElement(page)}
      </>
    );
  }
  return (
    <div className="vk-stage-gone">
      <RailIcon id={stage?.icon ?? 'scrolls'} size={40} />
      <p className="vk-empty">이 단계는 더는 없어요.</p>
    </div>
  );
}
