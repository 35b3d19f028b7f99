import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { incompleteReply } from '#common/remote.ts';
import { IsMacPlatform } from '#common/utils/platform.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { problemSign } from './connection-state.ts';

const tooltip = IsMacPlatform() ? 'Save changes ⌘+S' : 'Save Changes Ctrl+S';

/** Offers to save what is unsaved, and says when saving is not possible. Its place stays: what stands beside it does not move at each edit. */
export function saveState(editor: EditorController): unknown {
  if (!editor.EDITOR || qz_main.SUGGESTMODE) return nothing;
  const isSaved = !QZ_ChangeManager.getCHANGED();
  const save = () => editor.saveNow();
  return html`${editor.failedSaves > 0 && !isSaved ? failure(editor.savingProblem) : nothing}
    <button class="qz-btn" style=${isSaved ? 'visibility: hidden' : nothing} title=${tooltip} @click=${save}>${icon('device-floppy')} Save Changes</button>`;
}

/** The bar has room for the beginning of the reason. */
function failure(reason: string): unknown {
  const isCutOff = reason === incompleteReply;
  const short = isCutOff ? 'No connection' : reason.split(/[,.:;]/)[0];
  return problemSign(isCutOff ? 'wifi-off' : 'alert-triangle', html`Not saved yet<small>${short}</small>`, isCutOff ? short : reason);
}
