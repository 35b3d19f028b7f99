import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('pageSetupController', async () => (await import('./PageSetupController.ts')).PageSetupController);

const item = { label: 'Page size and background…', icon: 'aspect-ratio', run: controller.run((setup) => setup.open()) } as const;

/** Size and background, for all pages and for the open one, which has them in the panel at the right while nothing is selected. */
export const pageSetup: Feature = {
  controller,
  notInSuggestMode: true,
  parts: { pagePanel: controller.draw((setup) => setup.panel()) },
  menus: { page: ({ isEditing }) => ['line', isEditing && item], project: ({ isEditing }) => [isEditing && item] },
};
