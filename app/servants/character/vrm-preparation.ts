import type { VRM } from '@pixiv/three-vrm';
import {
  LinearMipmapLinearFilter,
  Mesh,
  ShaderMaterial,
  Texture,
  Vector3,
  type Material,
  type Object3D,
  type WebGLRenderer,
} from 'three';

const largestSide = 2_048;

export function hideNodes(scene: Object3D, names: readonly string[]): void {
  scene.traverse((node) => {
    if (names.includes(node.name)) node.visible = false;
  });
}

/**
 * Keeps hair and cloth out of the whole body, not just out of the parts that the model names for each strand.
 * Returns how many of its joints that changed.
 */
export function addBodyColliders(vrm: Pick<VRM, 'scene' | 'springBoneManager'>): number {
  const springs = vrm.springBoneManager;
  if (!springs || springs.colliders.length === 0) return 0;
  vrm.scene.updateWorldMatrix(true, true);
  const { colliders } = springs;
  const [place, direction] = [new Vector3(), new Vector3()];
  let changed = 0;
  for (const joint of springs.joints) {
    if (joint.colliderGroups.length === 0) continue;
    const known = new Set(joint.colliderGroups.flatMap((group) => group.colliders));
    joint.bone.getWorldPosition(place);
    const others = colliders.filter(
      (collider) =>
        !known.has(collider) &&
        !isBelow(collider, joint.bone) &&
        !(collider.parent && isBelow(joint.bone, collider.parent)) &&
        // Where the strand begins inside, it would be thrown out at once.
        collider.shape.calculateCollision(collider.colliderMatrix, place, 0, direction) >= 0,
    );
    if (others.length === 0) continue;
    joint.colliderGroups = [...joint.colliderGroups, { colliders: others, name: 'vesk:body' }];
    changed++;
  }
  return changed;
}

/** Whether a node hangs on another one. */
function isBelow(node: Pick<Object3D, 'parent'>, other: Object3D): boolean {
  for (let above = node.parent; above; above = above.parent) if (above === other) return true;
  return false;
}

/** Makes textures no finer than anybody can see, and soft from afar. */
export async function capTextures(scene: Object3D, renderer: WebGLRenderer): Promise<void> {
  const anisotropy = Math.min(8, renderer.capabilities.getMaxAnisotropy());
  const textures = texturesOf(scene);
  // Several textures may share one picture.
  const sources = new Set([...textures].map(({ source }) => source));
  await Promise.all(
    Array.from(sources, async (source) => {
      const image: unknown = source.data;
      if (!(image instanceof ImageBitmap)) return;
      const smaller = await shrink(image);
      if (!smaller) return;
      source.data = smaller;
      image.close();
    }),
  );
  for (const texture of textures) {
    texture.generateMipmaps = true;
    texture.minFilter = LinearMipmapLinearFilter;
    texture.anisotropy = anisotropy;
    texture.needsUpdate = true;
  }
}

/** Null for a picture that is small enough, and for one that can't be made smaller. */
async function shrink(image: ImageBitmap): Promise<ImageBitmap | null> {
  const scale = largestSide / Math.max(image.width, image.height);
  if (scale >= 1) return null;
  return createImageBitmap(image, {
    resizeWidth: Math.max(1, Math.round(image.width * scale)),
    resizeHeight: Math.max(1, Math.round(image.height * scale)),
    resizeQuality: 'high',
    premultiplyAlpha: 'none',
    colorSpaceConversion: 'none',
  }).catch(() => null);
}

function texturesOf(scene: Object3D): ReadonlySet<Texture> {
  const textures = new Set<Texture>();
  const look = (value: unknown) => {
    if (value instanceof Texture) textures.add(value);
  };
  const lookIn = (material: Material) => {
    Object.values(material).forEach(look);
    if (material instanceof ShaderMaterial) {
      for (const uniform of Object.values(material.uniforms)) look(uniform.value);
    }
  };
  scene.traverse((node) => {
    if (!(node instanceof Mesh)) return;
    const material: Material | Material[] = node.material;
    [material].flat().forEach(lookIn);
  });
  return textures;
}
