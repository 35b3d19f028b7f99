import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('storeController', async () => (await import('./QZ_StoreController.ts')).QZ_StoreController);
const sidebar = new Lazy('sidebarTemplatesController', async () => (await import('./SidebarTemplates.ts')).SidebarTemplates);

const isOffered = ({ isEditing }: EditorController) => isEditing && QZ_UserSession.isSignedIn();

/** The templates and UI packs that all users share. */
export const store: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  menus: {
    project: (editor) => [
      isOffered(editor) && { label: 'Store', run: controller.run((store) => store.openStore()) },
      isOffered(editor) && !qz_main.FILEMODE && { label: 'Add page to store', run: controller.run((store) => store.saveToStore()) },
    ],
  },
};

/** The store of power-ups, which boards have too. */
export const powerupStore: Feature = {
  controller: new Lazy('powerupStoreController', async () => (await import('./powerups/PowerupStoreController.ts')).PowerupStoreController),
};

/** The store's templates beside the page. */
export const templates: Feature = {
  controller: sidebar,
  notInSuggestMode: true,
  notOffline: true,
  panel: {
    id: 'qzNavTemplatesBtn',
    title: 'Templates',
    icon: 'template',
    isOffered,
    content: sidebar.draw((templates) => templates.draw()),
  },
};
