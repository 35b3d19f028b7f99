import { tellProblem } from '#common/problems.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import type { Feature } from '../Feature.ts';

const actions = () => import('./item-actions.ts');

/** A project of the service gets another title; a file has that of its name. */
export const rename: Feature = {
  notInSuggestMode: true,
  notOffline: true,
  notInFiles: true,
  menus: {
    project(editor) {
      const run = async () => (await keysWaitFor(import('./rename-dialog.ts'))).openRenameDialog(editor);
      return [editor.EDITOR && { label: 'Rename…', icon: 'pencil', run }];
    },
  },
};

/** Adds the entries about the trash to the row of a project, in every list of projects. */
export const trash: Feature = {
  notInSuggestMode: true,
  notOffline: true,
  notInFiles: true,
  menus: {
    project(editor) {
      const isOwned = /^(Owner|Admin)$/.test(editor.projectObj?.permissionType ?? '');
      return [
        editor.EDITOR && {
          label: 'Duplicate',
          icon: 'copy',
          run: () =>
            actions()
              .then(({ duplicateOpen }) => duplicateOpen(editor))
              .catch(tellProblem),
        },
        isOwned && {
          label: 'Move to trash',
          icon: 'trash',
          danger: true,
          run: () =>
            actions()
              .then(({ trashOpen }) => trashOpen(editor))
              .catch(tellProblem),
        },
      ];
    },
  },
};
