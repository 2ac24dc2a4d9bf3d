import { expect, test } from 'vitest';

import type { CharacterFrame } from './figure';
import { FigureMotion, newLife } from './frame-loop';
import { ParameterDriver, readMoodFile } from './live2d-parameters';

const model = (values: Readonly<Record<string, readonly [now: number, usual: number]>>) => ({
  parameters: {
    ids: Object.keys(values),
    values: Float32Array.from(Object.values(values), ([now]) => now),
    defaultValues: Object.values(values).map(([, usual]) => usual),
    minimumValues: Object.values(values).map(() => -30),
    maximumValues: Object.values(values).map(() => 30),
  },
  parts: { ids: ['hair', 'hat'], opacities: new Float32Array([1, 1]) },
});
const frame = (change: Partial<CharacterFrame>): CharacterFrame => ({
  ...new FigureMotion().step(newLife({ p: 0, a: 0, d: 0, at: 0 }), 0, 0),
  ...change,
});

test('a frame is laid over what the model does by itself', () => {
  const puppet = model({
    ParamMouthOpenY: [0, 0],
    ParamCheek: [0, 0],
    ParamEyeLOpen: [0.5, 1],
    ParamAngleX: [10, 0],
    Arm: [1, 0],
  });
  const driver = new ParameterDriver(puppet, {
    moods: readMoodFile({ shy: { ParamCheek: 1, ParamEyeLOpen: 0.5, Missing: 1 } }),
    arms: { left: { shoulder: '-Arm', elbow: 'Missing' } },
    lipSync: ['ParamMouthOpenY'],
    blink: ['ParamEyeLOpen'],
    hidden: ['hat', 'missing'],
  });
  const shy = frame({
    mouth: 0.75,
    mood: 'shy',
    moodWeight: 1,
    body: { yaw: 0.1, pitch: 0, roll: 0, lean: 0 },
    arms: { left: { shoulder: 0.25, elbow: 1 }, right: { shoulder: 0, elbow: 0 } },
  });
  driver.apply(shy, 100, { x: 0, y: 0 });
  const [mouth, cheek, lid, angle, arm] = puppet.parameters.values;
  expect([mouth, cheek, arm]).toEqual([0.75, 1, 0.75]);
  // Half closed by a blink, of an eye that is half open.
  expect(lid).toBe(0.25);
  expect(angle).toBeCloseTo(10 + 5.73);
  expect([...puppet.parts.opacities]).toEqual([1, 0]);

  // A mood that the file doesn't know gives all of it back.
  driver.apply(frame({ mood: 'angry', moodWeight: 1 }), 100, { x: 0, y: 0 });
  expect(puppet.parameters.values[1]).toBe(0);
});
