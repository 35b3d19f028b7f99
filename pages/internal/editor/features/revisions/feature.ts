/*
 * Offers the revisions through a project menu entry and a side panel, neither of them when PUBLIC
 * is set. Both reach the controller through the same Lazy, whose loader imports the module and,
 * with it, its styles.
 */
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('revisionController', async () => (await import('./RevisionController.ts')).RevisionController);

/** Earlier states of the open page. */
export const revisions: Feature = {
  controller,
  notInSuggestMode: true,
  menus: {
    project: () => [!qz_main.PUBLIC && { label: 'Revisions', icon: 'history', run: controller.run((all) => all.openRevisionListing()) }],
  },
  panel: {
    id: 'qzNavRevisionsBtn',
    title: 'Revisions',
    icon: 'history',
    isOffered: () => !qz_main.PUBLIC,
    tools: controller.draw((revisions) => revisions.panelTools()),
    content: controller.draw((revisions) => revisions.panelContent()),
  },
};
