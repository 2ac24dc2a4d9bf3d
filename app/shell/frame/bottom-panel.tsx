import { clearAppLog } from '~/base/app-log';
import { clamp } from '~/base/numbers';
import { Icon } from '~/ui/icon';
import { ResizeHandle } from '~/ui/resize-handle';
import {
  defaultPanelHeight,
  panelTabs,
  shellStore,
  smallestPanelHeight,
  togglePanel,
} from '~/workspace/shell-state';

import { OutputLog } from './output-log';

import './bottom-panel.css';

/** What always stays of the scrolls above the panel. */
const roomAbove = 120;

/** The panel under the scrolls, with what background work has to say. */
export function BottomPanel() {
  const height = shellStore.use((shell) => shell.panelHeight);
  const current = shellStore.use((shell) => shell.panelTab);
  return (
    <section className="vk-panel" aria-label="하단 패널" style={{ height }}>
      <HeightHandle height={height} />
      <header className="vk-words">
        <div className="vk-words" role="tablist" aria-label="하단 패널">
          {panelTabs.map(({ id, name }) => (
            <button
              key={id}
              role="tab"
              aria-selected={id === current}
              onClick={() => shellStore.set((shell) => ({ ...shell, panelTab: id }))}
            >
              {name}
            </button>
          ))}
        </div>
        <button
          className="vk-button is-icon"
          aria-label="출력 지우기"
          title="출력 지우기"
          onClick={clearAppLog}
        >
          <Icon id="trash" />
        </button>
        <button
          className="vk-button is-icon"
          aria-label="패널 닫기"
          title="패널 닫기 (Ctrl+`)"
          onClick={() => togglePanel()}
        >
          <Icon id="x" />
        </button>
      </header>
      <OutputLog />
    </section>
  );
}

function HeightHandle({ height }: { readonly height: number }) {
  const resize = (handle: Element, next: number) => {
    const room = handle.closest('.vk-main')?.clientHeight ?? Infinity;
    const panelHeight = Math.round(clamp(next, smallestPanelHeight, room - roomAbove));
    shellStore.set((shell) => ({ ...shell, panelHeight }));
  };
  return (
    <ResizeHandle
      axis="y"
      onGrab={(handle) => {
        // In a window that has become low it is drawn lower than it was made.
        const drawn = handle.closest<HTMLElement>('.vk-panel')?.offsetHeight ?? height;
        return (travel) => resize(handle, drawn - travel);
      }}
      className="vk-panel-handle"
      aria-label="패널 높이"
      aria-valuenow={height}
      aria-valuemin={smallestPanelHeight}
      title="끌어서 높이 조절 · 두 번 누르면 처음 높이"
      onDoubleClick={({ currentTarget }) => resize(currentTarget, defaultPanelHeight)}
    />
  );
}
