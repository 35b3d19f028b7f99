/*
 * Hands dialog requests to the shell's dialogs; a page supplies only the box, dialog, answer or
 * folder, while the window comes from the asker, so a page cannot name another one.
 */
import type { DialogOperations, DialogPageOperations } from '#contract/main/dialogs.ts';
import type { Implementation } from './asker.ts';

export const dialogOperations: Implementation<DialogOperations & DialogPageOperations> = {
  showMessageBox: ({ shell, window }, box) => shell.dialogs.showMessageBox(window, box),
  showOpenDialog: ({ shell, window }, dialog) => shell.dialogs.showOpenDialog(window, dialog),
  showSaveDialog: ({ shell, window }, dialog) => shell.dialogs.showSaveDialog(window, dialog),
  answerDialog: ({ shell, window }, answer) => shell.dialogs.answer(window, answer),
  listDialogFolder: ({ shell, window }, folder) => shell.dialogs.listFolder(window, folder),
};
