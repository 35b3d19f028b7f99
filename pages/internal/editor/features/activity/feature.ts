import { QZ_Permission } from '#common/QZ_Permission.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('activityController', async () => (await import('./ActivityController.ts')).ActivityController);

/** A visitor may not see it, nor a Reviewer unless that is allowed to them. */
const isOffered = ({ projectObj }: EditorController) => !QZ_Permission.deny(projectObj, 'canViewLog');

const items = (editor: EditorController): MenuItem[] => [
  isOffered(editor) && { label: 'Activity', icon: 'activity', run: controller.run((all) => all.openActivityListing()) },
];

/** The activity of a service project: who has done what. */
export const activity: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  notInFiles: true,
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
