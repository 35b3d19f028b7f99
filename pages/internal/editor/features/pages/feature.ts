import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('pageController', async () => (await import('./PageController.ts')).PageController);

/** The pages and folders of the project. */
export const pages: Feature = {
  controller,
  notInSuggestMode: true,
  panel: {
    id: 'qzNavPagesBtn',
    title: 'Pages',
    icon: 'files',
    key: '3',
    tools: controller.draw((pages) => pages.panelTools()),
    content: controller.draw((pages) => pages.panelContent()),
  },
};
