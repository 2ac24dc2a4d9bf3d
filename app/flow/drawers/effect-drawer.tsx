import { Glyph } from '~/ui/icon';
import type { Drawing } from '~/ui/icon-drawings';

import { namesIn } from '../composing/table-names';
import { toolName, type HeldTool } from '../playing/held-tool';
import { effectDrawings, partDrawings } from '../tables/device-drawings';
import { boardDevices, boardModulators, partColours, type PartId } from '../tables/device-names';
import { allEffects } from '../tables/effect-names';
import { effectColours, type KindColour } from '../tables/kind-colours';
import { Legend, legendMarks } from './drawer-pictures';
import { DrawerSection, SettingsDrawer, useFlowBack, type DrawerProps } from './flow-drawer';
import { useSettings } from './setting-kinds';

const effects: readonly HeldTool[] = [
  { kind: 'fx', id: 'none' },
  { kind: 'fx', id: 'rev' },
  ...allEffects.flatMap((id): HeldTool[] => (id === 'none' ? [] : [{ kind: 'fx', id }])),
];

const partOf = (id: PartId): HeldTool => ({ kind: 'part', id });

const drawingOf = ({ kind, id }: HeldTool): Drawing =>
  kind === 'part' ? partDrawings[id] : effectDrawings[id];

const colourOf = ({ kind, id }: HeldTool): KindColour =>
  kind === 'part' ? partColours[id] : id === 'rev' ? 'ink-3' : effectColours[id];

/** What can be taken in hand for the board: effects for its nodes, and devices. */
export function EffectDrawer({ band, onClose }: DrawerProps) {
  const held = band.view.use((view) => view.held);
  const hasModulators = useSettings(band, ({ lab }) => lab.ctrl);
  const putDown = () => band.view.set((view) => ({ ...view, held: null }));
  useFlowBack(putDown, held !== null);

  const isHeld = ({ kind, id }: HeldTool) => held?.kind === kind && held.id === id;
  const take = (tool: HeldTool) => {
    band.view.set((view) => ({ ...view, held: isHeld(tool) ? null : tool }));
    onClose();
  };
  const tools = (label: string, list: readonly HeldTool[]) => (
    <div className="vk-options" role="group" aria-label={label}>
      {list.map((tool) => (
        <button
          key={tool.id}
          type="button"
          className="vk-item vk-option"
          style={{ '--hue': `var(--vk-${colourOf(tool)})` }}
          aria-pressed={isHeld(tool)}
          title={
            tool.kind === 'part' ? { ...boardDevices, ...boardModulators }[tool.id].help : undefined
          }
          onClick={() => take(tool)}
        >
          <Glyph drawing={drawingOf(tool)} />
          <span>{toolName(tool)}</span>
        </button>
      ))}
    </div>
  );
  return (
    <SettingsDrawer
      id="fx"
      band={band}
      title="효과"
      help="고르면 손에 든다. 노드를 누르면 효과가 걸리고, Esc 로 내려놓는다"
      onClose={onClose}
      footer={
        held && (
          <>
            <Glyph drawing={drawingOf(held)} />
            <span>
              손에 <b>{toolName(held)}</b>
            </span>
            <button type="button" className="vk-button" onClick={() => take(held)}>
              내려놓기 <kbd>Esc</kbd>
            </button>
          </>
        )
      }
    >
      <DrawerSection title="노드에 거는 효과">
        {tools('노드에 거는 효과', effects)}
        <Legend
          marks={[
            { text: '기호 = 그 효과가 소리에 하는 일', path: legendMarks.wave },
            { text: '고른 뒤 노드를 누르면 걸린다' },
          ]}
        />
      </DrawerSection>
      <DrawerSection title="보드에 두는 장치">
        {tools('보드에 두는 장치', namesIn(boardDevices).map(partOf))}
        <Legend marks={[{ text: '고른 뒤 빈 곳을 누르면 놓이고, 노드에서 선을 끌어 연결한다' }]} />
      </DrawerSection>
      {hasModulators && (
        <DrawerSection title="모듈레이터 (실험)">
          {tools('모듈레이터', namesIn(boardModulators).map(partOf))}
          <Legend marks={[{ text: '노드 음량이나 필터 높이를 자동으로 움직인다' }]} />
        </DrawerSection>
      )}
    </SettingsDrawer>
  );
}
