import { VRMLoaderPlugin, VRMUtils, type VRM } from '@pixiv/three-vrm';
import {
  DirectionalLight,
  HemisphereLight,
  LoadingManager,
  Object3D,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three';
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';

import { drawnDots, isDrawnAt, type CharacterFrame, type Figure } from './figure';
import { pickOtherPose, readPoseFile, usualPoses, type PoseSet, type Turn } from './idle-poses';
import {
  fetchBeside,
  foreignAddress,
  isModelAddress,
  readLookFile,
  unreadableModel,
  type MascotModel,
  type Named,
} from './model-files';
import { figureBox, figureMargins, type Framing } from './placement';
import { portraitSize } from './portrait-record';
import { eased } from './talk-motion';
import { VrmExpressions } from './vrm-expressions';
import { addBodyColliders, capTextures, hideNodes } from './vrm-preparation';
import { marksOf, measureViews, type View } from './vrm-views';

/** Loads a 3D model and draws it in the holder, whose size the framing gives. */
export async function loadVrm(
  model: MascotModel,
  holder: HTMLElement,
  framing: Framing,
  servant: Named,
): Promise<Figure> {
  const renderer = makeRenderer();
  try {
    const [vrm, poses, look] = await Promise.all([
      readVrm(model),
      fetchBeside(model.url, 'vesk-poses.json'),
      readLookFile(model.url, servant),
    ]);
    await capTextures(vrm.scene, renderer);
    VRMUtils.rotateVRM0(vrm);
    VRMUtils.combineSkeletons(vrm.scene);
    // Moved by their bones, parts leave the place where they are looked for.
    vrm.scene.traverse((node) => (node.frustumCulled = false));
    hideNodes(vrm.scene, look?.hide ?? []);
    addBodyColliders(vrm);
    return new VrmFigure(renderer, vrm, readPoseFile(poses) ?? usualPoses, holder, framing);
  } catch (error) {
    renderer.dispose();
    throw error;
  }
}

function makeRenderer(): WebGLRenderer {
  try {
    const renderer = new WebGLRenderer({
      alpha: true,
      antialias: true,
      // Read for what lies under the pointer, and for portraits.
      preserveDrawingBuffer: true,
      powerPreference: 'low-power',
    });
    renderer.setClearColor(0, 0);
    return renderer;
  } catch (error) {
    throw new Error('이 컴퓨터에서는 캐릭터를 그릴 수 없어요.', { cause: error });
  }
}

async function readVrm({ url, name }: MascotModel): Promise<VRM> {
  let isForeign = false;
  const manager = new LoadingManager().setURLModifier((address) => {
    if (isModelAddress(address)) return address;
    // A model with a missing texture is shown all the same, so that its failure alone tells nothing.
    isForeign = true;
    throw new Error(foreignAddress);
  });
  const loader = new GLTFLoader(manager).register((parser) => new VRMLoaderPlugin(parser));
  const file = await loader.loadAsync(url).catch((error: unknown) => {
    throw new Error(isForeign ? foreignAddress : unreadableModel(name), { cause: error });
  });
  const vrm: VRM | undefined = file.userData.vrm;
  if (isForeign || !vrm) {
    VRMUtils.deepDispose(file.scene);
    throw new Error(isForeign ? foreignAddress : `${name} 은(는) VRM 모델이 아니에요.`);
  }
  return vrm;
}

const fieldOfView = 22;
const degree = Math.PI / 180;

class VrmFigure implements Figure {
  readonly canvas: HTMLCanvasElement;
  readonly #renderer: WebGLRenderer;
  readonly #vrm: VRM;
  readonly #scene = new Scene();
  readonly #camera = new PerspectiveCamera(fieldOfView, 1, 0.05, 50);
  readonly #lookTarget = new Object3D();
  readonly #size: ResizeObserver;
  readonly #face: VrmExpressions | undefined;
  readonly #bones: ReadonlyMap<string, Object3D>;
  readonly #poses: PoseSet;
  /** How the bones are held by the idle pose, without what moves. */
  readonly #held: Map<string, Turn>;
  #pose: string;
  #nextPose = 12 + 10 * Math.random();
  readonly #views: Readonly<Record<Framing, View>>;
  #framing: Framing;
  /** The model's place when it doesn't bounce. */
  readonly #ground: number;

  constructor(
    renderer: WebGLRenderer,
    vrm: VRM,
    poses: PoseSet,
    holder: HTMLElement,
    framing: Framing,
  ) {
    this.#renderer = renderer;
    this.#vrm = vrm;
    this.#poses = poses;
    this.#pose = poses.rest;
    this.#framing = framing;
    this.#ground = vrm.scene.position.y;
    this.canvas = renderer.domElement;
    this.canvas.hidden = true;
    holder.append(this.canvas);

    const sun = new DirectionalLight('#fff', 0.95 * Math.PI);
    sun.position.set(1.4, 1.9, 1.8);
    const sky = new HemisphereLight('#fff', '#9a9aa8', 0.9);
    this.#scene.add(sky, sun, this.#lookTarget, vrm.scene);
    if (vrm.lookAt) vrm.lookAt.target = this.#lookTarget;
    if (vrm.expressionManager) this.#face = new VrmExpressions(vrm.expressionManager);

    this.#bones = new Map(
      Object.entries(vrm.humanoid.normalizedHumanBones).map(([name, { node }]) => [name, node]),
    );
    this.#held = new Map(poses.bones.map((bone) => [bone, this.#turnOf(bone)]));
    this.#views = measureViews(vrm);
    this.#turnBones(new Map());
    vrm.update(0);

    this.#size = new ResizeObserver(() => this.#fit());
    this.#size.observe(holder);
    this.#fit();
  }

  draw(dt: number, frame: CharacterFrame): void {
    const { t, lookX, lookY, eyeX, eyeY, body, bounce, swing, amount } = frame;
    if (t > this.#nextPose) {
      this.#pose = pickOtherPose(this.#pose, this.#poses.pool);
      this.#nextPose = t + 20 + 20 * Math.random();
    }
    const share = eased(2.2, dt);
    for (const [bone, [x, y, z]] of this.#held) {
      const [toX, toY, toZ] = this.#turnOf(bone);
      this.#held.set(bone, [x + (toX - x) * share, y + (toY - y) * share, z + (toZ - z) * share]);
    }
    const breath = Math.sin(1.6 * t);
    const { yaw, pitch, roll, lean } = body;
    const height = this.#views.full.height;
    this.#vrm.scene.position.y = this.#ground - bounce * amount * height * 0.008;
    this.#turnBones(
      new Map<string, Turn>([
        ['hips', [0, 0, 0.03 * swing * amount]],
        ['chest', [0.012 * breath, 0, 0]],
        [
          'spine',
          [0.01 + lean, 0.02 * Math.sin(0.31 * t), 0.012 * Math.sin(0.45 * t) + 0.15 * roll],
        ],
        ['leftUpperArm', [0.01 * breath, 0, -0.015 * breath]],
        ['rightUpperArm', [0.01 * breath, 0, 0.015 * breath]],
        ['neck', [-0.12 * lookY + 0.4 * pitch, 0.25 * lookX + 0.4 * yaw, 0.3 * roll]],
        ['head', [0.6 * pitch, 0.2 * lookX + 0.6 * yaw, 0.02 * Math.sin(0.7 * t) + 0.7 * roll]],
      ]),
    );
    this.#lookTarget.position
      .copy(this.#camera.position)
      .add(new Vector3(eyeX * height * 0.6, eyeY * height * 0.4, 0));
    this.#face?.step(dt, frame);
    this.#vrm.update(dt);
    this.#renderer.render(this.#scene, this.#camera);
  }

  hit(x: number, y: number): boolean {
    return isDrawnAt(this.canvas, this.#renderer.getContext(), x, y);
  }

  frame(framing: Framing): void {
    this.#framing = framing;
    this.#fit();
  }

  portrait(): string {
    const { top, head, neck } = marksOf(this.#vrm);
    const height = Math.max(0.05, top - neck.y);
    const aim = new Vector3(head.x, head.y + 0.32 * (top - head.y), head.z);
    const camera = new PerspectiveCamera(18, 1, 0.05, 50);
    const distance = (height * 1.18) / 2 / Math.tan(9 * degree);
    camera.position.set(aim.x, aim.y + 0.04 * height, aim.z + distance);
    camera.lookAt(aim);
    this.#lookTarget.position.copy(camera.position);
    this.#vrm.update(0);
    this.#renderer.setPixelRatio(1);
    this.#renderer.setSize(portraitSize, portraitSize, false);
    this.#renderer.render(this.#scene, camera);
    const image = this.canvas.toDataURL('image/webp', 0.9);
    this.#fit();
    return image;
  }

  dispose(): void {
    this.#size.disconnect();
    VRMUtils.deepDispose(this.#vrm.scene);
    this.#renderer.dispose();
    this.#renderer.forceContextLoss();
    this.canvas.remove();
  }

  #turnOf(bone: string): Turn {
    return this.#poses.poses.get(this.#pose)?.[bone] ?? [0, 0, 0];
  }

  #turnBones(moved: ReadonlyMap<string, Turn>): void {
    // Models of the first version look the other way.
    const side = this.#vrm.meta.metaVersion === '0' ? -1 : 1;
    for (const [name, node] of this.#bones) {
      const held = this.#held.get(name);
      const added = moved.get(name);
      if (!held && !added) continue;
      const [x, y, z] = held ?? [0, 0, 0];
      const [byX, byY, byZ] = added ?? [0, 0, 0];
      node.rotation.set(side * (x + byX), y + byY, side * (z + byZ));
    }
  }

  /** Draws the box of the framing with its margins, at the size that the canvas has on the screen. */
  #fit(): void {
    const { clientWidth, clientHeight } = this.canvas.parentElement ?? this.canvas;
    this.#renderer.setPixelRatio(drawnDots());
    this.#renderer.setSize(Math.max(1, clientWidth), Math.max(1, clientHeight), false);

    const box = figureBox(this.#framing);
    const { side, top } = figureMargins(this.#framing);
    const { centre, height } = this.#views[this.#framing];
    const isFull = this.#framing === 'full';
    const [room, width] = isFull ? [1.12, 0.62] : [1, 0.85];
    const aspect = box.width / box.height;
    const distance =
      (height / 2 / Math.tan((fieldOfView / 2) * degree)) * Math.max(room, width / aspect);
    const camera = this.#camera;
    camera.aspect = aspect;
    camera.position.set(centre.x, centre.y + (isFull ? 0.02 * height : 0), centre.z + distance);
    camera.lookAt(centre);
    camera.setViewOffset(
      box.width,
      box.height,
      -side,
      -top,
      box.width + 2 * side,
      box.height + top,
    );
    this.#renderer.render(this.#scene, camera);
  }
}
