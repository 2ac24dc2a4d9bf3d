import { CrashScreen } from '~/ui/crash-screen';
import { isFileTab } from '~/workspace/tabs/tab-ids';
import type { TabGroup } from '~/workspace/tabs/tab-layout';
import { focusGroup } from '~/workspace/tabs/tabs';

import { ScrollHome } from '../home/scroll-home';
import { SplitDropZone } from './drop-zone';
import './group-pane.css';
import { PaneEditor } from './pane-editor';
import { ScrollStatusLine } from './scroll-status-line';
import type { TabAdapter } from './tab-faces';
import { TabGroupView } from './tab-strip';

interface GroupPaneProps {
  readonly group: TabGroup;
  readonly adapter: TabAdapter;
  /** Its share of the column, from 0 to 1. */
  readonly share: number;
  /** The group in which things open. Never one of the dock. */
  readonly focused?: boolean;
  /** There are other main groups. */
  readonly many?: boolean;
  readonly dock?: boolean;
}

/** One group of tabs: its strip, and what the active one shows. */
export function GroupPane({
  group,
  adapter,
  share,
  focused = false,
  many = false,
  dock = false,
}: GroupPaneProps) {
  const { id, active } = group;
  const label = dock ? '사이드바 칸' : many ? '편집 칸' : undefined;
  return (
    <section
      className={dock ? 'vk-dock' : 'vk-pane'}
      aria-label={label}
      data-current={focused || undefined}
      data-focused={(focused && many) || undefined}
      data-dock={dock || undefined}
      style={{ flexGrow: share }}
      onPointerDownCapture={dock ? undefined : () => focusGroup(id)}
      onKeyDownCapture={dock ? undefined : () => focusGroup(id)}
    >
      <TabGroupView group={group} adapter={adapter} dock={dock} />
      <div
        className={dock ? 'vk-dock-body' : 'vk-sheet'}
        role={active === null ? undefined : 'tabpanel'}
        aria-label={active === null ? undefined : adapter.label(active)}
      >
        <CrashScreen part={active ?? ''}>
          <PaneBody active={active} group={id} focused={focused} adapter={adapter} dock={dock} />
        </CrashScreen>
        <SplitDropZone id={id} dock={dock} />
      </div>
    </section>
  );
}

interface PaneBodyProps {
  readonly active: string | null;
  readonly group: string;
  readonly focused: boolean;
  readonly adapter: TabAdapter;
  readonly dock: boolean;
}

function PaneBody({ active, group, focused, adapter, dock }: PaneBodyProps) {
  if (active === null) {
    if (!dock) return <ScrollHome />;
    return <p className="vk-empty vk-dock-empty">탭을 여기로 끌어 오거나 +&nbsp;로 꽂으세요.</p>;
  }
  if (!isFileTab(active)) return adapter.body(active, dock);
  return (
    <>
      <h1 className="vk-unseen">{adapter.label(active)}</h1>
      <PaneEditor path={active} group={group} focused={focused} />
      <ScrollStatusLine path={active} group={group} focused={focused} />
    </>
  );
}
