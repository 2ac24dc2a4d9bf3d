import { createStore } from '~/base/store';
import { twoDigits } from '~/grammar/days';
import { Glyph, Icon } from '~/ui/icon';
import { runAction } from '~/ui/run-action';
import { SettingSwitch } from '~/ui/settings-rows';

import { linkFromNode, selectNode, type Board } from '../board/board';
import { dropNode } from '../board/board-edits';
import { leaveBoard } from '../board/board-keys';
import { nodeDrawing } from '../board/instrument-badges';
import { diceDrawing } from '../drawers/drawer-pictures';
import { FlowDrawer, useFlowBack } from '../drawers/flow-drawer';
import { withSigns } from '../harmony/pitch-sets';
import { partValue } from '../playing/device-steps';
import { soundName } from '../playing/sound-name';
import { labStore } from '../song/device-choices';
import { byId, type NodeRecord } from '../song/song-records';
import { isModulator, isPart } from '../tables/device-names';
import { isPitched } from '../tables/instrument-names';
import { LaneRow, PictureLane } from './lane-row';
import type { ShownNode } from './node-lanes';
import { NodeRange } from './node-range';
import { moreLanes, nodeLanes } from './node-settings';
import { saveNodeSound } from './node-wav';
import { changeSound, drawRhythm, editNode } from './panel-edits';
import { PartSections } from './part-panel';
import { RhythmSection } from './step-grid';

import './node-panel.css';

interface NodePanelProps {
  readonly board: Board;
}

/** Everything about the selected node, beside the board. */
export function NodePanel({ board }: NodePanelProps) {
  const { band, hand } = board;
  const opened = hand.use((now) => now.opened);
  const isLinking = hand.use((now) => now.linkFrom !== null);
  const song = band.song.use();
  const lab = labStore.use();
  // With another chord, the node sounds another note.
  band.view.use((view) => view.chord);
  const isHolding = band.view.use((view) => view.held !== null);
  useFlowBack(() => leaveBoard(board), isLinking || isHolding);
  const node = opened === null ? undefined : byId(song, opened);
  if (!node) return null;
  const shown = { board, song, node, lab, plan: band.score.plan };
  const name = panelTitle(board, node);
  return (
    <FlowDrawer
      drawing={nodeDrawing(node)}
      title={name}
      help={name} // long ones are cut
      beside={
        <small>
          {kindWord(node)} {twoDigits(node.id)}
        </small>
      }
      onClose={() => selectNode(board, null)}
      footer={<NodeActions board={board} node={node} />}
    >
      {isPart(node) ? (
        <PartSections board={board} song={song} node={node} />
      ) : (
        <NodeSections {...shown} />
      )}
    </FlowDrawer>
  );
}

const panelTitle = ({ band }: Board, node: NodeRecord): string => {
  const name = withSigns(soundName(band, node));
  return isPart(node) ? `${name} ${withSigns(partValue(band, node).label)}` : name;
};

const kindWord = ({ part }: NodeRecord): string =>
  part === undefined ? '노드' : isModulator(part) ? '조종' : '부품';

interface NodeActionsProps extends NodePanelProps {
  readonly node: NodeRecord;
}

function NodeActions({ board, node: { id, part } }: NodeActionsProps) {
  const isLinking = board.hand.use(({ linkFrom }) => linkFrom === id);
  return (
    <>
      <button
        type="button"
        className="vk-button"
        aria-pressed={isLinking}
        title={
          part === undefined
            ? '누르고 이을 노드를 누른다 — 오른쪽 사각을 끌어도 된다'
            : '누르고 이을 부품을 누른다 — 부품에서 부품으로 이어 사슬을 만든다'
        }
        onClick={() => linkFromNode(board, isLinking ? null : id)}
      >
        <Icon id="link" size={14} />
        잇기
      </button>
      <button
        type="button"
        className="vk-button is-danger"
        title="Del"
        onClick={() => dropNode(board, id)}
      >
        지우기
      </button>
    </>
  );
}

function NodeSections(shown: ShownNode) {
  const { board, song, node } = shown;
  const lanes = nodeLanes(shown);
  return (
    <>
      <RhythmSection board={board} song={song} node={node} label="리듬 — 노드의 4×4 그대로">
        <button
          type="button"
          className="vk-button"
          title="리듬 씨앗의 다른 변형 — 씨앗을 안 쓰면 새로 뽑는다"
          onClick={() => drawRhythm(board, node)}
        >
          <Glyph drawing={diceDrawing} size={16} />
          다른 변형
        </button>
      </RhythmSection>
      <section>
        {lanes.map((lane) => lane.look !== 'pictures' && <LaneRow key={lane.label} lane={lane} />)}
      </section>
      {lanes.map(
        (lane) => lane.look === 'pictures' && <PictureLane key={lane.label} lane={lane} />,
      )}
      <MoreSettings {...shown} />
    </>
  );
}

/** Whoever needs it once needs it for the next node, too. */
const foldStore = createStore(false);

function MoreSettings(shown: ShownNode) {
  const { board, node, lab } = shown;
  const { id, vol, depth = 0.5, rev, arp, mute } = node;
  const sound = isPitched(node) ? '음' : '소리';
  const lanes = moreLanes(shown);
  return (
    <section>
      <details
        open={foldStore.use()}
        onToggle={({ currentTarget }) => foldStore.set(currentTarget.open)}
      >
        <summary>
          <Icon id="chevronRight" size={14} />더 — 칸 수, 음량, {sound} 바꾸기
        </summary>
        {lanes.map((lane) =>
          lane.look === 'pictures' ? (
            <PictureLane key={lane.label} lane={lane} />
          ) : (
            <LaneRow key={lane.label} lane={lane} />
          ),
        )}
        <NodeRange board={board} id={id} label="음량" value={vol} field="vol" />
        <NodeRange board={board} id={id} label="깊이" value={depth} field="depth" />
        <SettingSwitch
          on={rev}
          label="거꾸로"
          onToggle={() => editNode(board, id, { rev: !rev })}
        />
        {lab.arp && isPitched(node) && node.inst !== 'drum' && (
          <SettingSwitch
            on={arp}
            label="아르페지오"
            note="코드 음 셋을 빠르게 돌려 친다"
            onToggle={() => editNode(board, id, { arp: !arp })}
          />
        )}
        <SettingSwitch
          on={mute}
          label="끔"
          note={<kbd>M</kbd>}
          onToggle={() => editNode(board, id, { mute: !mute })}
        />
        <div className="vk-actions">
          <button type="button" className="vk-button" onClick={() => changeSound(board, node)}>
            {sound} 바꾸기
          </button>
          <button
            type="button"
            className="vk-button"
            onClick={() => void runAction('WAV', () => saveNodeSound(board.band, node))}
          >
            <Icon id="download" size={14} />
            WAV
          </button>
        </div>
      </details>
    </section>
  );
}
