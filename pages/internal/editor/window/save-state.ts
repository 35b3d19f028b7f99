import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { Unanswered } from '#common/remote.ts';
import { IsMacPlatform } from '#common/utils/platform.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { problemSign } from './connection-state.ts';

const tooltip = IsMacPlatform() ? 'Save changes ⌘+S' : 'Save Changes Ctrl+S';

/**
 * The service has what somebody does at once, and the bar says no more than that. It offers to save a file, which waits for its user, and
 * what could not be saved. Its place stays: what stands beside it does not move at each edit.
 */
export function saveState(editor: EditorController): unknown {
  const { EDITOR, failedSaves, savingProblem } = editor;
  if (!EDITOR || qz_main.SUGGESTMODE || !editor.projectObj) return nothing;
  const isChanged = QZ_ChangeManager.getCHANGED();
  const { isMerging, isInStep } = qz_main.rtc ?? {};
  // What is done until then goes out only afterwards.
  const isKept = !isChanged || (isMerging && isInStep);
  if (!qz_main.FILEMODE && failedSaves === 0 && (isMerging || isKept))
    return html`<small class="qz-quiet" style=${isKept ? nothing : 'visibility: hidden'}>Saved</small>`;
  return html`${failedSaves > 0 && isChanged ? failure(savingProblem) : nothing}
    <button class="qz-btn" style=${isChanged ? nothing : 'visibility: hidden'} title=${tooltip} @click=${() => editor.save()}>
      ${icon('device-floppy')} Save Changes
    </button>`;
}

/** The bar has room for the beginning of the reason. */
function failure(problem: Error | undefined): unknown {
  const isCutOff = !problem || problem instanceof Unanswered;
  const reason = isCutOff ? 'No connection' : problem.message;
  const short = reason.split(/[,.:;]/)[0];
  return problemSign(isCutOff ? 'wifi-off' : 'alert-triangle', html`Not saved yet<small>${short}</small>`, reason);
}
