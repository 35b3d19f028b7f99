import type { Feature } from '../Feature.ts';

/** A project of the service gets another title; a file has that of its name. */
export const rename: Feature = {
  notInSuggestMode: true,
  notOffline: true,
  menus: {
    project(editor) {
      const run = async () => (await import('./rename-dialog.ts')).openRenameDialog(editor);
      return [editor.EDITOR && !qz_main.FILEMODE && { label: 'Rename…', icon: 'pencil', run }];
    },
  },
};
