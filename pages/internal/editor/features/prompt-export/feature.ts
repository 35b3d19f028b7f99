/*
 * Adds one entry to the menus of a selection and of a page, which opens the prompt dialog. The
 * controller's module is imported only inside the loader given to Lazy. Without EDITOR the entry
 * is a falsy value.
 */
import type { MenuItem } from '#common/widgets/menu.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('promptExport', async () => (await import('./PromptExport.ts')).PromptExport);
const open = controller.run((prompts) => prompts.openModal());
const items = ({ EDITOR }: EditorController): MenuItem[] => [
  EDITOR && { label: 'Copy as prompt for a coding tool…', icon: 'copy', run: open },
];

/** A design on its way to a tool that writes its code. */
export const promptExport: Feature = {
  controller,
  notInSuggestMode: true,
  menus: { selection: items, page: items },
};
