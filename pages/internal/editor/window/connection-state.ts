import { html, nothing } from 'lit';
import { type IconName, icon } from '../../common/icons.ts';
import type { EditorController } from '../canvas/EditorController.ts';

const comfort = 'What you do now is kept, and goes to the others when the connection is back.';

/** Says that the window does not hear of the others, or never will; nothing while the failed saving or the banner over the canvas says so. */
export function connectionState({ failedSaves }: EditorController): unknown {
  const { refusal, socketDisconnected, banner } = qz_main.rtc ?? {};
  if (refusal) return problem('lock', refusal);
  return socketDisconnected && failedSaves === 0 && !banner ? problem('wifi-off', 'Connection lost', comfort) : nothing;
}

const problem = (name: IconName, text: string, detail = '') =>
  html`<span class="editor-problem" role="status" title=${detail}>${icon(name)} ${text}</span>`;
