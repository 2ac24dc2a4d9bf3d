import {
  VRMSpringBoneCollider,
  VRMSpringBoneColliderShapeSphere,
  VRMSpringBoneJoint,
  VRMSpringBoneManager,
  type VRMSpringBoneColliderGroup,
} from '@pixiv/three-vrm';
import { Group, Object3D } from 'three';
import { expect, test } from 'vitest';

import { addBodyColliders } from './vrm-preparation';

const nodeAt = (parent: Object3D, x: number): Object3D => {
  const node = new Object3D();
  node.position.x = x;
  parent.add(node);
  return node;
};
const ballOn = (node: Object3D): VRMSpringBoneCollider => {
  const ball = new VRMSpringBoneCollider(new VRMSpringBoneColliderShapeSphere({ radius: 1 }));
  // Its types are those of an older engine.
  Reflect.apply(Object3D.prototype.add, node, [ball]);
  return ball;
};

test('strands keep out of the whole body, but for what they hang on and begin in', () => {
  const scene = new Group();
  const head = nodeAt(scene, 0);
  const strand = nodeAt(head, 5);
  const tip = nodeAt(strand, 5);
  const named = ballOn(nodeAt(scene, 20));
  const chest = ballOn(nodeAt(scene, 30));
  const above = ballOn(head);
  const below = ballOn(tip);
  const around = ballOn(nodeAt(scene, 5.5));
  scene.updateWorldMatrix(true, true);

  const groups: VRMSpringBoneColliderGroup[] = [
    { colliders: [named] },
    { colliders: [chest, above, below, around] },
  ];
  const springs = new VRMSpringBoneManager();
  const joint = new VRMSpringBoneJoint(strand, tip, {}, groups.slice(0, 1));
  // Without colliders of its own, cloth is meant to fall through everything.
  const free = new VRMSpringBoneJoint(tip, null, {}, []);
  const other = new VRMSpringBoneJoint(nodeAt(scene, 40), null, {}, groups);
  for (const each of [joint, free, other]) springs.addJoint(each);

  expect(addBodyColliders({ scene, springBoneManager: springs })).toBe(1);
  expect(joint.colliderGroups.at(-1)).toEqual({ colliders: [chest], name: 'vesk:body' });
  expect([free.colliderGroups, other.colliderGroups]).toEqual([[], groups]);
});
