/*
 * Builds a small GLB file in memory, without any file of a model on disk. One triangle goes
 * through Draco and the other through meshopt; both results are laid into one binary buffer, and a
 * JSON document tells where each begins and how to unpack it. The lengths and offsets in the
 * document come from the compressed bytes, so compression has to come first.
 */
import { readFileSync } from 'node:fs';
import { MeshoptEncoder } from 'meshoptimizer/encoder';

// The meshopt encoder can be called only once this is done, so whoever imports the module waits
// for it too.
await MeshoptEncoder.ready;

/** The encoder is a script of the old kind in a package of modules. */
const encoderFile = 'node_modules/three/examples/jsm/libs/draco/draco_encoder.js';

/** The corners of the two halves of a square. */
const halves = [
  [-0.5, -0.5, 0, 0.5, -0.5, 0, 0.5, 0.5, 0],
  [-0.5, -0.5, 0, 0.5, 0.5, 0, -0.5, 0.5, 0],
] as const;

/** A red square of one metre that looks to the front, as a GLB file. Its halves are compressed in the two ways that there are. */
export function writeModel(): Buffer {
  const [first, second] = [withDraco(halves[0]), withMeshopt(halves[1])];
  // The second half begins at a multiple of 4: if the first takes 90 bytes, it begins at 92, after
  // two zeros.
  const start = Math.ceil(first.length / 4) * 4;
  const bytes = Buffer.concat([first, Buffer.alloc(start - first.length), second]);
  const size = { byteLength: 36, byteStride: 12 };

  const extensions = ['KHR_draco_mesh_compression', 'EXT_meshopt_compression', 'KHR_materials_unlit'];
  // Both halves touch all four sides of the square, so one description with the same bounds serves
  // for both.
  const place = { componentType: 5126, count: 3, type: 'VEC3', min: [-0.5, -0.5, 0], max: [0.5, 0.5, 0] };
  // Buffer 1 has no bytes in the file. It only gives the unpacked size, 3 corners of 12 bytes,
  // while the meshopt extension points to the real bytes in buffer 0.
  const document = {
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    extensionsUsed: extensions,
    extensionsRequired: extensions,
    materials: [{ pbrMetallicRoughness: { baseColorFactor: [1, 0, 0, 1] }, doubleSided: true, extensions: { KHR_materials_unlit: {} } }],
    meshes: [
      {
        primitives: [
          {
            attributes: { POSITION: 0 },
            indices: 1,
            material: 0,
            extensions: { KHR_draco_mesh_compression: { bufferView: 0, attributes: { POSITION: 0 } } },
          },
          { attributes: { POSITION: 2 }, material: 0 },
        ],
      },
    ],
    accessors: [place, { componentType: 5125, count: 3, type: 'SCALAR' }, { ...place, bufferView: 1 }],
    bufferViews: [
      { buffer: 0, byteLength: first.length },
      {
        buffer: 1,
        ...size,
        extensions: {
          EXT_meshopt_compression: {
            buffer: 0,
            byteOffset: start,
            byteLength: second.length,
            byteStride: 12,
            count: 3,
            mode: 'ATTRIBUTES',
          },
        },
      },
    ],
    buffers: [{ byteLength: bytes.length }, { byteLength: size.byteLength, extensions: { EXT_meshopt_compression: { fallback: true } } }],
  };
  const chunks = [chunk(0x4e4f534a, Buffer.from(JSON.stringify(document)), ' '), chunk(0x004e4942, bytes, '\0')];
  // The sum begins at 12 for the three numbers of the header, as the length of the file includes
  // them.
  const whole = chunks.reduce((sum, { length }) => sum + length, 12);
  return Buffer.concat([numbers(0x46546c67, 2, whole), ...chunks]);
}

function withDraco(corners: readonly number[]): Buffer {
  // The parameters are passed nothing, so the script sees neither a module nor a require, and its
  // global function can be returned from here.
  const draco = new Function('module', 'require', `${readFileSync(encoderFile, 'utf8')}; return DracoEncoderModule();`)();
  const [encoder, builder, mesh, encoded] = [new draco.Encoder(), new draco.MeshBuilder(), new draco.Mesh(), new draco.DracoInt8Array()];
  builder.AddFacesToMesh(mesh, 1, new Uint32Array([0, 1, 2]));
  builder.AddFloatAttributeToMesh(mesh, draco.POSITION, 3, 3, new Float32Array(corners));
  const length = encoder.EncodeMeshToDracoBuffer(mesh, encoded);
  // The encoder gives signed bytes; Buffer.from wraps them, so -1 becomes 255.
  return Buffer.from(Array.from({ length }, (_, index) => encoded.GetValue(index)));
}

const withMeshopt = (corners: readonly number[]) =>
  MeshoptEncoder.encodeGltfBuffer(new Uint8Array(new Float32Array(corners).buffer), 3, 12, 'ATTRIBUTES');

function chunk(type: number, content: Buffer, filler: string): Buffer {
  // Fills up to a multiple of 4: 5 bytes get 3 more, 8 get none. The filler must be a single byte,
  // and the length written before it includes it.
  const filled = Buffer.concat([content, Buffer.from(filler.repeat(-content.length & 3))]);
  return Buffer.concat([numbers(filled.length, type), filled]);
}

const numbers = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);
