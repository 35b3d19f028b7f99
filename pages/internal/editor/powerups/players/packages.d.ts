/**
 * Lets the decoder be imported with its type left as `unknown`.
 */
declare module 'three/examples/jsm/libs/meshopt_decoder.module.js' {
  export const MeshoptDecoder: unknown;
}
