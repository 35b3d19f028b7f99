/*
 * Connects the template dialog and the store's importer to the board's bar, commands and project
 * menu. Both controllers are wrapped in `Lazy`, with their modules behind dynamic imports. The
 * button and the shortcut share one `open`, which asks again whether templates are offered before
 * it opens the dialog.
 */
import { nothing } from 'lit';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import { pillButton } from '../../window/tool-pill.ts';

const controller = new Lazy('designStoreController', async () => (await import('./DesignStoreController.ts')).DesignStoreController);
const importer = new Lazy('storeController', async () => (await import('./BoardStoreController.ts')).BoardStoreController);

/**
 * A board in a file offers the dialog even when offline; any other board needs to be online.
 */
const isOffered = () => qz_main.FILEMODE || !qz_main.OFFLINE;
const open = controller.run((store) => isOffered() && store.open());

/** The templates of the store and of the team. */
export const boardTemplates: Feature = {
  controller,
  notInSuggestMode: true,
  parts: { barMiddle: () => (isOffered() ? pillButton('qzTemplatesBtn', 'Templates (Ctrl + 3)', 'template', open) : nothing) },
  commands: [
    {
      label: 'Add Template',
      keys: ['Ctrl+3'],
      works: 'always',
      menu: 'page',
      // The inner call is to the constant above, not to this property. The command also needs the
      // right to add, which the button in the bar does not ask for.
      isOffered: ({ rights }) => isOffered() && rights.mayAdd,
      run: open,
    },
  ],
};

/** Brings a template onto the board, and offers a board to the store. */
export const boardStore: Feature = {
  controller: importer,
  notInSuggestMode: true,
  notOffline: true,
  notInFiles: true,
  menus: {
    // Outside editing both entries are `false` instead of menu items. Adding a page to the store
    // also needs a signed-in user, and goes through the other controller.
    project: ({ isEditing }) => [
      isEditing && { label: 'Save as template…', icon: 'template', run: controller.run((store) => store.openSave()) },
      isEditing &&
        QZ_UserSession.isSignedIn() && { label: 'Add page to store', icon: 'gift', run: importer.run((store) => store.saveToStore()) },
    ],
  },
};
