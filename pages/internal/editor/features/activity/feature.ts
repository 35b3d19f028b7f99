import type { MenuItem } from '#common/widgets/menu.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('activityController', async () => (await import('./ActivityController.ts')).ActivityController);

const isOffered = () => !qz_main.FILEMODE && !qz_main.PUBLIC;

const items = (): MenuItem[] => [
  isOffered() && { label: 'Activity', icon: 'activity', run: controller.run((all) => all.openActivityListing()) },
];

/** Who has done what in a project of the service. */
export const activity: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  menus: {
    project: items,
    collaboration: items,
  },
  panel: {
    id: 'qzNavActivityBtn',
    title: 'Activity',
    icon: 'activity',
    isOffered,
    tools: controller.draw((activity) => activity.panelTools()),
    content: controller.draw((activity) => activity.panelContent()),
  },
};
