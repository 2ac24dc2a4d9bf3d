import { Fragment, useMemo } from 'react';

import type { ModeView } from '~/workspace/mode-registry';
import { focusedGroup, mainGroups, type TabColumn } from '~/workspace/tabs/tab-layout';
import { resizeColumns, resizeGroups, useTabLayout } from '~/workspace/tabs/tabs';

import { GroupPane } from './group-pane';
import { KeptFocus } from './pane-focus';
import { SplitHandle } from './split-handle';
import { shareOf } from './split-sizes';
import './tab-columns.css';
import { moduleTabAdapter } from './tab-faces';

interface ViewsProps {
  /** The views that plug-ins registered. */
  readonly views: readonly ModeView[];
}

/** The main area of an open vault: its groups of tabs in columns. */
export function TabColumns({ views }: ViewsProps) {
  const layout = useTabLayout();
  const adapter = useMemo(() => moduleTabAdapter(views), [views]);
  const focused = focusedGroup(layout);
  const many = mainGroups(layout).length > 1;
  return (
    <div className="vk-columns" data-many={many || undefined}>
      {layout.cols.map((column, index) => (
        <Fragment key={column.id}>
          {index > 0 && (
            <SplitHandle axis="x" index={index} siblings={layout.cols} apply={resizeColumns} />
          )}
          <div className="vk-column" style={{ flexGrow: shareOf(column, layout.cols) }}>
            {column.groups.map((group, row) => (
              <Fragment key={group.id}>
                {row > 0 && <GroupHandle column={column} index={row} />}
                <GroupPane
                  group={group}
                  adapter={adapter}
                  share={shareOf(group, column.groups)}
                  focused={group === focused}
                  many={many}
                />
              </Fragment>
            ))}
          </div>
        </Fragment>
      ))}
      <KeptFocus />
    </div>
  );
}

/** The groups of tabs in the right sidebar. */
export function DockView({ views }: ViewsProps) {
  const { dock } = useTabLayout();
  const adapter = useMemo(() => moduleTabAdapter(views), [views]);
  return dock.groups.map((group, index) => (
    <Fragment key={group.id}>
      {index > 0 && <GroupHandle column={dock} index={index} />}
      <GroupPane group={group} adapter={adapter} share={shareOf(group, dock.groups)} dock />
    </Fragment>
  ));
}

interface GroupHandleProps {
  readonly column: TabColumn;
  readonly index: number;
}

const GroupHandle = ({ column: { id, groups }, index }: GroupHandleProps) => (
  <SplitHandle
    axis="y"
    index={index}
    siblings={groups}
    apply={(sizes) => resizeGroups(id, sizes)}
  />
);
