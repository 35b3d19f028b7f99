import { html, nothing } from 'lit';
import { icon } from '../../common/icons.ts';
import type { EditorController } from '../EditorController.ts';

const comfort = 'What you do now is kept, and goes to the others when the connection is back.';

/** Says that the window does not hear of the others. When saving fails too, that is said in its place. */
export function connectionState({ failedSaves }: EditorController): unknown {
  if (!qz_main.rtc?.socketDisconnected || failedSaves > 0) return nothing;
  return html`<span class="editor-problem" role="status" title=${comfort}>${icon('wifi-off')} Connection lost</span>`;
}
