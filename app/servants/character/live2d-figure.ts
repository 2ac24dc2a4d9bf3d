// The page allows no code that is made of text.
import 'pixi.js/unsafe-eval';
import { Assets, Container, extensions, Texture, WebGLRenderer } from 'pixi.js';

import { askHost } from '~/base/servant-door';

import { drawnDots, isDrawnAt, type CharacterFrame, type Figure } from './figure';
import { boundsFrom, drawnBox, fitModel, type Box, type Fit } from './live2d-fitting';
import { ParameterDriver, readMoodFile } from './live2d-parameters';
import { readSettings } from './live2d-settings';
import {
  fetchBeside,
  readLookFile,
  unreadableModel,
  type MascotModel,
  type Named,
} from './model-files';
import { figureMargins, type Framing } from './placement';
import { readRecolorRule, recolorTexture } from './recolour';

const coreAddress = '/vendor/live2dcubismcore.min.js';
const missingCore =
  'Live2D 런타임을 읽지 못했어요. Live2D에서 받은 live2dcubismcore.min.js를 문서/Servant 폴더에 넣어 주세요.';

let engine: ReturnType<typeof loadEngine> | undefined;

/** Loads a Live2D model and draws it in the holder, whose size the framing gives. */
export async function loadLive2D(
  model: MascotModel,
  holder: HTMLElement,
  framing: Framing,
  servant: Named,
): Promise<Figure> {
  engine ??= loadEngine().catch((error: unknown) => {
    // The user may put it there, and try again.
    engine = undefined;
    throw error;
  });
  const live2d = await engine;
  const { json, textures } = await readSettings(model);
  const [moods, look, arms] = await Promise.all([
    fetchBeside(model.url, 'vesk-moods.json'),
    readLookFile(model.url, servant),
    fetchBeside(model.url, 'vesk-arms.json'),
  ]);

  const canvas = document.createElement('canvas');
  canvas.hidden = true;
  holder.append(canvas);
  const renderer = new WebGLRenderer();
  const stage = new Container();
  const recoloured: Texture[] = [];
  const dispose = () => {
    stage.destroy({ children: true });
    for (const texture of recoloured) texture.destroy(true);
    // They are kept by their addresses, and would be broken when the model comes back.
    Assets.unload([...textures]).catch(() => undefined);
    renderer.destroy();
    canvas.remove();
  };
  try {
    await renderer.init({
      canvas,
      backgroundAlpha: 0,
      antialias: true,
      // Read for what lies under the pointer.
      preserveDrawingBuffer: true,
      powerPreference: 'low-power',
    });
    const puppet = await live2d.Live2DModel.from(json, {
      autoUpdate: false,
      autoHitTest: false,
      autoFocus: false,
    }).catch((cause: unknown) => {
      throw new Error(unreadableModel(model.name), { cause });
    });
    stage.addChild(puppet);
    const { internalModel } = puppet;
    if (!(internalModel instanceof live2d.CubismInternalModel)) throw new Error(missingCore);
    const values = internalModel.coreModel.getModel();

    const rules = (look?.recolor ?? []).map(readRecolorRule).filter((rule) => rule !== null);
    if (rules.length > 0) {
      puppet.textures = puppet.textures.map((texture, at) => {
        const image: unknown = texture.source.resource;
        const changed =
          image instanceof ImageBitmap || image instanceof HTMLImageElement
            ? recolorTexture(image, at, values, rules)
            : null;
        if (!changed) return texture;
        const own = Texture.from(changed);
        recoloured.push(own);
        return own;
      });
    }
    const { motionManager, focusController } = internalModel;
    const driver = new ParameterDriver(values, {
      moods: readMoodFile(moods),
      arms,
      hidden: look?.hide ?? [],
      lipSync: motionManager.lipSyncIds.length > 0 ? motionManager.lipSyncIds : ['ParamMouthOpenY'],
      blink: motionManager.eyeBlinkIds,
    });
    let drawn: { readonly frame: CharacterFrame; readonly dt: number } | undefined;
    internalModel.on('beforeModelUpdate', () => {
      if (drawn) driver.apply(drawn.frame, drawn.dt, focusController);
    });

    const { gl } = renderer;
    let shown = framing;
    let fit: Fit = { scale: 1, x: 0, y: 0 };
    let bounds: Box = { x: 0, y: 0, width: internalModel.width, height: internalModel.height };
    const lay = (wanted = shown) => {
      const width = Math.max(1, holder.clientWidth);
      const height = Math.max(1, holder.clientHeight);
      renderer.resize(width, height, drawnDots());
      fit = fitModel(bounds, { width, height }, figureMargins(wanted), wanted);
      puppet.scale.set(fit.scale);
      puppet.position.set(fit.x, fit.y);
      renderer.render(stage);
    };
    const measure = () => {
      // Hair and cloth settle first.
      for (let step = 0; step < 15; step++) puppet.update(33);
      lay('full');
      const size = { width: gl.drawingBufferWidth, height: gl.drawingBufferHeight };
      const pixels = new Uint8Array(4 * size.width * size.height);
      gl.readPixels(0, 0, size.width, size.height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
      const box = drawnBox(pixels, size);
      if (box) bounds = boundsFrom(box, fit, drawnDots());
    };
    measure();
    const size = new ResizeObserver(() => lay());
    size.observe(holder);

    return {
      canvas,
      draw(dt, frame) {
        drawn = { frame, dt };
        focusController.focus(frame.lookX, frame.lookY);
        puppet.update(dt * 1_000);
        renderer.render(stage);
      },
      hit: (x, y) => isDrawnAt(canvas, gl, x, y),
      frame(next) {
        shown = next;
        lay();
      },
      dispose() {
        size.disconnect();
        dispose();
      },
    };
  } catch (error) {
    dispose();
    throw error;
  }
}

async function loadEngine() {
  await loadCore();
  // It looks for the core as soon as it is loaded.
  const live2d = await import('untitled-pixi-live2d-engine/cubism');
  extensions.add(live2d.Live2DPlugin);
  return live2d;
}

/** The maker's runtime, which Vesk may not bring along: the user puts it beside the models. */
async function loadCore(): Promise<void> {
  if ('Live2DCubismCore' in window) return;
  const integrity = await askHost('models.core');
  if (typeof integrity !== 'string') throw new Error(missingCore);
  const script = document.createElement('script');
  script.src = coreAddress;
  // By now another program could have the shell's port.
  script.integrity = integrity;
  await new Promise((resolve, reject) => {
    script.onload = resolve;
    script.onerror = () => reject(new Error(missingCore));
    document.head.append(script);
  }).catch((error: unknown) => {
    script.remove();
    throw error;
  });
  if (!('Live2DCubismCore' in window)) throw new Error(missingCore);
}
