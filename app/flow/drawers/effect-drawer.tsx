import { Glyph } from '~/ui/icon';
import type { Drawing } from '~/ui/icon-drawings';

import { namesIn } from '../composing/table-names';
import { toolName, type HeldTool } from '../playing/held-tool';
import { FX_DRAWING, PART_DRAWING } from '../tables/device-drawings';
import { DEVICES, MODULATORS, PART_COLOUR, type PartId } from '../tables/device-names';
import { fxList } from '../tables/effect-names';
import { FX_COLOUR, type KindColour } from '../tables/kind-colours';
import { Legend, MARKS } from './drawer-pictures';
import { DrawerSection, SettingsDrawer, useFlowBack, type DrawerProps } from './flow-drawer';
import { useSettings } from './setting-kinds';

const effects: readonly HeldTool[] = [
  { kind: 'fx', val: 'none' },
  { kind: 'fx', val: 'rev' },
  ...fxList.flatMap((val): HeldTool[] => (val === 'none' ? [] : [{ kind: 'fx', val }])),
];

const partOf = (val: PartId): HeldTool => ({ kind: 'part', val });

const drawingOf = ({ kind, val }: HeldTool): Drawing =>
  kind === 'part' ? PART_DRAWING[val] : FX_DRAWING[val];

const colourOf = ({ kind, val }: HeldTool): KindColour =>
  kind === 'part' ? PART_COLOUR[val] : val === 'rev' ? 'ink-3' : FX_COLOUR[val];

/** What can be taken in hand for the board: effects for its nodes, and devices. */
export function EffectDrawer({ band, onClose }: DrawerProps) {
  const held = band.view.use((view) => view.held);
  const hasModulators = useSettings(band, ({ lab }) => lab.ctrl);
  const putDown = () => band.view.set((view) => ({ ...view, held: null }));
  useFlowBack(putDown, held !== null);

  const isHeld = ({ kind, val }: HeldTool) => held?.kind === kind && held.val === val;
  const take = (tool: HeldTool) => {
    band.view.set((view) => ({ ...view, held: isHeld(tool) ? null : tool }));
    onClose();
  };
  const tools = (label: string, list: readonly HeldTool[]) => (
    <div className="vk-options" role="group" aria-label={label}>
      {list.map((tool) => (
        <button
          key={tool.val}
          type="button"
          className="vk-item vk-option"
          style={{ '--hue': `var(--vk-${colourOf(tool)})` }}
          aria-pressed={isHeld(tool)}
          title={tool.kind === 'part' ? { ...DEVICES, ...MODULATORS }[tool.val].help : undefined}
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
            { text: '기호 = 그 효과가 소리에 하는 일', path: MARKS.wave },
            { text: '고른 뒤 노드를 누르면 걸린다' },
          ]}
        />
      </DrawerSection>
      <DrawerSection title="보드에 두는 장치">
        {tools('보드에 두는 장치', namesIn(DEVICES).map(partOf))}
        <Legend marks={[{ text: '고른 뒤 빈 곳을 누르면 놓이고, 노드에서 선을 끌어 연결한다' }]} />
      </DrawerSection>
      {hasModulators && (
        <DrawerSection title="모듈레이터 (실험)">
          {tools('모듈레이터', namesIn(MODULATORS).map(partOf))}
          <Legend marks={[{ text: '노드 음량이나 필터 높이를 자동으로 움직인다' }]} />
        </DrawerSection>
      )}
    </SettingsDrawer>
  );
}
