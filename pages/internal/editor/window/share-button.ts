import { html, nothing } from 'lit';
import { mayShare, openSharing } from '#subjects/sharing/open.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** A project of the service can be opened to others; a user who does not administer it sees its members. */
export function shareButton(editor: EditorController): unknown {
  const { projectObj } = editor;
  if (!projectObj || qz_main.FILEMODE || qz_main.OFFLINE || qz_main.PUBLIC || projectObj.isdeleted || qz_main.rtc?.refusal) return nothing;
  const share = async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLElement;
    if (qz_main.PRIVATEONLY) await (await editor.use('derezBarController'))?.openPrivateMove(button);
    else await openSharing({ project: projectObj });
  };
  return html`<button class="qz-btn ${mayShare(projectObj) ? 'is-main' : ''}" @click=${share}>Share</button>`;
}
