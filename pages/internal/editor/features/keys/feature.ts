/*
 * Offers "?" as a command that works while editing and viewing alike, and imports the list of
 * shortcuts only when that command runs.
 */
import { keysWaitFor } from '#common/utils/keys.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';

const open = async (editor: EditorController) => (await keysWaitFor(import('./key-list.ts'))).openKeyList(editor);

/** A list of all that keys do here. */
export const keyList: Feature = {
  isPublic: true,
  commands: [{ label: 'Keyboard shortcuts', icon: 'keyboard', keys: ['?'], works: 'always', menu: 'project', run: open }],
};
