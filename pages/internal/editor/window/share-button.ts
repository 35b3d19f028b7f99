import { html, nothing } from 'lit';
import { mayShare, openSharing } from '#subjects/sharing/open.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** A project of the service can be opened to others; who does not administer it sees its members. */
export function shareButton({ projectObj }: EditorController): unknown {
  if (
    !projectObj ||
    qz_main.FILEMODE ||
    qz_main.OFFLINE ||
    qz_main.PRIVATEONLY ||
    qz_main.PUBLIC ||
    qz_main.REVISION ||
    projectObj.isdeleted ||
    qz_main.rtc?.refusal
  )
    return nothing;
  return html`<button class="qz-btn ${mayShare(projectObj) ? 'is-main' : ''}" @click=${() => openSharing({ project: projectObj })}>Share</button>`;
}
