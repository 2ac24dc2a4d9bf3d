import type { VRM } from '@pixiv/three-vrm';
import { Box3, Vector3 } from 'three';

import type { Framing } from './placement';

/** A part of the model that a framing shows. */
export interface View {
  readonly centre: Vector3;
  readonly height: number;
}

/** Where the model's top, head, neck and hips are. */
export function marksOf(vrm: VRM) {
  vrm.scene.updateWorldMatrix(true, true);
  const box = new Box3().setFromObject(vrm.scene, true);
  const centre = box.getCenter(new Vector3());
  const height = box.max.y - box.min.y;
  const placeOf = (name: 'head' | 'neck' | 'hips') =>
    vrm.humanoid.getRawBoneNode(name)?.getWorldPosition(new Vector3());
  const head = placeOf('head') ?? centre;
  return {
    centre,
    height,
    top: box.max.y + 0.01 * height,
    head,
    neck: placeOf('neck') ?? head,
    hips: placeOf('hips') ?? centre,
  };
}

/** What each framing shows of the model. */
export function measureViews(vrm: VRM): Readonly<Record<Framing, View>> {
  const { centre, height, top, head, neck, hips } = marksOf(vrm);
  const chest = hips.y + 0.25 * (neck.y - hips.y);
  return {
    full: { centre, height },
    bust: { centre: new Vector3(head.x, (top + chest) / 2, head.z), height: top - chest },
  };
}
