import type { RoughGenerator } from 'roughjs/bin/generator.js';
import { defaultFont } from '#common/fonts/local-fonts.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

let generator: RoughGenerator | undefined;
let loading: Promise<void> | undefined;

/** Path data as if drawn by hand; the same for the same seed. It is clean until the renderer has loaded, and then `drawn` is redrawn. */
export function handDrawn(drawn: { render(): void }, path: string, seed: number): string {
  if (!generator) void load().then(() => generator && drawn.render());
  const [outline] = generator?.path(path, { seed, roughness: 1.5, bowing: 1.5, preserveVertices: true }).sets ?? [];
  return (outline && generator?.opsToPath(outline, 2)) ?? path;
}

/** A seed is never 0: that stands for none. */
export const newSeed = (): number => 1 + Math.floor(Math.random() * (2 ** 31 - 1));

/** A new component is written by hand, unless its kind has a font of its own, and a path is drawn by hand too. */
export function startByHand(component: QZ_Component): void {
  const { fontType, sketchy } = component as { fontType?: string; sketchy?: boolean };
  if (fontType === defaultFont) Object.assign(component, { fontType: 'architectsdaughter' });
  if (sketchy === false) Object.assign(component, { sketchy: true, seed: newSeed() });
}

/** The seed of a hand-drawn component. One that was stored without still looks the same in every window. */
export const seedOf = (cid: string): number => [...cid].reduce((seed, letter) => (seed * 31 + letter.charCodeAt(0)) % 2_147_483_646, 0) + 1;

/** Resolves when everything that was asked for so far can be drawn by hand. */
export const whenHandDrawn = async (): Promise<void> => loading;

function load(): Promise<void> {
  loading ??= import('roughjs').then(
    (rough) => {
      generator = rough.default.generator();
    },
    (error) => {
      loading = undefined;
      reportError(error);
    },
  );
  return loading;
}
