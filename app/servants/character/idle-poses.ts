import { isRecord, textOf, textsOf } from '~/base/fields';

/** How a bone is turned, in radians around x, y and z. */
export type Turn = readonly [x: number, y: number, z: number];

/** Turns by the names of a human's bones, as VRM has them. */
type BonePose = Readonly<Record<string, Turn>>;

/** The poses in which a figure stands when nothing happens. */
export interface PoseSet {
  readonly poses: ReadonlyMap<string, BonePose>;
  /** The one that it begins with. */
  readonly rest: string;
  /** What the next one is drawn from. A name stands there more than once to come more often. */
  readonly pool: readonly string[];
  /** Every bone that a pose names. */
  readonly bones: readonly string[];
}

/** The left hand's fingers, the more bent the greater the amount. */
function fingerCurl(curl: number): BonePose {
  const fingers = [
    ['Index', 0.05, 0.8],
    ['Middle', 0, 1],
    ['Ring', -0.04, 1],
    ['Little', -0.08, 1],
  ] as const;
  return {
    ...Object.fromEntries(
      fingers.flatMap(([finger, spread, share]): [string, Turn][] => [
        [`left${finger}Proximal`, [0, spread, -curl * share]],
        [`left${finger}Intermediate`, [0, 0, -1.1 * curl]],
        [`left${finger}Distal`, [0, 0, -0.7 * curl]],
      ]),
    ),
    leftThumbProximal: [0, -0.4 * curl, 0],
    leftThumbDistal: [0, -0.4 * curl, 0],
  };
}

/** The pose with its left side on the right, too. */
export const mirrorLeft = (pose: BonePose): BonePose => ({
  ...pose,
  ...Object.fromEntries(
    Object.entries(pose)
      .filter(([bone]) => bone.startsWith('left'))
      .map(([bone, [x, y, z]]): [string, Turn] => [bone.replace('left', 'right'), [x, -y, -z]]),
  ),
});

/** The weight is on the right leg. */
const legs: BonePose = {
  hips: [0, 0, 0.03],
  spine: [0.02, 0, -0.025],
  leftUpperLeg: [-0.07, 0.04, 0.02],
  leftLowerLeg: [0.16, 0, 0],
  leftFoot: [-0.08, 0, -0.02],
  rightUpperLeg: [0, -0.03, -0.03],
  rightFoot: [0, 0, 0.03],
};
const relaxedArm: BonePose = {
  leftShoulder: [0, 0, -0.04],
  leftUpperArm: [0.04, -0.12, -1.24],
  leftLowerArm: [0, -0.32, 0],
  leftHand: [0, -0.1, -0.06],
};
const forwardArm: BonePose = {
  leftShoulder: [0, 0, -0.05],
  leftUpperArm: [0.1, -0.75, -1.28],
  leftLowerArm: [0, -1.35, 0],
  leftHand: [0, -0.2, -0.12],
};
const relaxedArms = mirrorLeft({ ...relaxedArm, ...fingerCurl(0.32) });
const forwardArms = mirrorLeft({ ...forwardArm, ...fingerCurl(0.45) });
const { leftShoulder: _, ...forwardLeftArm } = forwardArm;

const poseSet = (
  poses: ReadonlyMap<string, BonePose>,
  rest: string,
  pool: readonly string[],
): PoseSet => ({
  poses,
  rest,
  pool,
  bones: [...new Set(Array.from(poses.values(), (pose) => Object.keys(pose)).flat())],
});

/** For models that bring no poses of their own. */
export const usualPoses: PoseSet = poseSet(
  new Map<string, BonePose>([
    ['rest', { ...legs, head: [0, 0, 0.04], ...relaxedArms }],
    ['front', { ...legs, head: [0.04, 0, 0.03], ...forwardArms }],
    [
      'curious',
      {
        ...legs,
        spine: [0.03, -0.05, -0.03],
        head: [0.04, 0.08, 0.14],
        neck: [0, 0.04, 0.04],
        ...relaxedArms,
      },
    ],
    [
      'aside',
      {
        ...legs,
        spine: [0.02, 0.1, -0.025],
        head: [0.02, -0.12, -0.04],
        ...relaxedArms,
        ...forwardLeftArm,
      },
    ],
  ]),
  'rest',
  ['rest', 'rest', 'front', 'curious', 'aside'],
);

/** The poses of a model's own file. Null for a file that names no pose to begin with. */
export function readPoseFile(json: unknown): PoseSet | null {
  if (!isRecord(json) || !isRecord(json.poses)) return null;
  const poses = new Map(
    Object.entries(json.poses).flatMap(([name, pose]): [string, BonePose][] =>
      isRecord(pose) ? [[name, readPose(pose)]] : [],
    ),
  );
  const rest = textOf(json.rest);
  if (!poses.has(rest)) return null;
  const pool = textsOf(json.pool).filter((name) => poses.has(name));
  const others = [...poses.keys()].filter((name) => name !== rest);
  return poseSet(poses, rest, pool.length > 0 ? pool : [rest, rest, ...others]);
}

const readPose = (pose: Readonly<Record<string, unknown>>): BonePose =>
  Object.fromEntries(
    Object.entries(pose).flatMap(([bone, turn]): [string, Turn][] =>
      isTurn(turn) ? [[bone, turn]] : [],
    ),
  );

const isTurn = (value: unknown): value is Turn =>
  Array.isArray(value) && value.length === 3 && value.every(Number.isFinite);

/** Draws another pose than the current one, if there is any. */
export function pickOtherPose(current: string, pool: readonly string[]): string {
  const others = pool.filter((name) => name !== current);
  return others[Math.floor(Math.random() * others.length)] ?? current;
}
