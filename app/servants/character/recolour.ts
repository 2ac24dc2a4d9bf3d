import { fieldsOf, numberOr, textOf, textsOf } from '~/base/fields';

/** What the recolouring reads of a Live2D model: lists whose places belong together. */
interface ModelParts {
  readonly parts: {
    readonly ids: readonly string[];
    /** Below 0 for a part that lies in none. */
    readonly parentIndices: ArrayLike<number>;
  };
  readonly drawables: {
    readonly ids: readonly string[];
    readonly parentPartIndices: ArrayLike<number>;
    readonly textureIndices: ArrayLike<number>;
    /** Pairs from 0 to 1, from the left and from below. */
    readonly vertexUvs: readonly ArrayLike<number>[];
    /** Triples of vertices. */
    readonly indices: readonly ArrayLike<number>[];
  };
}

type Colour = readonly [red: number, green: number, blue: number];

/** Gives parts of a model another colour, or takes them away. */
export interface RecolorRule {
  readonly parts: readonly string[];
  /** Parts below the others that stay as they are. */
  readonly skip: readonly string[];
  readonly meshes: readonly string[];
  /** Null to erase. */
  readonly color: Colour | null;
  /** Only what is as colourful as this is touched. */
  readonly minSaturation: number;
  readonly maxSaturation: number;
  /** Above 1, shades differ more than before. */
  readonly contrast: number;
}

/** Null for a rule that says neither which colour nor to erase. */
export function readRecolorRule(value: unknown): RecolorRule | null {
  const fields = fieldsOf(value);
  const digits = /^#?([\da-f]{6})$/i.exec(textOf(fields.color))?.[1];
  if (!digits && fields.erase !== true) return null;
  const channel = (at: number) => parseInt(digits?.slice(at, at + 2) ?? '', 16);
  return {
    parts: textsOf(fields.parts),
    skip: textsOf(fields.skip),
    meshes: textsOf(fields.meshes),
    color: digits && fields.erase !== true ? [channel(0), channel(2), channel(4)] : null,
    minSaturation: numberOr(fields.minSaturation, 0),
    maxSaturation: numberOr(fields.maxSaturation, 1),
    contrast: numberOr(fields.contrast, 1),
  };
}

/** The drawables of one texture that a rule means. */
export function chosenDrawables(
  { parts, drawables }: ModelParts,
  rule: Pick<RecolorRule, 'parts' | 'skip' | 'meshes'>,
  texture: number,
): readonly number[] {
  const isInChosenPart = (drawable: number) => {
    let part = drawables.parentPartIndices[drawable] ?? -1;
    while (part >= 0) {
      const id = parts.ids[part] ?? '';
      if (rule.skip.includes(id)) return false;
      if (rule.parts.includes(id)) return true;
      part = parts.parentIndices[part] ?? -1;
    }
    return false;
  };
  return drawables.ids.flatMap((id, drawable) =>
    drawables.textureIndices[drawable] === texture &&
    (rule.meshes.includes(id) || isInChosenPart(drawable))
      ? [drawable]
      : [],
  );
}

/** Changes the pixels (red, green, blue, alpha) that the mask covers. False when there were none. */
export function recolorPixels(
  pixels: Uint8ClampedArray,
  mask: Uint8ClampedArray,
  { color, minSaturation, maxSaturation, contrast }: RecolorRule,
): boolean {
  const touched: number[] = [];
  let light = 0;
  let weight = 0;
  for (let at = 0; at < pixels.length; at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray(at, at + 4);
    if (alpha === 0 || (mask[at + 3] ?? 0) === 0) continue;
    const brightest = Math.max(red, green, blue);
    const saturation = brightest === 0 ? 0 : (brightest - Math.min(red, green, blue)) / brightest;
    if (saturation < minSaturation || saturation > maxSaturation) continue;
    touched.push(at);
    light += alpha * luminance(red, green, blue);
    weight += alpha;
  }
  if (touched.length === 0) return false;
  const reference = Math.max(1, light / weight);
  for (const at of touched) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray(at, at + 4);
    const share = (mask[at + 3] ?? 0) / 255;
    if (!color) {
      pixels[at + 3] = Math.round(alpha * (1 - share));
      continue;
    }
    // Each pixel stays as much lighter or darker than the others as it was.
    const shade = (luminance(red, green, blue) / reference) ** contrast;
    for (const [channel, target] of color.entries()) {
      const before = pixels[at + channel] ?? 0;
      pixels[at + channel] = Math.round(
        before * (1 - share) + Math.min(255, target * shade) * share,
      );
    }
  }
  return true;
}

const luminance = (red: number, green: number, blue: number): number =>
  0.2126 * red + 0.7152 * green + 0.0722 * blue;

/** The texture as the rules want it, or null when none of them means any of it. */
export function recolorTexture(
  image: CanvasImageSource & { readonly width: number; readonly height: number },
  texture: number,
  model: ModelParts,
  rules: readonly RecolorRule[],
): HTMLCanvasElement | null {
  const { width, height } = image;
  let output: CanvasRenderingContext2D | undefined;
  for (const rule of rules) {
    const drawables = chosenDrawables(model, rule, texture);
    const triangles = drawables.flatMap((drawable) => trianglesOf(model, drawable, width, height));
    const xs = triangles.flat().map(([x]) => x);
    const ys = triangles.flat().map(([, y]) => y);
    const left = Math.max(0, Math.floor(least(xs)) - 1);
    const top = Math.max(0, Math.floor(least(ys)) - 1);
    const right = Math.min(width, Math.ceil(-least(xs.map((x) => -x))) + 1);
    const bottom = Math.min(height, Math.ceil(-least(ys.map((y) => -y))) + 1);
    if (!(right > left && bottom > top)) continue;

    if (!output) {
      output = penOf(width, height);
      output.drawImage(image, 0, 0);
    }
    const mask = penOf(right - left, bottom - top);
    mask.translate(-left, -top);
    mask.fillStyle = '#fff';
    mask.beginPath();
    for (const [first, ...others] of triangles) {
      mask.moveTo(...first);
      for (const corner of others) mask.lineTo(...corner);
      mask.closePath();
    }
    mask.fill();
    const { data } = mask.getImageData(0, 0, right - left, bottom - top);
    const box = output.getImageData(left, top, right - left, bottom - top);
    if (recolorPixels(box.data, data, rule)) output.putImageData(box, left, top);
  }
  return output?.canvas ?? null;
}

type Corner = readonly [x: number, y: number];
type Triangle = readonly [Corner, Corner, Corner];

function trianglesOf(
  { drawables }: ModelParts,
  drawable: number,
  width: number,
  height: number,
): readonly Triangle[] {
  const uvs = drawables.vertexUvs[drawable] ?? [];
  const indices = Array.from(drawables.indices[drawable] ?? []);
  const corner = (at: number): Corner => {
    const vertex = indices[at] ?? 0;
    return [(uvs[2 * vertex] ?? 0) * width, (1 - (uvs[2 * vertex + 1] ?? 0)) * height];
  };
  return Array.from({ length: Math.floor(indices.length / 3) }, (_, triangle) => {
    const at = 3 * triangle;
    return [corner(at), corner(at + 1), corner(at + 2)];
  });
}

/** Lists of a model's corners are too long to be spread. */
const least = (values: readonly number[]): number =>
  values.reduce((smallest, value) => Math.min(smallest, value), Infinity);

function penOf(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  if (!pen) throw new Error('그림을 그릴 수 없어요.');
  return pen;
}
