type Vector = readonly [x: number, y: number, z: number];

/** A bone with the box that is drawn around it. Places are measured from the bone above, in metres. */
interface Bone {
  readonly name: string;
  /** The number of the bone above, -1 for none. */
  readonly above: number;
  readonly at: Vector;
  readonly size: Vector;
  readonly centre: Vector;
}

const bone = (name: string, above: number, at: Vector, size: Vector, centre: Vector): Bone => ({
  name,
  above,
  at,
  size,
  centre,
});

const chest = 2;
const head = 4;
const limbs = (side: 'left' | 'right', first: number): readonly Bone[] => {
  const x = side === 'left' ? 1 : -1;
  return [
    bone(`${side}UpperLeg`, 0, [0.09 * x, -0.06, 0], [0.11, 0.4, 0.12], [0, -0.2, 0]),
    bone(`${side}LowerLeg`, first, [0, -0.42, 0], [0.09, 0.38, 0.1], [0, -0.2, 0]),
    bone(`${side}Foot`, first + 1, [0, -0.4, 0], [0.09, 0.06, 0.2], [0, -0.02, 0.05]),
    bone(`${side}UpperArm`, chest, [0.19 * x, 0.16, 0], [0.26, 0.08, 0.08], [0.13 * x, 0, 0]),
    bone(`${side}LowerArm`, first + 3, [0.27 * x, 0, 0], [0.24, 0.07, 0.07], [0.12 * x, 0, 0]),
    bone(`${side}Hand`, first + 4, [0.25 * x, 0, 0], [0.12, 0.04, 0.08], [0.06 * x, 0, 0]),
  ];
};
const human: readonly Bone[] = [
  bone('hips', -1, [0, 0.95, 0], [0.28, 0.16, 0.18], [0, 0, 0]),
  bone('spine', 0, [0, 0.12, 0], [0.26, 0.2, 0.16], [0, 0.1, 0]),
  bone('chest', 1, [0, 0.2, 0], [0.32, 0.2, 0.18], [0, 0.1, 0]),
  bone('neck', chest, [0, 0.22, 0], [0.08, 0.08, 0.08], [0, 0.03, 0]),
  bone('head', 3, [0, 0.08, 0], [0.2, 0.24, 0.2], [0, 0.12, 0]),
  ...limbs('left', 5),
  ...limbs('right', 11),
];
const firstHair = human.length;
/** Two bones that hang from the back of the head, beside those of the strands before. */
const strand = (index: number): readonly Bone[] => [
  bone(`hair${index}`, head, [0.002 * index, 0.2, -0.12], [0.06, 0.16, 0.04], [0, -0.08, 0]),
  bone(`tip${index}`, firstHair + 2 * index, [0, -0.16, 0], [0.05, 0.16, 0.03], [0, -0.08, 0]),
];

const sum = ([x, y, z]: Vector, [byX, byY, byZ]: Vector): Vector => [x + byX, y + byY, z + byZ];
const placeIn = (bones: readonly Bone[], index: number): Vector => {
  const found = bones[index];
  return found ? sum(found.at, placeIn(bones, found.above)) : [0, 0, 0];
};

/** What a corner does when the face moves: the mouth's lower edge falls, the lids close. */
type Part = 'mouth' | 'lid';

class Shape {
  readonly positions: number[] = [];
  readonly normals: number[] = [];
  readonly joints: number[] = [];
  readonly weights: number[] = [];
  readonly indices: number[] = [];
  readonly openMouth: number[] = [];
  readonly closedEyes: number[] = [];

  addBox(joint: number, centre: Vector, size: Vector, part?: Part): void {
    for (const axis of [0, 1, 2]) {
      for (const side of [1, -1]) this.#addFace(joint, centre, size, axis, side, part);
    }
  }

  #addFace(
    joint: number,
    centre: Vector,
    size: Vector,
    axis: number,
    side: number,
    part?: Part,
  ): void {
    const first = this.positions.length / 3;
    const corners = [
      [-1, -1],
      [1, -1],
      [1, 1],
      [-1, 1],
    ] as const;
    for (const [across, along] of corners) {
      const signs = [0, 0, 0];
      signs[axis] = side;
      signs[(axis + 1) % 3] = across;
      signs[(axis + 2) % 3] = along;
      const corner = centre.map((at, each) => at + ((signs[each] ?? 0) * (size[each] ?? 0)) / 2);
      const above = (corner[1] ?? 0) - centre[1];
      this.positions.push(...corner);
      this.normals.push(...[0, 1, 2].map((each) => (each === axis ? side : 0)));
      this.joints.push(joint, 0, 0, 0);
      this.weights.push(1, 0, 0, 0);
      this.openMouth.push(0, part === 'mouth' && above < 0 ? -0.05 : 0, 0);
      this.closedEyes.push(0, part === 'lid' ? -0.9 * above : 0, 0);
    }
    const order = side > 0 ? [0, 1, 2, 0, 2, 3] : [0, 2, 1, 0, 3, 2];
    this.indices.push(...order.map((each) => first + each));
  }
}

const [floats, bytes, shorts] = [5_126, 5_121, 5_123];

/** Numbers as a binary file keeps them, with a list of what lies where. */
class Buffers {
  readonly views: object[] = [];
  readonly accessors: object[] = [];
  #parts: Buffer[] = [];
  #length = 0;

  add(
    values: readonly number[],
    type: 'SCALAR' | 'VEC3' | 'VEC4' | 'MAT4',
    componentType: number,
  ): number {
    const typed =
      componentType === floats
        ? new Float32Array(values)
        : componentType === bytes
          ? new Uint8Array(values)
          : new Uint16Array(values);
    const part = Buffer.from(typed.buffer);
    const width = { SCALAR: 1, VEC3: 3, VEC4: 4, MAT4: 16 }[type];
    const limits = (pick: (...values: number[]) => number) =>
      [0, 1, 2].map((axis) => pick(...values.filter((_, at) => at % 3 === axis)));
    this.views.push({ buffer: 0, byteOffset: this.#length, byteLength: part.length });
    this.accessors.push({
      bufferView: this.views.length - 1,
      componentType,
      count: values.length / width,
      type,
      ...(type === 'VEC3' && { min: limits(Math.min), max: limits(Math.max) }),
    });
    const padding = Buffer.alloc(-part.length & 3);
    this.#parts.push(part, padding);
    this.#length += part.length + padding.length;
    return this.accessors.length - 1;
  }

  all = (): Buffer => Buffer.concat(this.#parts);
}

interface SmallVrmOptions {
  /** How many strands of hair it has. */
  readonly strands?: number;
  /** The address of a picture that it wants for its skin. */
  readonly texture?: string;
}

/**
 * A small but whole VRM 1.0 figure made of boxes: a skeleton, a mouth that opens, eyes that close and hair that
 * swings.
 */
export function smallVrm({ strands = 1, texture }: SmallVrmOptions = {}): Buffer {
  const hair = Array.from({ length: strands }, (_, index) => strand(index));
  const bones = [...human, ...hair.flat()];
  const placeOf = (index: number) => placeIn(bones, index);
  const shape = new Shape();
  for (const [at, { size, centre }] of bones.entries()) {
    shape.addBox(at, sum(placeOf(at), centre), size);
  }
  const bodyEnd = shape.indices.length;
  shape.addBox(head, sum(placeOf(head), [0, 0.05, 0.101]), [0.07, 0.012, 0.01], 'mouth');
  for (const x of [-0.05, 0.05]) {
    shape.addBox(head, sum(placeOf(head), [x, 0.14, 0.101]), [0.03, 0.03, 0.01], 'lid');
  }

  const buffers = new Buffers();
  const attributes = {
    POSITION: buffers.add(shape.positions, 'VEC3', floats),
    NORMAL: buffers.add(shape.normals, 'VEC3', floats),
    JOINTS_0: buffers.add(shape.joints, 'VEC4', bytes),
    WEIGHTS_0: buffers.add(shape.weights, 'VEC4', floats),
  };
  const targets = [
    { POSITION: buffers.add(shape.openMouth, 'VEC3', floats) },
    { POSITION: buffers.add(shape.closedEyes, 'VEC3', floats) },
  ];
  const body = buffers.add(shape.indices.slice(0, bodyEnd), 'SCALAR', shorts);
  const face = buffers.add(shape.indices.slice(bodyEnd), 'SCALAR', shorts);
  const inverseBindMatrices = buffers.add(
    bones.flatMap((_, at) => {
      const [x, y, z] = placeOf(at);
      return [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -x, -y, -z, 1];
    }),
    'MAT4',
    floats,
  );
  const mesh = bones.length;
  const material = (name: string, colour: readonly number[], more = {}) => ({
    name,
    pbrMetallicRoughness: { baseColorFactor: [...colour, 1], metallicFactor: 0, ...more },
  });
  const expression = (index: number) => ({
    morphTargetBinds: [{ node: mesh, index, weight: 1 }],
  });
  const binary = buffers.all();
  const json = {
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [0, mesh] }],
    nodes: [
      ...bones.map(({ name, at }, index) => {
        const children = bones.flatMap(({ above }, child) => (above === index ? [child] : []));
        return { name, translation: at, ...(children.length > 0 && { children }) };
      }),
      { name: 'Body', mesh: 0, skin: 0 },
    ],
    skins: [{ joints: bones.map((_, at) => at), inverseBindMatrices, skeleton: 0 }],
    meshes: [
      {
        primitives: [
          { attributes, indices: body, material: 0, targets },
          { attributes, indices: face, material: 1, targets },
        ],
        weights: [0, 0],
      },
    ],
    materials: [
      material('skin', [0.95, 0.75, 0.6], texture && { baseColorTexture: { index: 0 } }),
      material('face', [0.1, 0.05, 0.1]),
    ],
    ...(texture && { textures: [{ source: 0 }], images: [{ uri: texture }] }),
    accessors: buffers.accessors,
    bufferViews: buffers.views,
    buffers: [{ byteLength: binary.length }],
    extensionsUsed: ['VRMC_vrm', 'VRMC_springBone'],
    extensions: {
      VRMC_vrm: {
        specVersion: '1.0',
        meta: {
          name: 'Box',
          version: '1',
          authors: ['test'],
          licenseUrl: 'https://vrm.dev/licenses/1.0/',
        },
        humanoid: {
          humanBones: Object.fromEntries(human.map(({ name }, node) => [name, { node }])),
        },
        expressions: { preset: { aa: expression(0), blink: expression(1) } },
      },
      VRMC_springBone: {
        specVersion: '1.0',
        springs: hair.map((_, index) => ({
          joints: [
            { node: firstHair + 2 * index, stiffness: 1 },
            { node: firstHair + 2 * index + 1 },
          ],
        })),
      },
    },
  };
  const text = Buffer.from(JSON.stringify(json));
  const padded = Buffer.concat([text, Buffer.alloc(-text.length & 3, ' ')]);
  const numbers = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);
  return Buffer.concat([
    numbers(0x46546c67, 2, 28 + padded.length + binary.length, padded.length, 0x4e4f534a),
    padded,
    numbers(binary.length, 0x004e4942),
    binary,
  ]);
}
