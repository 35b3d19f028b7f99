declare module 'linebreak' {
  /** Finds where the lines of a text may end. */
  export default class LineBreaker {
    constructor(text: string);
    nextBreak(): { position: number; required: boolean } | null;
  }
}

/** Made by `scripts/drawing-data.mjs` when the application is built. */
declare module 'virtual:world-outlines' {
  const world: { countries: { a2: string; name: string; p: [longitude: number, latitude: number][][] }[] };
  export default world;
}
declare module 'virtual:icon-set' {
  const icons: Record<string, { t: string; c: string; d: string; f?: string }>;
  export default icons;
}
