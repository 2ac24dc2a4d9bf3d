import type { Mood } from '~/guild/heart/moods';

/** How head and upper body are turned, in radians. `lean` is forwards. */
export interface BodyPose {
  readonly yaw: number;
  readonly pitch: number;
  readonly roll: number;
  readonly lean: number;
}

interface JointPose {
  readonly shoulder: number;
  readonly elbow: number;
}

export interface ArmPose {
  readonly left: JointPose;
  readonly right: JointPose;
}

/** What a figure can look like: a servant's moods, and that it makes an answer. */
export type FigureMood = Mood | 'thinking';

export const restingBody: BodyPose = { yaw: 0, pitch: 0, roll: 0, lean: 0 };
const restingJoint: JointPose = { shoulder: 0, elbow: 0 };
export const restingArms: ArmPose = { left: restingJoint, right: restingJoint };

export const mix = (from: number, to: number, share: number): number => from + (to - from) * share;

export const mixBodies = (from: BodyPose, to: BodyPose, share: number): BodyPose => ({
  yaw: mix(from.yaw, to.yaw, share),
  pitch: mix(from.pitch, to.pitch, share),
  roll: mix(from.roll, to.roll, share),
  lean: mix(from.lean, to.lean, share),
});

const mixJoints = (from: JointPose, to: JointPose, share: number): JointPose => ({
  shoulder: mix(from.shoulder, to.shoulder, share),
  elbow: mix(from.elbow, to.elbow, share),
});

export const mixArms = (from: ArmPose, to: ArmPose, share: number): ArmPose => ({
  left: mixJoints(from.left, to.left, share),
  right: mixJoints(from.right, to.right, share),
});

export const sumBodies = (...poses: readonly BodyPose[]): BodyPose =>
  poses.reduce((sum, { yaw, pitch, roll, lean }) => ({
    yaw: sum.yaw + yaw,
    pitch: sum.pitch + pitch,
    roll: sum.roll + roll,
    lean: sum.lean + lean,
  }));

const sumJoints = (one: JointPose, other: JointPose): JointPose => ({
  shoulder: one.shoulder + other.shoulder,
  elbow: one.elbow + other.elbow,
});

export const sumArms = (...poses: readonly ArmPose[]): ArmPose =>
  poses.reduce((sum, { left, right }) => ({
    left: sumJoints(sum.left, left),
    right: sumJoints(sum.right, right),
  }));

const { sin, PI } = Math;
const body = (yaw: number, pitch: number, roll: number, lean: number): BodyPose => ({
  yaw,
  pitch,
  roll,
  lean,
});

const headPoses: Readonly<Partial<Record<FigureMood, (t: number) => BodyPose>>> = {
  happy: (t) => body(0, -0.03, 0.06 + 0.02 * sin(2.2 * t), -0.02),
  excited: (t) => body(0, -0.06 + 0.015 * sin(3.2 * t), 0.08, -0.04),
  sad: () => body(0, 0.16, -0.05, 0.06),
  angry: () => body(0, 0.06, 0, 0.05),
  surprised: () => body(0, -0.1, 0, -0.07),
  shy: () => body(-0.22, 0.09, 0.15, 0.02),
  smug: () => body(0.05, -0.09, -0.08, -0.02),
  flustered: (t) => body(0.07 * sin(1.4 * t), 0.04, 0.06, 0),
  thinking: (t) => body(0.12, -0.12, 0.11 + 0.02 * sin(0.9 * t), 0),
};

/** How a mood holds the head, `t` seconds into the figure's life. */
export const moodHeadPose = (mood: FigureMood, t: number): BodyPose =>
  headPoses[mood]?.(t) ?? restingBody;

const joint = (shoulder: number, elbow: number): JointPose => ({ shoulder, elbow });
const both = (shoulder: number, elbow: number): ArmPose => {
  const one = joint(shoulder, elbow);
  return { left: one, right: one };
};

/** `sway` is the little that arms always move. */
const armPoses: Readonly<Partial<Record<FigureMood, (t: number, sway: number) => ArmPose>>> = {
  happy: (_, sway) => both(0.12 + sway, 0.22),
  excited: (t) => both(0.3 + 0.08 * sin(3.2 * t), 0.5),
  surprised: () => both(0.4, 0.6),
  sad: () => both(-0.15, -0.35),
  shy: () => both(-0.3, -0.65),
  angry: () => both(0.08, -0.3),
  smug: (_, sway) => ({ left: joint(0.15, 0.45), right: joint(sway, 0.05) }),
  flustered: (t) => ({
    left: joint(0.1, 0.35 * sin(2.4 * t)),
    right: joint(0.1, 0.35 * sin(2.4 * t + PI)),
  }),
  thinking: (_, sway) => ({ left: joint(sway, 0), right: joint(-0.15, -0.5) }),
};

export function moodArmPose(mood: FigureMood, t: number): ArmPose {
  const sway = 0.05 * sin(0.7 * t);
  return armPoses[mood]?.(t, sway) ?? both(sway, 0.5 * sway);
}

/** How a body goes along with music: `bounce` peaks on each beat, `swing` turns over two of them. */
export const beatPose = (bounce: number, swing: number, amount: number): BodyPose =>
  body(
    0.035 * swing * amount,
    (0.1 * bounce - 0.02) * amount,
    0.07 * swing * amount,
    0.03 * bounce * amount,
  );

export const beatArms = (bounce: number, swing: number, amount: number): ArmPose => ({
  left: joint(0.18 * bounce * amount, (0.25 + 0.2 * swing) * amount),
  right: joint(0.18 * bounce * amount, (0.25 - 0.2 * swing) * amount),
});

/** The expressions of a 3D model that show a mood, the strongest first. */
export const moodExpressions: Readonly<Record<Mood, Readonly<Record<string, number>>>> = {
  neutral: {},
  happy: { happy: 0.75 },
  excited: { happy: 1, surprised: 0.2 },
  sad: { sad: 1 },
  angry: { angry: 1 },
  surprised: { surprised: 0.85 },
  shy: { shy: 0.6, happy: 0.35 },
  smug: { jito: 0.75, happy: 0.3 },
  flustered: { squint: 1, surprised: 0.45, sad: 0.4 },
};
