import type { Feature } from '../../../editor/features/Feature.ts';
import { Lazy } from '../../../editor/features/Lazy.ts';

/** What the team's brand looks and sounds like, for the AI and for whoever draws. */
export const brandKits: Feature = {
  controller: new Lazy('brandKitController', async () => (await import('./QZ_BrandKits.ts')).QZ_BrandKits),
};
