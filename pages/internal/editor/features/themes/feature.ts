import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

/** Stored designs for components; the theme part of their panels opens it. */
export const themes: Feature = {
  controller: new Lazy('themeController', async () => (await import('./ThemeController.ts')).ThemeController),
};
