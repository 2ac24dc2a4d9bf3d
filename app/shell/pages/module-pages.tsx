import type { ComponentType, ReactNode } from 'react';

import { afterFirstText } from '~/base/first-text';
import { expectedScreen } from '~/ui/lazy-screen';
import { ModeSlot } from '~/ui/mode-slot';
import { modeRegistry } from '~/workspace/mode-registry';
import { isModeModule, type ModuleId, type SideModuleId } from '~/workspace/modules';

/** What stands beside a scroll comes after the scroll. */
const sideScreen = (load: () => Promise<ComponentType>) =>
  expectedScreen(() => afterFirstText().then(load));

const TodayView = sideScreen(() => import('~/notes/today').then((file) => file.TodayView));
const PageSideModule = sideScreen(() => import('./page-side').then((file) => file.PageSideModule));
const SideChat = sideScreen(() => import('~/servants/side-chat').then((file) => file.SideChat));
const PoemsModule = sideScreen(() =>
  import('~/servants/chat/poems-module').then((file) => file.PoemsModule),
);

/** The screens of the built-in modules. */
const modulePages: Readonly<Record<SideModuleId, ReactNode>> = {
  chat: <SideChat />,
  today: <TodayView />,
  page: <PageSideModule />,
  poems: <PoemsModule />,
};

/** The body of a module's tab. */
export const ModuleView = ({ id }: { readonly id: ModuleId }) =>
  isModeModule(id) ? <ModeViewPage id={id} /> : modulePages[id];

/** A screen that a plug-in draws. */
function ModeViewPage({ id }: { readonly id: string }) {
  const view = modeRegistry.use((registry) => registry.views.find((other) => other.id === id));
  if (view) return <ModeSlot render={view.render} owner={view.owner} />;
  return (
    <p className="vk-empty">이 화면을 꽂은 모드가 꺼져 있어요. 설정 → 모드에서 켜면 다시 보여요.</p>
  );
}
