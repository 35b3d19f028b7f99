import { html, nothing } from 'lit';
import { mayShare, shareProject } from '../../common/share-project.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** A project of the service can be opened to others. */
export function shareButton({ projectObj }: EditorController): unknown {
  if (!projectObj || qz_main.FILEMODE || qz_main.OFFLINE || !mayShare(projectObj)) return nothing;
  return html`<button class="qz-btn is-main" @click=${() => shareProject(projectObj)}>Share</button>`;
}
