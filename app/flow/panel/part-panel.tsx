import { SettingSwitch } from '~/ui/settings-rows';

import type { Board } from '../board/board';
import { everyStep } from '../composing/step-masks';
import { namesIn } from '../composing/table-names';
import type { PartNode } from '../playing/device-steps';
import type { SongState } from '../song/song-records';
import { boardParts, isModulator, partColours, partTable } from '../tables/device-names';
import { LaneRow } from './lane-row';
import type { Lane } from './node-lanes';
import { NodeRange } from './node-range';
import { divisionLane, lengthLane } from './node-settings';
import { editNode } from './panel-edits';
import { RhythmSection } from './step-grid';

interface PartSectionsProps {
  readonly board: Board;
  readonly song: SongState;
  readonly node: PartNode;
}

/** What can be set of a device or a modulator. */
export function PartSections({ board, song, node }: PartSectionsProps) {
  const { id, part, len, vol, mute } = node;
  return (
    <>
      <p className="vk-part-help">
        {boardParts[part].help}. {wiresText(song, node)}
      </p>
      <RhythmSection board={board} song={song} node={node} label="문 — 켜진 칸에 열린다">
        <button
          type="button"
          className="vk-button"
          title="칸을 다 켠다 — 늘 열려 있다"
          onClick={() => editNode(board, id, { pat: everyStep(len) })}
        >
          늘 열림
        </button>
      </RhythmSection>
      <section>
        <LaneRow lane={partLane(board, node)} />
        <LaneRow lane={divisionLane({ board, node })} />
        <LaneRow lane={lengthLane({ board, node })} />
      </section>
      <section>
        <NodeRange board={board} id={id} label="세기" value={vol} field="vol" />
        <SettingSwitch
          on={mute}
          label="끄기"
          note="끄면 문이 닫힌 채로 있다"
          onToggle={() => editNode(board, id, { mute: !mute })}
        />
      </section>
    </>
  );
}

function wiresText({ links }: SongState, { id, part }: PartNode): string {
  if (isModulator(part)) {
    const count = links.filter(({ type, a }) => type === 'mod' && a === id).length;
    return count > 0
      ? `조종하는 곳 ${count} — 선 가운데에서 휠 = 깊이`
      : '아직 조종하는 곳이 없다 — 오른쪽 사각을 끌어 노드(음량), 거르개(높이), 방(밝기)에 놓는다';
  }
  const count = links.filter(({ type, b }) => type === 'feed' && b === id).length;
  return count > 0
    ? `꽂힌 선 ${count}`
    : '아직 꽂힌 선이 없다 — 노드 오른쪽 사각을 끌어 여기에 놓는다';
}

const partLane = (board: Board, { id, part }: PartNode): Lane => ({
  label: '종류',
  look: 'chips',
  chips: namesIn(partTable(part)).map((other) => ({
    text: boardParts[other].title,
    help: boardParts[other].help,
    colour: partColours[other],
    isOn: other === part,
    choose: () => editNode(board, id, { part: other }),
  })),
});
