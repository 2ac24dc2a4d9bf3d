import { namesIn } from '../composing/table-names';
import { nodeKindNames } from '../playing/sound-name';
import { effectDrawings } from '../tables/device-drawings';
import {
  allEffects,
  effectNames,
  layerNames,
  moreEffects,
  type EffectId,
} from '../tables/effect-names';
import { isPitched } from '../tables/instrument-names';
import { divisionColour, effectColours } from '../tables/kind-colours';
import { evenDivisions, tripletDivisions } from '../tables/song-meters';
import { markLanes } from './mark-lanes';
import { kindOf, setNodeKind, type NodeKind } from './node-kind';
import type { Lane, ShownNode } from './node-lanes';
import { editDivision, editLength, editNode, editSound } from './panel-edits';
import { themeLanes, voiceLanes } from './voice-lanes';

/** Everything that is always in sight, from the top down. */
export function nodeLanes(shown: ShownNode): readonly Lane[] {
  const { node, lab } = shown;
  return [
    ...(lab.expr ? markLanes(shown) : []),
    divisionLane(shown),
    ...(isPitched(node) ? [kindLane(shown)] : []),
    ...(node.sing === 'lead' ? themeLanes(shown) : []),
    ...voiceLanes(shown),
    effectLane(shown, '효과', allEffects, 'fx'),
  ];
}

/** What is needed less often. */
export function moreLanes(shown: ShownNode): readonly Lane[] {
  const { node, lab } = shown;
  const hasOctaves =
    isPitched(node) && node.inst !== 'drum' && (node.sing !== undefined || lab.wide);
  return [
    lengthLane(shown),
    ...(lab.depth ? [layerLane(shown)] : []),
    ...(hasOctaves ? [octaveLane(shown)] : []),
    ...(node.inst === 'square' ? [dutyLane(shown)] : []),
    effectLane(shown, '효과 2', secondEffects, 'fx2'),
  ];
}

/** Devices have these settings, too, but no triplets of their own. */
type LaneOfAll = Pick<ShownNode, 'board' | 'node'> & Partial<Pick<ShownNode, 'lab'>>;

const isTriplet = (div: number): boolean => tripletDivisions.some((each) => each === div);

export function divisionLane({ board, node, lab }: LaneOfAll): Lane {
  const triplets = lab?.trip || isTriplet(node.div) ? tripletDivisions : [];
  return {
    label: '박자',
    look: triplets.length > 0 ? 'chips' : 'box',
    chips: [...evenDivisions, ...triplets].map((div) => ({
      text: isTriplet(div) ? `${div}³` : `${div}`,
      help: isTriplet(div) ? `${(div * 2) / 3}분 셋잇단` : `${div}분음표`,
      colour: divisionColour(div),
      isOn: div === node.div,
      choose: () => editDivision(board, node, div),
    })),
  };
}

const kindHelp: Readonly<Partial<Record<NodeKind, string>>> = {
  loop: '짧은 패턴을 되풀이한다',
  lead: '열여섯 마디 선율을 부른다(악절 A, A′, B, A′)',
  chord: '코드를 짚는다 — 분산화음, 컴핑',
  bass: '근음을 받친다',
  pad: '코드를 길게 깐다',
  sect: '브라스 끊어 치기, 스트링 깔개(시티팝)',
  drums: '드럼 세트 — 큰북, 작은북, 하이햇을 갈래대로',
};

const kindLane = ({ board, node }: ShownNode): Lane => ({
  label: '종류',
  look: 'chips',
  chips: namesIn(nodeKindNames).map((kind) => ({
    text: nodeKindNames[kind],
    help: kindHelp[kind],
    isOn: kind === kindOf(node),
    choose: () => setNodeKind(board, node, kind),
  })),
});

const secondEffects: readonly EffectId[] = [
  'none',
  'reverb',
  'delay',
  ...moreEffects.filter((fx) => fx !== 'stutter'),
  'lpf',
  'hpf',
  'bpf',
  'crush',
];

const effectLane = (
  { board, node }: ShownNode,
  label: string,
  effects: readonly EffectId[],
  key: 'fx' | 'fx2',
): Lane => ({
  label,
  look: 'pictures',
  chips: effects.map((fx) => ({
    text: effectNames[fx],
    drawing: effectDrawings[fx],
    colour: effectColours[fx],
    isOn: fx === (node[key] ?? 'none'),
    choose: () =>
      editNode(board, node.id, { [key]: key === 'fx2' && fx === 'none' ? undefined : fx }),
  })),
});

export const lengthLane = ({ board, node }: LaneOfAll): Lane => ({
  label: '칸 수',
  look: 'box',
  chips: [4, 6, 8, 12, 16].map((len) => ({
    text: `${len}`,
    isOn: len === node.len,
    choose: () => editLength(board, node, len),
  })),
});

const layerLane = ({ board, node }: ShownNode): Lane => ({
  label: '층',
  look: 'box',
  chips: ([0, 1, 2] as const).map((layer) => ({
    text: `${layer + 1}`,
    help: layerNames[layer],
    isOn: layer === node.layer,
    choose: () => editNode(board, node.id, { layer }),
  })),
  chosenWords: layerNames[node.layer],
});

const octaveLane = ({ board, node }: ShownNode): Lane => ({
  label: '옥타브',
  look: 'box',
  chips: [-2, -1, 0, 1, 2].map((oct) => ({
    text: oct > 0 ? `+${oct}` : `${oct}`,
    isOn: oct === (node.oct ?? 0),
    choose: () => editNode(board, node.id, { oct: oct || undefined }),
  })),
});

const dutyLane = ({ board, node }: ShownNode): Lane => ({
  label: '듀티',
  look: 'box',
  chips: [0.125, 0.25, 0.5].map((duty) => ({
    text: `${duty * 100}%`,
    isOn: duty === node.duty,
    choose: () => editSound(board, node.id, { duty }),
  })),
});
