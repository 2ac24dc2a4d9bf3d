import type { KindColour } from './kind-colours';

/** The devices of the board. They change what sounds into them. */
export const boardDevices = {
  string: {
    title: '현 울림',
    help: '울림통 — 들어온 소리가 이 자리 음의 현으로 운다. 코드가 바뀌면 따라 조율된다',
  },
  chime: {
    title: '종 울림',
    help: '울림통 — 들어온 소리가 이 자리 음의 풍경(쇠 종)으로 길게 운다. 코드를 따라 조율된다',
  },
  tube: {
    title: '관 울림',
    help: '울림통 — 들어온 소리가 이 자리 음의 빈 관을 지난다. 짧게 울고 숨소리가 남는다',
  },
  echo: {
    title: '딜레이',
    help: '들어온 소리를 되풀이한다 — 위로 올릴수록 짧게(1/16), 아래로 내릴수록 길게(1/2 마디)',
  },
  room: {
    title: '리버브',
    help: '들어온 소리가 방에 번진다 — 위는 밝은 방, 아래는 어두운 방',
  },
  filter: {
    title: '필터',
    help: '이 자리 높이 위를 깎는다 — 리듬 칸을 비우면 박자에 맞춰 열리고 닫힌다',
  },
  ring: {
    title: '링 모듈',
    help: '들어온 소리에 이 자리 음을 곱한다 — 종, 쇠처럼',
  },
  crush: {
    title: '비트크러셔',
    help: '들어온 소리를 계단으로 깎는다 — 아래로 내릴수록 거칠게',
  },
} as const;

/** What moves other nodes instead of sounding. */
export const boardModulators = {
  lfo: {
    title: 'LFO',
    help: '느린 너울 — 위로 올릴수록 빠르게(1마디), 아래로 내릴수록 느리게(16마디) 오르내린다',
  },
  rand: {
    title: '랜덤',
    help: '켜진 칸마다 새 값을 굴린다 — 위로 올릴수록 크게 굴린다',
  },
} as const;

/** Both. */
export const boardParts = { ...boardDevices, ...boardModulators } as const;

export type DeviceId = keyof typeof boardDevices;
type ModulatorId = keyof typeof boardModulators;
export type PartId = DeviceId | ModulatorId;

export const isDevice = (part: string | undefined): part is DeviceId =>
  part !== undefined && Object.hasOwn(boardDevices, part);

export const isModulator = (part: string | undefined): part is ModulatorId =>
  part !== undefined && Object.hasOwn(boardModulators, part);

/** Whether a node is a device or a modulator. Parts make no sound of their own. */
export const isPart = <Node extends { readonly part?: string }>(
  node: Node,
): node is Node & { readonly part: PartId } => isDevice(node.part) || isModulator(node.part);

/** The parts that a part can be exchanged for, itself among them. */
export const partTable = (
  part: PartId,
): Readonly<Partial<Record<PartId, { readonly title: string; readonly help: string }>>> =>
  isModulator(part) ? boardModulators : boardDevices;

export const partColours: Readonly<Record<PartId, KindColour>> = {
  string: 'acc-green',
  chime: 'acc-purple',
  tube: 'ok',
  echo: 'acc-blue',
  room: 'mana',
  filter: 'ink-2',
  ring: 'seal',
  crush: 'acc-rose',
  lfo: 'ok',
  rand: 'acc-purple',
};

/** How many bars the wave of an LFO lasts, from the top of the board to its bottom. */
export const barsOfWave = [1, 2, 4, 8, 16] as const;
