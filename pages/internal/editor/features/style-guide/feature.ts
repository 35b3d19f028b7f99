import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

/** The colours, fonts and pictures of the page. Spec mode shows it while no component is chosen. */
export const styleGuide: Feature = {
  isPublic: true,
  controller: new Lazy('specsController', async () => (await import('./QZ_SpecsController.ts')).QZ_SpecsController),
};
